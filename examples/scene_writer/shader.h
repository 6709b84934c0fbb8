#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "examples/scene_writer/map.h"
#include "examples/scene_writer/placement.h"
#include "examples/scene_writer/shared_parts.h"

namespace scene_writer {

// A program that colours or shapes a surface point by point. What its parameters mean, its library decides.
struct Shader {
  // Data for which the parameters have no room, only four bytes that will refer to it.
  struct Object {
    enum Kind : uint32_t { data = 1, graph = 2, gradient = 3 };
    uint32_t parameterOffset = 0;
    Kind kind = data;
    std::string content;
  };

  FileName library;
  std::string parameters = {};
  std::vector<Object> objects = {};
  Map::Purpose purpose = Map::color;  // what its colour changes
  Map::Blend blend = Map::replace;
  std::optional<Placement> placement = std::nullopt;  // as of a map
  float amount = 1;
  float bumpHeight = 1;
  Vector box = {};    // half the sides of a box around the object's origin, towards which it fades
  uint32_t word = 0;  // for the library alone
};

void AddShader(ByteWriter& out, const Shader& shader, SharedParts& shared);

}  // namespace scene_writer
