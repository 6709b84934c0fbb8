#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "examples/scene_writer/mesh.h"

// What a scene can set of the plug-ins that come with the renderer. plugins/README.md shows what they do.
namespace scene_writer {

// Which part of a colour, from 0 to 1, tells how much something counts. The second of each pair: how much of
// it is missing.
enum class ColorPart : int32_t { none, brightness, darkness, red, notRed, green, notGreen, blue, notBlue };

// Cuts the facets of the groups behind its own.
struct TessmoSettings {
  float segmentLength = 10;  // of the longest edge that is left
  int32_t mostSteps = 5;     // each halves the edges
  bool splitsQuads = false;  // into two triangles
  // Segments may be longer where a colour counts less.
  enum Weighting : int32_t { uniform = 1, vertexColors = 3, facetColors };
  Weighting weighting = uniform;
  ColorPart weight = ColorPart::brightness;
};

// Rounds the edges at which two facets have different normals.
struct EdgrelSettings {
  float edgeWidth = 1;                        // of the bevel on either side of an edge,
  float cornerWidth = 1;                      // and near corners
  float cornerRadius = 0;                     // where corners round all edges together
  float cornerBlendRadius = 0;                // where one width passes into the other
  float exponent = 1;                         // of the way from the bevel's border to the edge
  std::optional<Color> color = std::nullopt;  // of the edge itself
  ColorPart weight = ColorPart::none;         // of the surface's colour: how much there is of the bevel
  bool bendsNormals = true;                   // as if the edge were round
  float normalStrength = 1;
  float normalLimit = 0;  // the higher, the further away from the eye they may be bent
};

std::string StoredSettings(const TessmoSettings& settings);
std::string StoredSettings(const EdgrelSettings& settings);

}  // namespace scene_writer
