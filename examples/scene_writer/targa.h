#pragma once

#include <functional>
#include <string>

#include "examples/scene_writer/mesh.h"

namespace scene_writer {

// A picture as a Targa file. Asks for the colour of each pixel by its column and its row from the bottom.
std::string Targa(int width, int height, const std::function<Color(int column, int row)>& colorAt);

}  // namespace scene_writer
