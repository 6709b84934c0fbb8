#include <utility>

#include "engine/lighting/caustics/caustics.h"
#include "engine/lighting/light_contribution.h"
#include "engine/raytracing/sample_rays.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/shading/layer_samples.h"
#include "engine/shading/shaders/shader_state.h"

// What a shader asks during its call. A light cursor is the next light, and null at either end of the list.
namespace engine {
namespace {

using plugin_protocol::ShaderCallRecord;

bool GathersLight() { return frame.pass.indirectLight || frame.pass.Gathers(); }

// Where shadow rays ask a shader how much light it lets through, it must not send rays itself.
bool MaySendRays() { return shaderHost.sample && shaderHost.sample->shadersMayAsk; }

// ---- Light ----

bool IsAnswered(const LightRec* light) {
  return light && shaderHost.answered && light == &shaderHost.answered->light &&
         shaderHost.sample == &shaderHost.answered->sample;
}

// Lists are not changed by those who ask.
LightRec* FirstLight() {
  const AnsweredLight* answered = shaderHost.answered;
  const bool isAlone = answered && shaderHost.sample == &answered->sample;
  return isAlone ? const_cast<LightRec*>(&answered->light) : lights.first;
}
LightRec* LightAfter(const LightRec& light) { return IsAnswered(&light) ? nullptr : light.next; }

struct LightAnswer {
  bool lit = false, shines = false;
  float cosine = 1;
  Vec3 direction;
  Color3 color;
};

LightAnswer AskLight(const LightRec& light) {
  // It has no place among the sample's answers.
  if (&light == &shaderHost.noLight) return {.cosine = 0, .direction = {}, .color = {}};
  ShadingSampleRec& sample = *shaderHost.sample;
  const LightSampleState& state = AnswerOf(sample, light);
  LightAnswer answer;
  answer.lit = IsAnswered(&light) || LightContribution(sample, light, sample.normal);
  answer.cosine = state.cosine;
  if (!answer.lit) return answer;
  answer.shines = !(light.flags & kLightNoSpecular);
  answer.direction = state.direction;
  answer.color = state.color * state.factor;
  return answer;
}

// Lights that shine from areas are left to the illumination, unless the shader takes its place.
LightRec* SkipAreaLights(LightRec* light) {
  if (shaderHost.shader && shaderHost.shader->call.needFlags & kShaderTakesLighting) return light;
  while (light && light->flags3 & kLightArea && !IsAnswered(light)) light = light->next;
  return light;
}

void Illuminate(void** cursor, int32_t* lit, int32_t* specular, float* cosine, float* directionX,
                float* directionY, float* directionZ, float* red, float* green, float* blue) {
  const bool mayAsk = MaySendRays() && !GathersLight();
  auto* light = static_cast<LightRec*>(*cursor);
  LightRec* next = nullptr;
  LightAnswer answer;
  if (light && mayAsk) {
    answer = AskLight(*light);
    next = LightAfter(*light);
  } else if (shaderHost.sample && !GathersLight()) {
    const ShadingSampleRec& sample = *shaderHost.sample;
    answer.color = sample.ambientLight;
    if (mayAsk && sample.group) AddCausticLight(sample, {1, 1, 1}, answer.color);
    if (mayAsk) next = FirstLight();
  }
  *cursor = SkipAreaLights(next);
  *lit = answer.lit;
  *specular = answer.shines;
  *cosine = answer.cosine;
  *directionX = answer.direction.x, *directionY = answer.direction.y, *directionZ = answer.direction.z;
  *red = answer.color.red, *green = answer.color.green, *blue = answer.color.blue;
}

// ---- Rays and layers ----

void Trace(float color[3], double* distance, double originX, double originY, double originZ,
           double directionX, double directionY, double directionZ) {
  Color3 seen;
  double way = 0;
  if (MaySendRays() && shaderHost.shader && shaderHost.shader->call.needFlags & kShaderTraces) {
    RaytTraceForShader(*shaderHost.sample, {originX, originY, originZ}, {directionX, directionY, directionZ},
                       color ? &seen : nullptr, distance ? &way : nullptr);
  }
  if (color) color[0] = seen.red, color[1] = seen.green, color[2] = seen.blue;
  if (distance) *distance = way;
}

int32_t LayrShaderQuery(int32_t request, int32_t number, void* data) {
  return CapturesLayers() && data ? layerSamples.services->query(request, number, data) : -1;
}

}  // namespace

AnsweredLight::AnsweredLight(const ShadingSampleRec& sample, const LightRec& light)
    : sample(sample), light(light), outer(std::exchange(shaderHost.answered, this)) {}
AnsweredLight::~AnsweredLight() { shaderHost.answered = outer; }

void LightCursorCallback(void** cursor, void** light) {
  auto* current = static_cast<LightRec*>(*cursor);
  *cursor = *light = nullptr;
  if (GathersLight() || !MaySendRays()) return;
  if (!current) {
    *cursor = FirstLight();
    return;
  }
  const GroupRec* group = shaderHost.sample->group;
  const bool isExcluded = group && ShdwLightExcludedFromGroup(*group, *current);
  *light = isExcluded ? &shaderHost.noLight : current;
  *cursor = LightAfter(*current);
}

void SetShaderCallbacks(ShaderCallRecord& call) {
  call.illuminate = Illuminate;
  call.trace = Trace;
  call.queryLayers = LayrShaderQuery;
  call.queryGeometry = PluginGeometryQuery;
}

}  // namespace engine
