#pragma once

#include <cstdint>
#include <optional>
#include <string>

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

// A light that shines from a rectangle across its z axis, forwards.
struct AreaLight {
  float width = 10, height = 10;
  bool bothSides = false;
  int32_t samples = 100, raySamples = 50;  // in the picture, and in mirrors and glass
  float exponentX = 0, exponentY = 0;      // how the light narrows to the front
  float blockerDistance = 0;               // parts with something this near before them do not shine
  float grouping = 1;
  bool followsGel = false;  // most samples lie where the gel is bright, and its exposure does not count
  // Or from the luminous surfaces of the groups that are linked to it, to the side of their normals or away.
  enum Source { rectangle, groups, groupsInwards };
  Source source = rectangle;
};

// A light that shines from a ball.
struct BallLight {
  float radius = 1;
  uint16_t samplesOnASide = 10;
  float optimization = 0;  // 0 to 1: how many samples are left out where all agree
};

// Full strength at a distance, the inverse square beyond it and a curve in front of it.
struct Falloff {
  float distance = 10;
  float centerStrength = 1, shape = 0;
};

// Changes how strong the light is where it falls: a curve from (0, 0) to (1, 1) through two points.
struct Response {
  float x1, y1, x2, y2;
};

// Sends photons into the scene before it is rendered. Where they land tells how much light is there, over
// other surfaces too.
struct Photons {
  float thousands = 100;
  float referenceDistance = 10;  // from the light to what it lights
  uint32_t mostBounces = 5;
  std::optional<float> survival = 0.65f;  // chance to travel on from a surface; not given: the surface's own
  // How far places look around them: for indirect light, for photons straight from the light, and for others.
  float indirectRadius = 1, directRadius = 0.5f, otherRadius = 1;
  enum Shown { inIndirectLight, inMirrorsAndGlass, everywhere };
  Shown shown = everywhere;
  bool replaceDirectLight = false;
  enum Baking { notBaked, atVertices, onFacets };
  Baking baking = notBaked;                     // kept by the surfaces
  std::optional<FileName> file = std::nullopt;  // keeps them for later frames
  bool needsFile = false;                       // that fits the scene; else photons are sent again
  struct Window {
    float angle, width, height;  // degrees, over the longer side
  };
  std::optional<Window> window = std::nullopt;  // they leave through a rectangle
};

// How finely a frame bakes light on facets, whichever light says so.
struct BakedMesh {
  float leastDistance = 10;
  int32_t edgeParts = 100;
  std::optional<Color> edges = std::nullopt;  // shows them
};

// Throws bright patterns through glass and by mirrors, of so many rays for each unit of surface.
struct Caustics {
  float strength = 100;
  float distance = 0;  // of the glass; 0: the renderer measures it
};

// What a lens makes of a light that shines into it. A plug-in draws it.
struct LensFlare {
  FileName library;
  std::string parameters = {};  // as the library alone understands them
  // Objects before the light take its flare away; part of it when they cover a part of a ball.
  bool isHideable = true;
  bool onScreenOnly = false;    // none for lights beside the picture
  bool behindObjects = false;   // and before the background; else it shines over everything
  bool takesIntensity = false;  // fades as the light does with its intensity, range or reference distance
  bool inFog = false;           // fades in fog
  float fullStrengthDistance =
      0;  // where given, flares of farther lights are weaker, of nearer ones stronger
};

struct Light {
  enum Kind : uint32_t { ambient = 1, point = 2, parallel = 3 };
  Kind kind = parallel;
  uint16_t red = 65535, green = 65535, blue = 65535;
  float intensity = 1;
  std::optional<Placement> placement = std::nullopt;  // shines along its z axis; not given: along the view
  std::optional<Placement> placementBefore = std::nullopt;  // at the previous point in time, if it moves

  std::optional<RayShadows> rayShadows = std::nullopt;
  std::optional<ShadowBuffer> shadowBuffer = std::nullopt;  // in place of rays

  // Of point lights. Either dark from a distance on, or by the inverse square of the distance with full
  // strength at a reference distance.
  float range = 0, referenceDistance = 0;
  std::optional<Falloff> falloff = std::nullopt;  // in their place
  std::optional<Response> response = std::nullopt;
  std::optional<Response> indirectResponse = std::nullopt;  // of what comes from it over other surfaces
  bool isGlobal =
      false;  // with a surface: global illumination spreads its light from few places to all others
  bool hidesSources = false;  // the groups that the light shines from are not in the picture
  std::optional<AreaLight> area = std::nullopt;
  std::optional<BallLight> ball = std::nullopt;
  struct Cone {
    float outer, inner;  // from the axis to the edge, in radians
    float exponent = 1;
  };
  std::optional<Cone> cone = std::nullopt;
  std::optional<Slide> slide = std::nullopt;    // in place of plain light
  std::optional<Gel> gel = std::nullopt;        // colours it
  std::optional<Vector> lineTo = std::nullopt;  // shines from a line that ends there, relative to its place
  std::optional<Photons> photons = std::nullopt;
  std::optional<BakedMesh> bakedMesh = std::nullopt;
  std::optional<Caustics> caustics = std::nullopt;
  std::optional<VisibleLight> volume = std::nullopt;  // adds light to what is behind it
  bool volumeAdds = false;                            // to other volumes; else the brightest one shows
  bool lightsSurfaces = true;  // else it only shows in the air, and leaves a streak when it moves
  std::optional<VisibleLight> glow = std::nullopt;  // covers what is behind it
  std::optional<LensFlare> flare = std::nullopt;    // where the light has a place before the camera
};

void AddLight(ByteWriter& out, const Light& light, SharedParts& shared);

}  // namespace scene_writer
