#pragma once

#include <string>

// The pictures of the example scene, as Targa files.
namespace textures {

constexpr int kTileSize = 1024;  // of both pictures of the floor, two by two tiles
std::string MarbleTiles();
std::string TileHeights();

constexpr int kStoneSize = 512;
std::string Stone();  // its veins, to be multiplied with a colour

constexpr int kWindowSize = 512;
std::string RoseWindow();

constexpr int kSkyWidth = 1024, kSkyHeight = 512;
std::string Sky();  // all around, over a dim floor

}  // namespace textures
