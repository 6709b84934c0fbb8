#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "examples/scene_writer/map.h"
#include "examples/scene_writer/mesh.h"
#include "examples/scene_writer/placement.h"
#include "examples/scene_writer/shared_parts.h"

// The scene of one frame. A new record is a plain case that renders, so a caller writes down what differs.
namespace scene_writer {

// Bits of RenderSettings::quality, besides the rendering level.
enum Quality : uint32_t {
  kFlat = 0,
  kSmooth = 2,
  kNoShadows = 1 << 4,
  kTransparency = 1 << 5,
  kSkyGradient = 1 << 7,
  kFogColors = 1 << 10,
  kGroundGradient = 1 << 13,
  kDithering = 1 << 18,
};

// Values of RenderSettings::format.
enum Format : uint32_t {
  k32Bits = 3,
  k24Bits = 3 | 3 << 14,
  kNoAntialiasing = 1 << 2,
  kBoxFilter = 1 << 3,  // without it a window two pixels wide
  kAdaptiveFilter = 3 << 3,
};
constexpr uint32_t SamplesOnASide(uint32_t exponent) { return exponent << 8; }

struct RenderSettings {
  uint32_t flags = 4;  // a colour picture
  uint32_t format = k32Bits | kNoAntialiasing;
  uint32_t quality = kSmooth;
  uint32_t width = 640, height = 480;
  float lineWidth = 1;
  uint32_t lowLevel = 0, highLevel = 255;
};

// A point lands scale · x / z pixels from the picture's centre.
struct Projection {
  double perspective = 1;  // 0: parallel
  double scale = 500;
  double x = 1, y = 1;  // y = -1 puts what is above at the top
  double offsetX = 0, offsetY = 0;
};

struct Camera {
  Projection projection;
  Projection motionProjection;                        // at the previous point in time
  double nearDistance = 0;                            // 0: the renderer's own
  std::optional<Placement> placement = std::nullopt;  // not given: at the origin, along +z
};

struct Light {
  enum Kind : uint32_t { ambient = 1, point = 2, parallel = 3 };
  Kind kind = parallel;
  uint16_t red = 65535, green = 65535, blue = 65535;
  float intensity = 1;
  std::optional<Placement> placement = std::nullopt;  // shines along its z axis; not given: along the view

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
};

struct Fog {
  enum Kind : uint32_t { none, linear, exponential, power, circular };
  Kind kind = none;
  Color color = {};
  float start = 0, end = 0;  // distances
  float startAmount = 0, endAmount = 1;
};

struct Gradient {
  float exponent = 1;
  Color horizon, pole;
};

struct Environment {
  Color background;
  Fog fog;
  Gradient sky, ground;  // drawn when the settings say so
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
  Color diffuse{255, 255, 255};
  bool glazed = false;  // highlights and reflections stay, however clear the surface is
};

struct Box {
  float minimum[3] = {};
  float maximum[3] = {};
};
Box BoxOf(const Mesh& mesh);

enum GroupInfo : uint32_t {
  kPlainGroup = 0x40000000,
  kVertexColors = 1 << 21,
  kVertexNormals = 1 << 22,
  kVertexTextures = 1 << 23,
};

struct Group {
  FileName geometry;
  Box box;                  // holds all of the geometry
  uint32_t formOffset = 0;  // where the group begins in the geometry file
  uint32_t info = kPlainGroup;
  std::optional<Placement> placement = std::nullopt;
  std::optional<Surface> surface = std::nullopt;  // not given: matt
  std::vector<Map> maps = {};                     // each over those before it
  std::optional<Reflection> reflection = std::nullopt;
};

struct Frame {
  RenderSettings settings;
  int32_t number = 1;
  double time = 0, duration = 1.0 / 30;  // seconds
  Camera camera;
  std::vector<Light> lights;
  Color ambient;
  Environment environment;
  std::vector<Group> groups;
};

void AddFrame(Bytes& commands, const Frame& frame, SharedParts& shared);

}  // namespace scene_writer
