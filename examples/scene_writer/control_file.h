#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

#include "examples/scene_writer/frame.h"
#include "examples/scene_writer/shared_parts.h"

// A job for the renderer, told from top to bottom: what holds for all of it, then one command after the
// other.
//
//   ControlFile job;
//   job.pictures = Pictures::png;
//   job.Init({.frameCount = 1, .output = "cube.png"});
//   job.Main("cube.png", frame);
//   job.Quit();
//   std::ofstream("cube.pxq") << job.Compose();
namespace scene_writer {

// As flags of the header.
enum class Pictures : uint32_t {
  native = 0,
  png = 1u << 18,
  pict = 1u << 28,
  movie = 1u << 29,
  rawMovie = 1u << 29 | 1u << 19,
};

struct Animation {
  int32_t firstFrame = 1;
  uint32_t frameCount = 1;
  int32_t frameStep = 1;
  uint32_t effectFrames = 0;                               // entries reserved in an effect file
  std::optional<FileName> temporaryFolder = std::nullopt;  // the output's folder when not given
  FileName output;
  uint32_t memory = 0;  // bytes that the renderer must have
};

// How the frames of a movie show an object from all sides. Angles are degrees.
struct ObjectMovie {
  uint32_t type = 1;
  uint32_t columns = 1, rows = 1;
  uint32_t loopSize = 1;   // frames of each view
  uint32_t loopTicks = 0;  // between them
  float startPan = 0, endPan = 360;
  float startTilt = 0, endTilt = 0;
  float fieldOfView = 0;
};

// Compresses the frames of a movie, or a PICT file. Each frame is compressed by itself, so what is about the
// frames between key frames has no effect.
struct Compression {
  // FourCC("rle ") or "raw ", "png ", "jpeg"; in movies also "apcn", "cvid", "dvc ", "dvcp", "h263", "mjpa",
  // "mp4v", "rpza", "smc ", "SVQ1", "tga " and "tiff"
  uint32_t codec = 0;
  uint32_t depth = 24;
  uint32_t quality = 1024;  // the best
  uint32_t temporalQuality = 0;
  uint32_t frameRate = 30 << 16;  // 16.16 fixed point
  uint32_t keyFrameRate = 0;
  uint32_t dataRate = 0;  // bytes a second, if limited: the quality gives way, down to the least one
  uint32_t frameMilliseconds = 33;
  uint32_t minimumQuality = 256, minimumTemporalQuality = 256;
};

class ControlFile {
 public:
  Pictures pictures = Pictures::native;
  bool importersFirst = false;  // lets maps be PNG, JPEG, TIFF and whatever else can be imported

  // Blocks behind the header; one that is not given takes no room.
  std::optional<std::string> effectSettings;
  std::optional<Compression> compression;
  std::optional<uint32_t> rayRecursion;
  std::optional<uint32_t> cacheMemory;
  std::optional<int32_t> cacheStamp;

  void Init(const Animation& animation);

  // Frames: those of the animation, and temporary ones for later commands.
  void Main(const FileName& output, const Frame& frame);
  void Temp(const FileName& output, const Frame& frame);
  void BlurTemp(const FileName& output, const Frame& frame);
  void GlowTemp(uint32_t group, const FileName& output, const Frame& frame);

  // Work on finished frames; a temporary result does not count as a frame of the animation.
  enum class Result { frame, temporary };
  void Blur(const FileName& source, const FileName& output, uint32_t ramp, Result = Result::frame);
  struct Halo {
    float size = 0;                                     // in pixels
    float intensity = 1;                                // 4 doubles the light
    std::optional<RenderLayers> layers = std::nullopt;  // without sets: those of the last frame, and the glow
  };
  // Over the base, or alone where that is "".
  void Glow(const FileName& glow, const FileName& base, const FileName& output, const Halo& halo,
            Result = Result::frame);
  void Panorama(const FileName& source, const FileName& output);
  void Convert(const FileName& file);

  void AssembleMovie(const FileName& soundSource, const FileName& movie, uint32_t options);
  void MakeObjectMovie(const FileName& movie, const ObjectMovie& views);

  void Delete(const FileName& file);
  void Message(std::string_view text);
  void Quit();

  // With a folder, relative names lead there and not into the program folder.
  std::string Compose(const std::string& folder = "") const;

 private:
  void AddCommand(uint32_t code, std::initializer_list<FileName> files);

  SharedParts shared;
  ByteWriter commands;
};

}  // namespace scene_writer
