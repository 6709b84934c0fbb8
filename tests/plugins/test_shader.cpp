#include <dlfcn.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>
#include <string_view>

#include "engine/plugins/protocol/host_interface.h"
#include "engine/plugins/protocol/shader_entries.h"

// A shader library for tests, and an example of what shaders can do. The four characters that begin a
// shader's parameters choose one of the effects at the end of this file.
using namespace plugin_protocol;

// ---- Effects ----

// Coordinates as a colour: red grows along x, green along y, blue along z, and each starts anew at 1. Where
// the colour goes, the scene decides.
static void ShowCoordinates(ShaderCallRecord& call) {
  const Float3& at = call.coordinates;
  call.channelAmount = 1;
  call.channelColor = {at.x - std::floor(at.x), at.y - std::floor(at.y), at.z - std::floor(at.z)};
}

// The colours of a gradient along x. Its handle follows the effect's name among the parameters.
static void ShowGradient(ShaderCallRecord& call) {
  static const auto ask =
      reinterpret_cast<decltype(&Zq_GradientDataRequest)>(dlsym(RTLD_DEFAULT, "Zq_GradientDataRequest"));
  uint32_t gradient;
  std::memcpy(&gradient, static_cast<const char*>(call.instance) + 4, sizeof gradient);
  float color[4] = {call.coordinates.x};
  const bool isThere = ask && ask(gradient, kZqEvaluate, 0, color) == 0;
  call.channelAmount = isThere ? color[0] : 0;
  call.channelColor = {color[1], color[2], color[3]};
}

// Waves along x, as the light shows them: the slope tilts the normal, and the surface stays flat.
static void Ripple(ShaderCallRecord& call) { call.bump = {std::cos(call.coordinates.x), 0, 0}; }

// A square window around the origin.
static void CutWindow(ShaderCallRecord& call) {
  const Float3& at = call.coordinates;
  call.coverage = std::max(std::fabs(at.x), std::fabs(at.y)) < 0.5f ? 0 : 1;
}

// The same waves in the surface itself.
static void Move(ShaderCallRecord& call) { call.displacement = {0, 0, std::sin(call.coordinates.x)}; }

struct LightAnswer {
  int32_t isLit, shines;
  float cosine;
  Float3 way, color;
};

// The first answer is the ambient light.
template <class Visit>
static void ForEachLight(ShaderCallRecord& call, Visit visit) {
  void* cursor = nullptr;
  do {
    LightAnswer light;
    call.illuminate(&cursor, &light.isLit, &light.shines, &light.cosine, &light.way.x, &light.way.y,
                    &light.way.z, &light.color.x, &light.color.y, &light.color.z);
    visit(light);
  } while (cursor);
}

static void AddTo(Float3& sum, const Float3& color, float share) {
  sum = {sum.x + share * color.x, sum.y + share * color.y, sum.z + share * color.z};
}

// A matt surface, lit by the shader.
static void Light(ShaderCallRecord& call) {
  const Float3& surface = call.surface->color;
  Float3 sum = {};
  ForEachLight(call,
               [&](const LightAnswer& light) { AddTo(sum, light.color, std::max(light.cosine, 0.0f)); });
  call.rayColor = {surface.x * sum.x, surface.y * sum.y, surface.z * sum.z};
}

// A highlight as wide as the surface.
static void Shine(ShaderCallRecord& call) {
  call.specular = {};
  ForEachLight(call, [&](const LightAnswer& light) {
    if (light.shines) AddTo(call.specular, light.color, 1);
  });
}

// A mirror: follows the view on its way back from the surface.
static void Mirror(ShaderCallRecord& call) {
  const ShadedPoint& at = *call.point;
  const Float3 &eye = at.eye, &normal = at.normal;
  const double twice = 2 * (eye.x * normal.x + eye.y * normal.y + eye.z * normal.z);
  call.trace(&call.rayColor.x, nullptr, at.surfacePoint.x, at.surfacePoint.y, at.surfacePoint.z,
             twice * normal.x - eye.x, twice * normal.y - eye.y, twice * normal.z - eye.z);
}

// A dot on each corner of the geometry.
static void ShowCorners(ShaderCallRecord& call) {
  constexpr double kRadius = 0.1;
  call.channelAmount = 0;
  QueryFacetBlock facet = {};
  facet.group = call.group;
  facet.facet = call.facet;
  if (call.queryGeometry(Code("GETF"), sizeof facet, &facet) != 0) return;
  for (uint32_t i = 0; i < facet.vertexCount; ++i) {
    QueryVertexBlock corner = {};
    corner.group = call.group;
    corner.vertex = facet.vertices[i];
    if (call.queryGeometry(Code("GETV"), sizeof corner, &corner) != 0) return;
    const Double3& at = call.point->surfacePoint;
    const double* position = corner.position;
    const double distance = std::hypot(at.x - position[0], at.y - position[1], at.z - position[2]);
    if (distance < kRadius) call.channelAmount = 1;
  }
  call.channelColor = {};
}

// What no shader should do.
static void Throw(ShaderCallRecord& /*call*/) {
  struct Trouble {};
  throw Trouble();
}

struct Effect {
  std::string_view name;
  uint32_t needs;
  void (*shade)(ShaderCallRecord& call);
};
static Effect effects[] = {
    {"COLR", 0, ShowCoordinates},
    {"RAMP", 0, ShowGradient},
    {"VIEW", kShaderKeepsChannel, ShowCoordinates},  // also where there is no surface
    {"BUMP", kShaderBumps, Ripple},
    {"HOLE", kShaderCoverage, CutWindow},
    {"MOVE", kShaderDisplaces, Move},
    {"LITE", kShaderTakesLighting | kShaderRayColor, Light},
    {"SHIN", kShaderSpecular, Shine},
    {"TRAC", kShaderTraces | kShaderRayColor, Mirror},
    {"DOTS", 0, ShowCorners},
    {"THRO", 0, Throw},
};

// ---- What the engine calls ----

static Effect* FindEffect(const void* parameters, uint32_t size) {
  const std::string_view name(static_cast<const char*>(parameters), std::min(size, 4u));
  Effect* effect = std::ranges::find(effects, name, &Effect::name);
  return effect == std::end(effects) ? nullptr : effect;
}

// When the scene is read: what the shader needs and which results it gives.
int32_t ZqShaderInformation(ShaderInformationRecord* record) {
  if (const Effect* effect = FindEffect(record->parameters, record->parameterSize)) {
    record->needFlags = effect->needs;
  }
  return 0;
}

// Before a frame. An answer other than 0 stops the run. The instance may be any pointer; the parameters stay
// where they are until the shader has finished.
int32_t ZqShaderInitialize(ShaderInitializeRecord* record) {
  record->instance = const_cast<void*>(record->parameters);
  return FindEffect(record->parameters, record->parameterSize) ? 0 : 1;
}

int32_t ZqShaderFinish(ShaderFinishRecord*) { return 0; }

int32_t ZqShaderShade(ShaderCallRecord* call) {
  FindEffect(call->instance, call->parameterSize)->shade(*call);
  return 0;
}
