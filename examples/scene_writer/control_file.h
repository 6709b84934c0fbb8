#pragma once

#include <array>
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

class ControlFile {
 public:
  Pictures pictures = Pictures::native;
  bool importersFirst = false;

  // Blocks behind the header; one that is not given takes no room.
  std::optional<std::string> effectSettings;
  std::optional<std::array<uint32_t, 10>> movieSettings;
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
  void Blur(const FileName& source, const FileName& output, uint32_t subFrames, Result = Result::frame);
  void Glow(const FileName& source, const FileName& glow, const FileName& output, float amount, float size,
            Result = Result::frame);
  void Panorama(const FileName& source, const FileName& output);
  void Convert(const FileName& file);

  void AssembleMovie(const FileName& soundSource, const FileName& movie, uint32_t options);
  void ObjectMovie(const FileName& output, const std::array<uint32_t, 5>& words,
                   const std::array<float, 5>& values);

  void Delete(const FileName& file);
  void Message(std::string_view text);
  void Quit();

  std::string Compose() const;

 private:
  void AddCommand(uint32_t code, std::initializer_list<FileName> files);

  SharedParts shared;
  Bytes commands;
};

}  // namespace scene_writer
