#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <set>

#include "common/four_char_code.h"
#include "engine/runtime/temporary_file.h"

// What holds for a whole run. The driver fills it from the preferences, the control file's header and its
// commands; every other part of the engine reads it.
namespace engine {

// Settings of the movie compressor, in the order in which a control file stores them.
struct MovieSettingsRec {
  uint32_t codec = FourCC("rle ");
  uint32_t depth = 24;
  uint32_t spatialQuality = 1024;
  uint32_t temporalQuality = 0;
  uint32_t frameRate = 30 << 16;  // 16.16 fixed point
  uint32_t keyFrameRate = 0;
  uint32_t dataRate = 0;
  uint32_t frameMilliseconds = 33;
  uint32_t minimumSpatialQuality = 256;
  uint32_t minimumTemporalQuality = 256;
};
static_assert(sizeof(MovieSettingsRec) == 40);

// Settings of the effect data for a video switcher. The record is handed on whole, in the machine's byte
// order, so every field keeps its place.
struct EFXSettingsRec {
  static constexpr uint32_t kPathLength = 260;

  uint32_t reserved0 = 0;
  uint32_t lineStandard = 0;  // non-zero: 576 lines, else 486
  char outputPath[kPathLength] = {};
  char secondPath[kPathLength] = {};
  uint32_t word528 = 0;
  uint32_t height = 0;
  uint32_t width = 0;
  uint8_t keyOutput = 0;  // line 5 of the settings text
  uint8_t isSpecialEffect = 0;
  uint8_t isPlainEffect = 0;
  uint8_t reserved543 = 0;
  int32_t channelSource[3] = {-1, -1, -1};  // 0 program, 1 preview, 2 aux, -1 none
  uint32_t reserved556 = 0;
  double scaleX = 1, scaleY = 1;
  double offsetX = 0, offsetY = 0;
  double real592 = 0;
  uint16_t reserved600[3] = {};
  uint16_t reserved606 = 0;
  uint32_t effectType = 0;
  uint16_t word612 = 0;
  uint8_t reserved614 = 0;
  uint8_t hasChannel1 = 0;
  uint8_t reserved616 = 0;
  uint8_t hasChannel2 = 0;
  uint8_t reserved618 = 0;
  uint8_t hasChannel3 = 0;
  uint8_t hasFill = 0;  // effect types 1, 2, 6, 7, 8 and 11
  uint8_t hasKey = 0;   // effect types 0 and 2
  uint8_t hasWarp = 0;  // effect types from 3
  uint8_t reserved623 = 0;
  uint16_t word624 = 0;
  uint16_t reserved626 = 0;
  uint8_t reserved628[12] = {};
};
static_assert(offsetof(EFXSettingsRec, secondPath) == 268 && offsetof(EFXSettingsRec, keyOutput) == 540 &&
              offsetof(EFXSettingsRec, scaleX) == 560 && offsetof(EFXSettingsRec, effectType) == 608 &&
              offsetof(EFXSettingsRec, word624) == 624 && sizeof(EFXSettingsRec) == 640);

// The user's preferences; a control file may replace the recursion depth.
struct EngineSettings {
  bool groupCulling = true;
  bool rayTracedReflection = true;
  bool rayTracedRefraction = true;
  bool rayTracedShadows = true;
  bool rayTracedShaders = true;
  uint32_t rayRecursion = 10;
  uint32_t bspSetting = 10;
  uint32_t blockSize = 1048576;  // bytes read between two turns of the host
  FileSpec* cachePageFile = nullptr;
};

// What the header of the control file asks for.
struct OutputChoice {
  bool movie = false;
  bool rawMovie = false;  // movie samples without compression
  bool pict = false;
  bool png = false;               // none of them: the engine's own image format
  bool hasMovieSettings = false;  // frames go through a compressor after rendering
  MovieSettingsRec movieSettings;
  bool importersFirst = false;  // map images are offered to the media layer first
};

struct EffectOutput {
  bool present = false;  // effect settings came with the control file or from their text file
  bool active = false;   // an output path is given
  uint32_t height = 0, width = 0;
  uint32_t effectType = 1;
  int32_t channelSource[3] = {-1, -1, -1};
  bool keyOutput = false;
  bool coloredMasks = false;  // live pictures are masked by the colour of the light on them
  bool channel1Used = false;
};

// What tells whether another program has changed a file of frames.
struct NativeFileState {
  uint32_t frameCount = 0;
  int64_t length = 0;
  bool operator==(const NativeFileState&) const = default;
};

// Where the command loop stands.
struct AnimationState {
  int64_t startTime = 0;  // when the run began, seconds of the calendar clock
  int32_t firstFrame = 1;
  uint32_t frameCount = 0;
  uint32_t effectFrameTableSize = 0;
  int32_t frameStep = 1;
  uint32_t frameCounter = 0;  // counted commands done; with field rendering two of them make a frame
  bool temporaryRender = false;
  bool showRender = false;
  FileSpec* temporaryFolder = nullptr;
  std::unique_ptr<TemporaryFile> fieldFile = nullptr, layerFile = nullptr;
  FileSpec* output = nullptr;
  std::set<PathHash> outputs = {};                       // files to which frames have gone
  std::map<PathHash, NativeFileState> nativeFiles = {};  // as this run has left them
  uint64_t minimumMemory = 460300;
  int64_t outputLength = 0;      // bytes written so far to the animation's output file
  uint32_t movieQuality = 1024;  // of the last frame in a movie with a limited data rate
};

struct RunState {
  EngineSettings settings;
  OutputChoice choice;
  EffectOutput effects;
  AnimationState animation;
  int32_t cacheStamp = 0;
  double animationFrameDuration = 1.0 / 30;  // seconds
};
inline RunState run;

}  // namespace engine
