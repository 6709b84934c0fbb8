#pragma once

#include <cstdint>
#include <optional>

#include "common/byte_writer.h"
#include "examples/scene_writer/mesh.h"

namespace scene_writer {

// The inside of an object that dims light on its way through it.
struct VolumeBody {
  Color color;          // what is left of white light
  float thickness = 1;  // after this way
};

// Of what a rough surface mirrors: it sees a cone instead of a point.
struct Roughness {
  float coneAngle = 5;    // degrees, from side to side
  uint32_t rays = 8;      // across the cone, 4 to 50
  bool isGrainy = false;  // instead of the same rays everywhere, which may show as ghost images
};

// Light that goes through a surface, or is mirrored by it, and falls on others. See Caustics of lights.
struct CausticSource {
  float amount = 1;
  float spread = 1;    // softens the pattern
  float exponent = 1;  // above 1 leaves its bright parts only
};

// How a group's surface takes light. Colours of its facets or vertices come on top.
struct Surface {
  Color specular{255, 255, 255};
  float specularExponent = 200;
  uint8_t opacity = 255;  // where the surface faces the viewer
  uint8_t edgeOpacity = 255;
  float edgePower = 0;      // how narrow the edge is; 0 for none
  Color transparency = {};  // of the surface itself, whatever its opacity
  Color reflectivity = {};
  Color addedColor = {};
  uint8_t luminosity = 0;     // the share of the surface's colour that shows without light
  Color glow = {};            // what ControlFile::GlowTemp shows of the surface,
  uint8_t glowThreshold = 0;  // and above 0 also its lit colours, where they are at least so bright
  Color diffuse{255, 255, 255};
  float lineWidth = 0;  // of points and lines, in pixels or in world units; 0: the frame's
  // Highlights and reflections stay, however clear the surface is. The opacity tells how much passes, and the
  // transparency colours it.
  bool glazed = false;

  // At the rendering level kRayTraced.
  bool tracesReflections = false, tracesRefractions = false;
  std::optional<Roughness> roughness = std::nullopt;
  float refractionIndex = 1;
  bool fresnel = false;           // mirrors more and lets less through the flatter it is seen
  float absorptionThickness = 0;  // the way inside that takes half of the light; 0: nothing is taken
  std::optional<VolumeBody> body = std::nullopt;

  std::optional<CausticSource> causticsThrough = std::nullopt, mirroredCaustics = std::nullopt;
  float takesCaustics = 1;  // of both kinds

  bool isFaceted = false;          // every facet has one colour, without maps and rays
  bool takesIndirectLight = true;  // with global illumination
  bool castsShadows = true, takesShadows = true;
  bool catchesShadows = false;  // shows only in shadow, or, where it takes none, only shadows darken it
};

uint32_t RaysOf(const Surface& surface);  // as bits of a group's information
void AddSurface(ByteWriter& out, const Surface& surface);

}  // namespace scene_writer
