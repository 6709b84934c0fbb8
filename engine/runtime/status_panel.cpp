#include "engine/runtime/status_panel.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>

#include "common/byte_order.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/file_spec.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/shared_tables.h"
#include "platform/system.h"

namespace engine {

// Times in seconds of the calendar clock, sizes in bytes.
static struct StatusState {
  bool timing = false;  // from the start of the run's commands
  int64_t lastFrameEnd = 0;
  std::optional<int64_t> lastDuration;
  int64_t lastOutputLength = 0;
  std::optional<int64_t> lastSize;
  uint64_t remainingSize = 0;
  uint64_t freeDiskSpace = 1;
  PreviewFrame preview;
} status;

// ---- The texts ----

enum InfoSlot {
  kMaxMemory = 6,
  kFreeMemory,
  kImageResolution,
  kAntialiasing,
  kSamplingLevel,
  kPixelRatio,
  kFieldInterlace,
  kImageType,
  kRenderingLevel,
  kPerspective,
  kFog,
  kBackground,
  kAmbient,
  kColorBlending,
  kTransparencies,
  kShadows,
  kTextures,
  kReflections,
  kFirstCounter,
  kStatusLine = 43,
  kTimeOfFrame = 45,
  kTimeDifference,
  kTimeAverage,
  kTimeTotal,
  kTimeRemaining,
  kTimeOfCompletion,
  kSizeOfFrame,
  kSizeDifference,
  kSizeAverage,
  kSizeTotal,
  kSizeRemaining,
  kSizeFree,
};

static void Show(int slot, const PString& text) {
  InterfaceRec& record = *host.record;
  PString& shown = record.infoText[slot - 1];
  if (shown == text) return;
  shown = text;
  record.infoChanged[slot] = record.infoChanged[0] = 1;
}

static void Show(int slot, std::string_view text) { Show(slot, TempPString(text)); }

static void ShowDimensions(int slot, int32_t width, int32_t height) {
  Show(slot, ConcatPStrings(NumToPString(width), TempPString("x"), NumToPString(height)));
}

static void ShowSize(int slot, int64_t size) {
  Show(slot, size < 0 ? SignedKilobytesToPString(size) : ByteCountToPString(uint64_t(size)));
}

static void StatusResetPanel() {
  status = StatusState();
  Show(kMaxMemory, ByteCountToPString(HeapGetStats().budget));
}

static void StatusRenderingMap() {
  Show(kStatusLine, frame.settings.depthMode ? "Status: Rendering Z Buffer" : "Status: Rendering Map");
}

void StatusWriteLine(int slot) {
  if (frame.pass.indirectLight) return Show(slot, "Status: Rendering GI Buffer");
  if (status.remainingSize >= status.freeDiskSpace) return Show(slot, "Caution: Low disk space!");
  Show(slot, run.animation.frameCount < 2 ? "Status: Rendering Frame" : "Status: Rendering Animation");
}

void StatusOpenOutput(const FileSpec* file) {
  if (!file || errors.AbortFlag) return;
  status.freeDiskSpace = uint64_t(std::max<int64_t>(AnioFreeDiskSpace(file), 0));
  Show(InterfaceRec::kOutputName, AnioGetFileName(file));
  Show(InterfaceRec::kOutputFolder, AnioGetFolderName(file));
}

// ---- A frame's settings ----

static PString StatusTextAntialiasing(const FrameSettings& settings) {
  const int32_t level = settings.raster.samplesPerSide;
  if (level == 1) return TempPString("None");
  const uint32_t kind = settings.raster.antialiasingKind;
  return ConcatPStrings(NumToPString(level), TempPString("x"), NumToPString(level),
                        TempPString(kind == 3   ? " Adaptive"
                                    : kind == 1 ? " Average"
                                                : " Oversample"));
}

static PString StatusTextImageType(const FrameSettings& settings) {
  constexpr std::string_view kLineTypes[] = {"B&W Edges Only", "B&W Filled Edges", "B&W Dithered",
                                             "B&W Summation"};
  const uint32_t kind = settings.imageKind;
  if (kind == 0) return TempPString(kLineTypes[settings.formatWord & 3]);
  if (kind == 1) return TempPString("Z Buffer");
  if (kind < 4 || kind > 7) return ConcatPStrings(TempPString("Dev="), UIntToPString(kind));
  if (settings.colorType != 3) return TempPString(settings.colorType == 1 ? "256 Shades" : "256 Colors");
  if (settings.bitsPerPixel == 16) return TempPString("Thousands");
  return TempPString(settings.bitsPerPixel == 24 ? "Millions" : "Millions+");
}

static PString StatusTextRenderLevel(uint32_t level) {
  constexpr std::string_view kLevels[] = {"Wireframe", "Flat Shading", "Phong Shading", "Phong Shading",
                                          "Ray Traced"};
  return level < std::size(kLevels) ? TempPString(kLevels[level]) : UIntToPString(level);
}

struct Feature {
  InfoSlot slot;
  bool FrameSettings::*enabled;
  uint32_t FrameCounters::*count;
};
constexpr Feature kFeatures[] = {
    {kColorBlending, &FrameSettings::colorBlending, &FrameCounters::colorBlendedGroups},
    {kTransparencies, &FrameSettings::transparencies, &FrameCounters::transparentGroups},
    {kShadows, &FrameSettings::shadows, &FrameCounters::shadowLights},
    {kTextures, &FrameSettings::textures, &FrameCounters::textures},
    {kReflections, &FrameSettings::reflections, &FrameCounters::reflections},
};

static void StatusWriteSettings() {
  const FrameSettings& settings = frame.settings;
  Show(kAntialiasing, StatusTextAntialiasing(settings));
  ShowDimensions(kSamplingLevel, settings.minimumShadingResolution, settings.minimumShadingResolution);
  Show(kFieldInterlace, !settings.fieldRendering ? "Off" : settings.oddField ? "Odd Field" : "Even Field");
  Show(kImageType, StatusTextImageType(settings));
  Show(kRenderingLevel, StatusTextRenderLevel(settings.renderingLevel));
  for (const Feature& feature : kFeatures) {
    Show(feature.slot, settings.*feature.enabled ? "Enabled" : "Disabled");
  }
  StatusWriteLine(kStatusLine);
}

// ---- A frame's scene ----

static std::string_view StatusTextBackground(const ColorARGB& color) {
  constexpr std::string_view kPureColors[] = {"Black", "Blue",    "Green",  "Cyan",
                                              "Red",   "Magenta", "Yellow", "White"};
  const auto isPure = [](uint8_t component) { return component == 0 || component == 255; };
  if (isPure(color.red) && isPure(color.green) && isPure(color.blue)) {
    return kPureColors[(color.red & 4) + (color.green & 2) + (color.blue & 1)];
  }
  return color.red == color.green && color.green == color.blue ? "Shade" : "Color";
}

static PString StatusTextAmbient(const Color3& color) {
  if (color.red != color.green || color.green != color.blue) return TempPString("Color");
  if (color.red == 0) return TempPString("None");
  return ConcatPStrings(NumToPString(int32_t(std::lround(color.red * 100))), TempPString("%"));
}

static PString StatusTextFog(const Environment& environment) {
  constexpr uint32_t kDepthCue = 1;
  if (environment.fogKind == 0) return TempPString("Off");
  const Color3& fog = environment.fogColor;
  const ColorARGB& background = environment.background;
  const bool toBackground = fog.red == tables.ByteFractionTable[background.red] &&
                            fog.green == tables.ByteFractionTable[background.green] &&
                            fog.blue == tables.ByteFractionTable[background.blue];
  return ConcatPStrings(TempPString(environment.fogKind == kDepthCue ? "Cue " : "Fog "),
                        TempPString(frame.settings.fogToAlpha ? "to Alpha"
                                    : toBackground            ? "to Background"
                                                              : "to Color"));
}

static void StatusWriteCounters() {
  const FrameCounters& c = frame.counters;
  for (const Feature& feature : kFeatures) {
    if (frame.settings.*feature.enabled) Show(feature.slot, IntToPStringWithCommas(c.*feature.count));
  }
  int slot = kFirstCounter;
  for (const uint32_t count : {c.lights, c.groups, c.coordinates, c.elements, c.points, c.lines, c.triangles,
                               c.quadrangles, c.complexElements, c.inactiveGroups, c.bentFacets,
                               c.purgedFacets, c.xyClippedFacets, c.zClippedFacets, c.addedCoordinates,
                               c.bentFacets + c.addedFacets, c.activeCoordinates, c.activeFacets}) {
    Show(slot++, IntToPStringWithCommas(count));
  }
}

static void StatusWriteScene() {
  const Environment& environment = frame.environment;
  Show(kFreeMemory, ByteCountToPString(AvailableVirtualMemory()));
  ShowDimensions(kImageResolution, frame.settings.raster.imageRect.width,
                 frame.settings.raster.imageRect.height);
  Show(kPixelRatio, DoubleToPString(std::fabs(frame.camera.projection.aspect), 2));
  Show(kBackground, StatusTextBackground(environment.background));
  Show(kPerspective, frame.camera.projection.perspective ? "On" : "Off");
  Show(kAmbient, StatusTextAmbient(environment.ambient));
  Show(kFog, StatusTextFog(environment));
  StatusWriteCounters();
  StatusWriteLine(kStatusLine);
}

// ---- Times and sizes ----

// Two fields make a frame.
static int32_t RendersPerFrame() { return frame.settings.fieldRendering ? 2 : 1; }

static void WriteSizes(int64_t rendersDone, int64_t rendersLeft) {
  const int64_t total = run.animation.outputLength;
  const int64_t size = total - status.lastOutputLength;
  ShowSize(kSizeOfFrame, size);
  if (status.lastSize) ShowSize(kSizeDifference, size - *status.lastSize);
  status.lastSize = size;
  status.lastOutputLength = total;

  const uint64_t average = uint64_t(total / rendersDone);
  status.remainingSize = uint64_t(rendersLeft) * average;
  Show(kSizeAverage, ByteCountToPString(average * uint64_t(RendersPerFrame())));
  Show(kSizeTotal, ByteCountToPString(status.remainingSize + uint64_t(total)));
  Show(kSizeRemaining, ByteCountToPString(status.remainingSize));
  Show(kSizeFree, ByteCountToPString(status.freeDiskSpace));
}

static void WriteTimes(int64_t rendersDone, int64_t rendersLeft) {
  const int64_t now = platform::CalendarTime();
  const int64_t duration = now - status.lastFrameEnd;
  Show(kTimeOfFrame, DurationToPString(duration));
  if (status.lastDuration) Show(kTimeDifference, DurationToPString(duration - *status.lastDuration));
  status.lastDuration = duration;
  status.lastFrameEnd = now;

  const int64_t elapsed = now - run.animation.startTime;
  const int64_t remaining = rendersLeft * elapsed / rendersDone;
  Show(kTimeAverage, DurationToPString(elapsed / rendersDone * RendersPerFrame()));
  Show(kTimeTotal, DurationToPString(remaining + elapsed));
  Show(kTimeRemaining, DurationToPString(remaining));
  Show(kTimeOfCompletion, DateTimeToPString(now + remaining, now));
}

static void StatusWriteFrameTimes() {
  const AnimationState& animation = run.animation;
  if (!status.timing) {
    status.timing = true;
    status.lastFrameEnd = animation.startTime;
    status.lastOutputLength = animation.outputLength;
    return;
  }
  const int64_t done = int64_t{animation.frameCounter} + 1;
  const int64_t left = std::max<int64_t>(animation.frameCount - done, 0);
  WriteSizes(done, left);
  StatusWriteLine(kStatusLine);
  WriteTimes(done, left);
}

// ---- The preview ----

static void StatusDrawPreviewFrame() {
  constexpr uint32_t kOpaqueBlack = 0xFF000000, kClearWhite = 0x00FFFFFF;
  InterfaceRec& record = *host.record;
  const InterfaceRect& bounds = record.previewBounds;
  const PreviewFrame& picture = status.preview;
  for (int32_t y = bounds.top; record.previewPixels && y < bounds.bottom; ++y) {
    uint8_t* pixel = record.previewPixels + int64_t{y - bounds.top} * record.previewRowBytes;
    for (int32_t x = bounds.left; x < bounds.right; ++x, pixel += 4) {
      const bool inside =
          y >= picture.top - 1 && y <= picture.bottom && x >= picture.left - 1 && x <= picture.right;
      StoreLittleEndian(pixel, inside ? kOpaqueBlack : kClearWhite);
    }
  }
  record.previewChanged = bounds;
}

static void StatusPlacePreviewFrame() {
  constexpr int32_t kMargin = 6;
  const InterfaceRect& bounds = host.record->previewBounds;
  const Rect& image = frame.settings.raster.imageRect;
  const int32_t boxWidth = std::max(bounds.right - bounds.left - 2 * kMargin, 0);
  const int32_t boxHeight = std::max(bounds.bottom - bounds.top - 2 * kMargin, 0);
  const float scale =
      std::min({1.0f, float(boxWidth) / float(image.width), float(boxHeight) / float(image.height)});

  PreviewFrame picture;
  picture.width = int32_t(scale * float(image.width) + 0.5f);
  picture.height = int32_t(scale * float(image.height) + 0.5f);
  picture.left = bounds.left + kMargin + (boxWidth - picture.width + 1) / 2;
  picture.top = bounds.top + kMargin + (boxHeight - picture.height + 1) / 2;
  picture.right = picture.left + picture.width;
  picture.bottom = picture.top + picture.height;
  if (picture == status.preview) return;
  status.preview = picture;
  StatusDrawPreviewFrame();
}

const PreviewFrame& StatusPreviewFrame() { return status.preview; }

// ---- Events ----

void PostStatusEvent(StatusEvent event) {
  if (event == kStatusReset) return StatusResetPanel();
  if (errors.AbortFlag) return;
  switch (event) {
    case kStatusRenderingMap:
      return StatusRenderingMap();
    case kStatusSettings:
      return StatusWriteSettings();
    case kStatusPreviewFrame:
      return StatusPlacePreviewFrame();
    case kStatusFrameTimes:
      return StatusWriteFrameTimes();
    case kStatusScene:
      return StatusWriteScene();
    default:
      return;
  }
}

// ---- Frame counters ----

static void ShowFrameNumber(int32_t& shown, int32_t number, InterfaceRec::FrameChange change) {
  if (shown == number) return;
  shown = number;
  host.record->frameChanges |= change;
}

static void ShowFrames(int32_t current, int32_t last) {
  InterfaceRec& record = *host.record;
  ShowFrameNumber(record.firstFrame, run.animation.firstFrame, InterfaceRec::kFirstFrameChanged);
  ShowFrameNumber(record.currentFrame, current, InterfaceRec::kCurrentFrameChanged);
  ShowFrameNumber(record.lastFrame, last, InterfaceRec::kLastFrameChanged);
}

static int32_t FrameAt(int64_t index) {
  return int32_t(run.animation.firstFrame + index * run.animation.frameStep);
}

void StatusFrameCountersInit() {
  if (errors.AbortFlag) return;
  const AnimationState& animation = run.animation;
  ShowFrames(animation.firstFrame,
             animation.frameCount == 1 ? animation.firstFrame : InterfaceRec::kLastFrameUnknown);
}

void StatusFrameCountersRange() {
  if (errors.AbortFlag) return;
  const AnimationState& animation = run.animation;
  const int64_t count = std::max<int64_t>(animation.frameCount / RendersPerFrame(), 1);
  ShowFrames(animation.firstFrame, FrameAt(count - 1));
  ShowFrameNumber(host.record->frameStep, count == 1 ? 1 : animation.frameStep,
                  InterfaceRec::kFrameStepChanged);
}

void StatusFrameCountersCurrent() {
  if (errors.AbortFlag) return;
  ShowFrameNumber(host.record->currentFrame, FrameAt(run.animation.frameCounter / RendersPerFrame()),
                  InterfaceRec::kCurrentFrameChanged);
}

}  // namespace engine
