#pragma once

#include <cstdint>
#include <optional>

#include "examples/scene_writer/map.h"
#include "examples/scene_writer/mesh.h"
#include "examples/scene_writer/placement.h"
#include "examples/scene_writer/shared_parts.h"

namespace scene_writer {

// Shadows by rays. They are sharp, and glass colours them.
struct RayShadows {
  bool throughBodies = false;  // volume objects dim the light on its way, and translucent surfaces pass it on
};

// Shadows by a picture of all that the light sees: a temporary frame, rendered before. See LightView.
struct ShadowBuffer {
  FileName file;
  float strength = 1;
  Color color = {};       // left of white light where the shadow is full
  float bias = 1;         // at 1 a surface may slope by 3 in the light's view before it shadows itself
  float softness = 0;     // more of it lets light past edges that are close to the surface
  float blur = 1;         // the part of the buffer that a pixel looks at, in sizes of the pixel,
  float minimumBlur = 1;  // and at least so many texels to each side: the wider, the softer the shadow
  uint8_t fewestSamples = 4, mostSamples = 64;  // of that part; at most 64
};

// Clouds that dim a visible light. With the usual values half of the light is left.
struct Noise {
  double size = 1;        // of the largest clouds
  float contrast = 1;     // of these,
  float roughness = 0.5;  // and of each finer layer compared with the one before
  float coverage = 1;     // the share of space that is not dark
  float power = 1;        // above 1 brightens the clouds; below 0 the power of its magnitude darkens them
  float least = 0;        // light that is left between the clouds
  uint32_t layers = 3;
  int32_t samplesPerUnit = 2;  // along a ray, in sizes of the largest clouds
  uint32_t mostSamples = 32;
};

// A light that shows in the air around it, in its cone if it has one.
struct VisibleLight {
  enum Kind {
    inAir,
    inAirToSurface,  // as strong in front of a surface as it would be without it
    onSurfaces,
    ring  // on surfaces, at a tenth of the way from the outer radius to the inner one
  };
  Kind kind = inAir;
  float innerRadius = 0, outerRadius = 1;  // between full strength and darkness
  Color innerColor{255, 255, 255}, outerColor{255, 255, 255};
  bool mixesHues = false;    // between the two colours, else red, green and blue
  float exponent = 1;        // of the way from dark to full
  float intensity = 1;       // opacity at full strength
  float fullLength = 0;      // a shorter way through a cone shows less
  uint32_t shadowSteps = 0;  // how often a ray asks the shadow buffer; 0: the light shines through everything
  float shadowExponent = 1;
  std::optional<Noise> noise = std::nullopt;
};

struct Light {
  enum Kind : uint32_t { ambient = 1, point = 2, parallel = 3 };
  Kind kind = parallel;
  uint16_t red = 65535, green = 65535, blue = 65535;
  float intensity = 1;
  std::optional<Placement> placement = std::nullopt;  // shines along its z axis; not given: along the view

  std::optional<RayShadows> rayShadows = std::nullopt;
  std::optional<ShadowBuffer> shadowBuffer = std::nullopt;  // in place of rays

  // Of point lights. Either dark from a distance on, or by the inverse square of the distance with full
  // strength at a reference distance.
  float range = 0, referenceDistance = 0;
  struct Cone {
    float outer, inner;  // from the axis to the edge, in radians
    float exponent = 1;
  };
  std::optional<Cone> cone = std::nullopt;
  std::optional<Slide> slide = std::nullopt;    // in place of plain light
  std::optional<Vector> lineTo = std::nullopt;  // shines from a line that ends there, relative to its place
  std::optional<VisibleLight> volume = std::nullopt;  // adds light to what is behind it
  bool volumeAdds = false;                            // to other volumes; else the brightest one shows
  std::optional<VisibleLight> glow = std::nullopt;    // covers what is behind it
};

void AddLight(ByteWriter& out, const Light& light, SharedParts& shared);

}  // namespace scene_writer
