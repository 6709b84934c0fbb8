#pragma once

#include <string>
#include <vector>

#include "examples/scene_writer/deformation.h"

namespace test_support {

// One of every kind that a block can hold, for points from 0 to 1 on every side.
struct NamedDeformation {
  std::string name;
  scene_writer::Deformation deformation;
};
std::vector<NamedDeformation> EveryDeformation(uint32_t vertexCount);

}  // namespace test_support
