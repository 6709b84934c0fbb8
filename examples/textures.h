#pragma once

#include <cstdint>
#include <string>

#include "examples/scene_writer/map.h"

// A picture that is worked out when its file is written.
struct Texture {
  const char* file;
  uint16_t width, height;
  std::string (*painter)();

  const std::string& Paint() const;  // once, however many scenes show it
  scene_writer::PictureFile Picture() const { return {file, width, height}; }
};

// The pictures of the example scenes, as Targa files.
namespace textures {

constexpr int kTileSize = 1024;  // of both pictures of the floor, two by two tiles
std::string MarbleTiles();
std::string TileHeights();

constexpr int kStoneSize = 512;
std::string Stone();  // its veins, to be multiplied with a colour

constexpr int kCarvingWidth = 1024, kCarvingHeight = 512;
std::string Carving();  // heights of two bands of ridges around a ball, woven over and under each other

constexpr int kSlabSize = 1024;
std::string Slab();  // white marble

constexpr int kGraduationWidth = 4096, kGraduationHeight = 64;
std::string Graduation();  // the degrees of a circle, cut into a band

constexpr int kWindowSize = 512;
std::string RoseWindow();

// What is dark in a window that spans 1 by 1.
struct Span {
  double from, to;
};
constexpr Span kBars[] = {{-1, 0.12}, {0.25, 0.32}, {0.69, 0.76}, {0.89, 2}};
constexpr Span kPosts[] = {{-1, 0.1}, {0.36, 0.375}, {0.66, 0.675}, {0.9, 2}};
constexpr int kShuttersSize = 512;
std::string Shutters();

constexpr int kSkyWidth = 1024, kSkyHeight = 512;
std::string Sky();  // all around, over a dim floor
constexpr int kWideSkyWidth = 2048, kWideSkyHeight = 1024;
std::string WideSky();  // the same to be looked at, with clouds down to the horizon

}  // namespace textures
