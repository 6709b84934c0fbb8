#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "examples/scene_writer/deformation.h"
#include "examples/scene_writer/global_illumination.h"
#include "examples/scene_writer/light.h"
#include "examples/scene_writer/map.h"
#include "examples/scene_writer/mesh.h"
#include "examples/scene_writer/placement.h"
#include "examples/scene_writer/render_layers.h"
#include "examples/scene_writer/shader.h"
#include "examples/scene_writer/shared_parts.h"
#include "examples/scene_writer/sky.h"
#include "examples/scene_writer/surface.h"

// The scene of one frame. A new record is a plain case that renders, so a caller writes down what differs.
namespace scene_writer {

// Values of RenderSettings::flags.
enum PictureKind : uint32_t { kDepthPicture = 1, kColorPicture = 4 };

// Bits of RenderSettings::quality, besides the rendering level.
enum Quality : uint32_t {
  kFlat = 0,
  kSmooth = 2,
  kRayTraced = 3,
  kNoShadows = 1 << 4,
  kTransparency = 1 << 5,
  kSkyGradient = 1 << 7,
  kFogColors = 1 << 10,
  kGroundGradient = 1 << 13,
  kDithering = 1 << 18,
  kStreaks = 1 << 19,     // moving points show as lines
  kMotionBlur = 1 << 20,  // with antialiasing
  kEdgeLines = 1 << 23,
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
  uint32_t flags = kColorPicture;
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

// The plane z = a x + b y + c, as the camera sees it. What lies before it is cut away, and with a negative c
// what lies behind it.
struct ClipPlane {
  double a = 0, b = 0, c = 0;
};

struct Camera {
  Projection projection;
  Projection motionProjection;                              // as smears begin, half of the way back
  double nearDistance = 0;                                  // 0: the renderer's own
  std::optional<Placement> placement = std::nullopt;        // not given: at the origin, along +z
  std::optional<Placement> placementBefore = std::nullopt;  // at the previous point in time, if it moves
  std::optional<ClipPlane> clipPlane = std::nullopt;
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

struct Box {
  float minimum[3] = {};
  float maximum[3] = {};
};
Box BoxOf(const Mesh& mesh);

enum GroupInfo : uint32_t {
  kPlainGroup = 0x40000000,
  kHiddenFromLights = 1 << 8,  // from shadow rays
  kHiddenInGlass = 1 << 9,
  kHiddenInMirrors = 1 << 10,
  kHiddenFromCamera = 1 << 11,
  kVertexColors = 1 << 21,
  kVertexNormals = 1 << 22,
  kVertexTextures = 1 << 23,
};

// Lines along a group's edges, when the settings say so. Each kind is drawn when it is given.
struct Outline {
  struct Line {
    Color color = {};
    float width = 1;  // pixels
  };
  std::optional<Line> edges = std::nullopt;       // all of them
  std::optional<Line> borders = std::nullopt;     // edges of one facet, or of more than two
  std::optional<Line> silhouette = std::nullopt;  // drawn beside the body
};

// Builds the group's geometry while the renderer reads the scene.
struct GeometryPlugin {
  std::string parameters;    // a word of 0, then what the library alone understands
  uint32_t children = 0;     // groups that it works on, right behind its own,
  uint32_t descendants = 0;  // and with those that they work on themselves
};

struct Group {
  FileName geometry;        // or the plug-in's library
  Box box = {};             // holds all of the geometry
  uint32_t formOffset = 0;  // where the group begins in the geometry file
  uint32_t info = kPlainGroup;
  std::optional<Placement> placement = std::nullopt;
  std::optional<Placement> placementBefore = std::nullopt;  // at the previous point in time
  bool isSmeared = false;                                   // by kMotionBlur; else kStreaks draws its points
  std::optional<Surface> surface = std::nullopt;  // not given: matt, and neither casts nor takes shadows
  std::optional<Outline> outline = std::nullopt;
  std::vector<Map> maps = {};  // each over those before it
  std::optional<Reflection> reflection = std::nullopt;
  std::optional<GeometryPlugin> plugin = std::nullopt;
  std::optional<Deformation> deformation = std::nullopt;
  std::vector<Shader> shaders = {};
  std::vector<uint32_t> lights = {};     // which shine from the group, by their places in the frame's list
  uint32_t glowGroup = 0;                // whose luminous surfaces ControlFile::GlowTemp shows
  std::string name = {};                 // at most 31 characters
  std::vector<uint32_t> layerSets = {};  // of the frame's layers, by their places, in which the group shows
};

struct Frame {
  RenderSettings settings;
  int32_t number = 1;
  double time = 0, duration = 1.0 / 30;  // seconds
  uint32_t smearSteps = 0;               // most steps on half a moving pixel's way; 0: as many as it takes
  float gamma = 1;  // of all colours and of the picture; 2.2 adds light up as it is in nature
  Camera camera;
  std::vector<Light> lights;
  Color ambient;
  Environment environment;
  std::optional<Sky> sky = std::nullopt;
  std::optional<GlobalIllumination> globalIllumination = std::nullopt;
  std::optional<RenderLayers> layers = std::nullopt;
  std::vector<Group> groups;
};

// The same scene as a light with a cone sees it, for the light's shadow buffer.
Frame LightView(const Frame& frame, const Light& light, uint32_t size);

void AddFrame(ByteWriter& commands, const Frame& frame, SharedParts& shared);

}  // namespace scene_writer
