#include "engine/control/command_loop.h"

#include <algorithm>
#include <utility>

#include "common/four_char_code.h"
#include "engine/control/control_header.h"
#include "engine/frame/frame_render.h"
#include "engine/frame/frame_settings.h"
#include "engine/maps/images/map_cache.h"
#include "engine/maps/pages/page_cache.h"
#include "engine/maps/pages/shadow_buffer_record.h"
#include "engine/output/commands/frame_effects.h"
#include "engine/output/layers/layer_sets.h"
#include "engine/output/layers/layered_document.h"
#include "engine/output/movies/movies.h"
#include "engine/output/movies/quicktime_vr.h"
#include "engine/output/switcher/effect_sink.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/kept.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/status_panel.h"
#include "platform/system.h"

namespace engine {

constexpr uint32_t kTag = FourCC("CTRL");

static uint32_t ReadWord() { return BfioReadLong(control.file); }
static float ReadFloat() { return BfioReadFloat(control.file); }

// A file that a command names, by a word that is an index into the table of references.
class NamedFile {
 public:
  enum Need : bool { required, optional };

  explicit NamedFile(Need need = required) {
    const uint32_t index = ReadWord();
    if (errors.AbortFlag || (need == optional && AnioNamesNothing(control.file, index))) return;
    AnioResolveReference(control.file, index, &file);
  }
  ~NamedFile() { AnioFreeFileSpec(file); }
  NamedFile(const NamedFile&) = delete;
  NamedFile& operator=(const NamedFile&) = delete;

  operator FileSpec*() const { return file; }
  FileSpec* Keep() { return std::exchange(file, nullptr); }

 private:
  FileSpec* file = nullptr;
};

// Frees what a frame leaves on the general heap.
class FrameMemory {
 public:
  explicit FrameMemory(int32_t errorNumber) : mark(EngineAlloc(kMarkSize)) {
    if (!mark) ReportOutOfMemory(kTag, errorNumber, kMarkSize);
  }
  ~FrameMemory() {
    if (mark) EngineFreeAll(mark);
  }
  FrameMemory(const FrameMemory&) = delete;
  FrameMemory& operator=(const FrameMemory&) = delete;

 private:
  static constexpr uint64_t kMarkSize = 4;
  void* mark;
};

// Nothing cached may outlive the file that it was made from.
static void ForgetContents(const FileSpec* file) {
  if (errors.AbortFlag) return;
  TrtnDropMapsOfFile(file);
  ShdoDropBuffersOfFile(file);
}

// ---- Counting frames ----

struct FrameKind {
  bool temporary;  // for later commands: no frame of the animation
  bool shown;      // in the host's preview and statistics
};

static void SetKind(FrameKind kind) {
  run.animation.temporaryRender = kind.temporary;
  run.animation.showRender = kind.shown;
}

static void BeginCountedFrame() {
  if (!errors.AbortFlag && run.animation.frameCounter == 0) StatusFrameCountersRange();
}

static void EndFrame() {
  if (!frame.settings.fieldRendering || frame.settings.secondField) PostStatusEvent(kStatusFrameTimes);
  AnimationState& animation = run.animation;
  if (animation.temporaryRender) return;
  ++animation.frameCounter;
  if (animation.frameCounter < animation.frameCount) StatusFrameCountersCurrent();
}

// ---- Commands ----

static void FreeAnimationFiles() {
  AnimationState& animation = run.animation;
  for (FileSpec** file : {&animation.output, &animation.temporaryFolder}) {
    AnioFreeFileSpec(std::exchange(*file, nullptr));
  }
  animation.fieldFile.reset();
  animation.layerFile.reset();
}

static void BeginAnimation() {
  constexpr uint64_t kMinimumMemory = 460300;

  FreeAnimationFiles();
  AnimationState& animation = run.animation;
  animation.frameCounter = 0;
  animation.firstFrame = int32_t(ReadWord());
  animation.frameCount = ReadWord();
  ReadWord();
  animation.effectFrameTableSize = ReadWord();
  animation.frameStep = int32_t(ReadWord());
  BfioReadDouble(control.file);
  animation.temporaryFolder = NamedFile().Keep();
  AnioSetTempFolder(animation.temporaryFolder);
  animation.output = NamedFile().Keep();
  if (errors.AbortFlag) return;

  if (!run.effects.active) AnioDelete(animation.output);
  animation.minimumMemory = std::max<uint64_t>(ReadWord(), kMinimumMemory);
  if (animation.minimumMemory >= HeapGetStats().budget) {
    ReportOutOfMemory(kTag, 39, animation.minimumMemory);
  }
  if (errors.AbortFlag) return;

  ForgetContents(animation.output);
  animation.fieldFile = std::make_unique<TemporaryFile>("Field");
  animation.layerFile = std::make_unique<TemporaryFile>("Layers");
  StatusFrameCountersInit();
}

enum class Preview { leave, outline };

static void RenderFrame(int32_t memoryError, Preview preview, RenderPass pass = {}) {
  const FrameMemory memory(memoryError);
  const NamedFile output;
  ForgetContents(output);
  RfrmFrameDefaults();  // in any case: the clean-up must not meet records of the last frame
  frame.pass = pass;
  if (!errors.AbortFlag) CtrlReadRenderParams();
  if (!errors.AbortFlag && preview == Preview::outline) PostStatusEvent(kStatusPreviewFrame);
  if (!run.animation.temporaryRender) BeginCountedFrame();
  CtrlRenderFrame(output);  // also when the run stops, for its clean-up
}

static void RenderMain() {
  const AnimationState& animation = run.animation;
  if (animation.frameCounter >= animation.frameCount) {
    return ReportInternalError(kTag, 41, int32_t(animation.frameCounter + 1));
  }
  SetKind({.temporary = false, .shown = true});
  RenderFrame(42, Preview::outline);
  EndFrame();
}

static bool ShowsTemporaryRenders() { return host.record->showTemporaryRenders != 0; }

static void RenderTemporary() {
  SetKind({.temporary = true, .shown = ShowsTemporaryRenders()});
  RenderFrame(43, ShowsTemporaryRenders() ? Preview::outline : Preview::leave);
}

static void RenderForBlur() {
  SetKind({.temporary = true, .shown = true});
  RenderFrame(44, Preview::leave);
}

static void RenderForGlow() {
  SetKind({.temporary = true, .shown = ShowsTemporaryRenders()});
  const auto glowGroup = int32_t(ReadWord());
  RenderFrame(45, Preview::leave, {.glowGroup = glowGroup});
}

// For commands that make a frame of finished ones; false when the run stops.
static bool BeginOutput(const FileSpec* output) {
  if (!run.animation.temporaryRender) BeginCountedFrame();
  if (errors.AbortFlag) return false;
  StatusOpenOutput(output);
  ForgetContents(output);
  return !errors.AbortFlag;
}

static void BlurFrames() {
  const NamedFile source, output;
  const uint32_t ramp = ReadWord();
  if (BeginOutput(output)) MblrBlurFrames(source, output, ramp);
  EndFrame();
}

static void Blur() {
  SetKind({.temporary = false, .shown = true});
  BlurFrames();
}

static void BlurTemporary() {
  SetKind({.temporary = true, .shown = true});
  BlurFrames();
}

static void GlowFrame() {
  const NamedFile glow, base(NamedFile::optional), output;
  const float size = ReadFloat();
  const float intensity = ReadFloat();
  ReadLayersChunk();
  if (BeginOutput(output)) MblrGlowFrame(glow, base, output, size, intensity);
  EndFrame();
  LayrFinishFrame();
  LayrEndRun();
}

static void Glow() {
  SetKind({.temporary = false, .shown = true});
  GlowFrame();
}

static void GlowTemporary() {
  SetKind({.temporary = true, .shown = ShowsTemporaryRenders()});
  GlowFrame();
}

static void MakePanorama() {
  SetKind({.temporary = false, .shown = true});
  const NamedFile source, output;
  if (BeginOutput(output)) QvrwWarpPanorama(source, output);
  EndFrame();
}

static void Convert() {
  const NamedFile file;
  ForgetContents(file);
  if (!errors.AbortFlag) CvtiConvertSequence(file);
}

static void AssembleMovie() {
  const NamedFile soundSource, movie;
  const uint32_t options = ReadWord();
  if (!errors.AbortFlag) QtutAssembleMovie(soundSource, movie, options);
}

static void MakeObjectMovie() {
  const NamedFile output;
  ObjectMovieRec settings;
  for (uint32_t* number :
       {&settings.movieType, &settings.columns, &settings.rows, &settings.loopSize, &settings.loopTicks}) {
    *number = ReadWord();
  }
  for (float* angle : {&settings.startPan, &settings.endPan, &settings.startTilt, &settings.endTilt,
                       &settings.fieldOfView}) {
    *angle = ReadFloat();
  }
  ForgetContents(output);
  if (!errors.AbortFlag) QvrwMakeObjectMovie(output, settings);
}

static void Delete() {
  const uint32_t index = ReadWord();
  if (errors.AbortFlag) return;
  FileSpec* file = nullptr;
  if (AnioDeleteReference(control.file, index, &file)) ForgetContents(file);
  AnioFreeFileSpec(file);
}

static void SkipMessage() {
  const uint32_t length = ReadWord();
  if (length == 0) return;
  // Reading the last byte notices a file that ends inside the message.
  BfioSkip(control.file, int64_t(length) - 1);
  BfioReadByte(control.file);
}

struct Command {
  uint32_t code;
  void (*execute)();
};

constexpr Command kCommands[] = {
    {FourCC("INIT"), BeginAnimation},  {FourCC("MAIN"), RenderMain},
    {FourCC("TEMP"), RenderTemporary}, {FourCC("BTMP"), RenderForBlur},
    {FourCC("GTMP"), RenderForGlow},   {FourCC("BLUR"), Blur},
    {FourCC("BLUT"), BlurTemporary},   {FourCC("GLOW"), Glow},
    {FourCC("GLOT"), GlowTemporary},   {FourCC("CONV"), Convert},
    {FourCC("DELT"), Delete},          {FourCC("MESG"), SkipMessage},
    {FourCC("QTAS"), AssembleMovie},   {FourCC("QTOB"), MakeObjectMovie},
    {FourCC("QTVR"), MakePanorama},
};

// ---- The run ----

static void ExecuteCommands() {
  while (CheckHostCallback() && !BfioAtEnd(control.file)) {
    const uint32_t code = ReadWord();
    if (errors.AbortFlag || code == FourCC("QUIT")) return;
    const Command* command = std::ranges::find(kCommands, code, &Command::code);
    if (command == std::end(kCommands)) return ReportInternalError(kTag, 46, int32_t(code));
    command->execute();
  }
}

// All pictures are there, or the run has stopped before. What fails from here on, or what the host stops,
// costs later runs some time, and this one nothing.
static void EndAnimation() {
  const Kept wasQuiet(errors.QuietFlag);
  const bool wasStopped = errors.AbortFlag;
  errors.QuietFlag = true;
  CallHost();  // due or not, to show how it ended
  TrtnDropUnusedMaps();
  ShdoDropUnusedBuffers();
  CacbFlushAll();
  CacbSavePageFile();
  errors.AbortFlag = wasStopped || errors.hasCaughtException;
}

void CtrlRunCommands() {
  run.animation.startTime = platform::CalendarTime();
  CtrlReadHeader();
  if (!errors.AbortFlag) {
    PostStatusEvent(kStatusReset);
    PostStatusEvent(kStatusFrameTimes);
    CacbLoadPageFile();
    ExecuteCommands();
    EndAnimation();
    FreeAnimationFiles();
  }
  if (run.effects.active) errors.AbortFlag ? EFXSinkAbort() : EFXSinkFinish();
}

}  // namespace engine
