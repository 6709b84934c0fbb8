#include "plugins/edgrel/shading.h"

#include <cmath>

#include "plugins/edgrel/bevel.h"
#include "plugins/sdk/color_weight.h"

namespace plugins {

using namespace plugin_protocol;

static Vector3 FromHost(const Float3& vector) { return {vector.x, vector.y, vector.z}; }

static Float3 ToColor(const uint8_t (&color)[4]) {
  constexpr float kShare = 1 / 255.0f;
  return {float(color[1]) * kShare, float(color[2]) * kShare, float(color[3]) * kShare};
}

// Whether the point gets a bevel.
static bool EdgrelPrepare(EdgrelInstance& instance, ShaderCallRecord& call, const ShaderHostRecord& host) {
  const EdgrelParameters& parameters = instance.parameters;
  if (host.creator != kEngineCreator || !call.group || call.facet == 0) return false;
  if (!parameters.isColored && !parameters.bendsNormals) return false;
  constexpr uint32_t kFirstWithBevels = 3;
  if (instance.state == EdgrelInstance::kNew) {
    instance.state =
        host.version < kFirstWithBevels ? EdgrelInstance::kShowsOlderColor : EdgrelInstance::kShades;
  }
  if (instance.state == EdgrelInstance::kShowsOlderColor) {
    call.surface->addedColor = ToColor(parameters.olderColor);
  }
  return instance.state == EdgrelInstance::kShades;
}

static float EdgrelWeightSource(int32_t source, const Vector3& color) {
  return ColorWeight(source, color, 0.3f * color.x + 0.59f * color.y + 0.11f * color.z);
}

// Neighbouring points mostly lie on one facet.
static struct LastFacet {
  void* group = nullptr;
  uint32_t reference = 0;
  bool hasBevels = false;
  BevelledFacet facet;
} last;

void EdgrelForgetEdges() {
  last = {};
  EdgrelClearEdgeCache();
}

// Null for facets without hard edges.
static const BevelledFacet* FindFacet(EdgrelInstance& instance, const ShaderCallRecord& call) {
  if (call.group != last.group || call.facet != last.reference) {
    const EdgeCacheNode* const edges = GetEdges(call.group, call.queryGeometry);
    if (!edges) {
      instance.state = EdgrelInstance::kIsOff;
      return nullptr;
    }
    last.group = call.group;
    last.reference = call.facet;
    last.hasBevels = edges->Find(call.facet, last.facet);
  }
  return last.hasBevels ? &last.facet : nullptr;
}

// ---- Bent normals ----

// The surface must not seem to turn away from the eye, or towards it, by more than the limit. What goes
// further is led back to the limit, in halves of the way.
static Vector3 LimitBend(const Vector3& normal, const Vector3& bent, const Vector3& eye, float normalLimit) {
  const float factor = 1.5f + normalLimit, before = Dot(eye, normal), after = Dot(eye, bent);
  const bool grows = before < after;
  const float limit = grows ? before * factor : before / factor;
  if (grows ? after < limit : after > limit) return bent;
  Vector3 ends[] = {normal, bent}, middle;
  for (int i = 0; i < 10; ++i) {
    middle = Normalize(ends[0] + ends[1]);
    const float reached = Dot(eye, middle);
    ends[grows ? reached > limit : reached <= limit] = middle;
  }
  return middle;
}

static Float3 BendNormal(const EdgrelParameters& parameters, const ShaderCallRecord& call, Vector3 direction,
                         float amount) {
  const Vector3 normal = FromHost(call.point->baseNormal);
  const float strength = amount * parameters.normalStrength;
  if (strength < 1) direction = Normalize(direction * strength + normal * (1 - strength));
  const Vector3 change =
      LimitBend(normal, direction, FromHost(call.point->eye), parameters.normalLimit) - normal;
  const float(&rows)[9] = call.transformBlock->frame;
  const auto along = [&](int row) { return -Dot({rows[row], rows[row + 1], rows[row + 2]}, change); };
  return {along(0), along(3), along(6)};
}

void EdgrelShade(EdgrelInstance& instance, ShaderCallRecord& call, const ShaderHostRecord& host) {
  call.channelAmount = 0;
  call.channelColor = call.bump = {};
  if (!EdgrelPrepare(instance, call, host)) return;
  const BevelledFacet* const facet = FindFacet(instance, call);
  if (!facet) return;
  const EdgrelParameters& parameters = instance.parameters;
  const float weight = EdgrelWeightSource(parameters.weightSource, FromHost(call.surface->color));
  Bevel bevel;
  if (!(weight > 0) || !EdgrelQueryBevel(*facet, call.point->point, parameters, bevel)) return;

  float closeness = std::min(bevel.closeness, 1.0f);
  if (closeness != 1 && parameters.exponent != 1) closeness = std::pow(closeness, parameters.exponent);
  const float amount = closeness * weight;
  if (parameters.isColored) {
    call.channelAmount = amount;
    call.channelColor = ToColor(parameters.color);
  }
  if (parameters.bendsNormals) {
    const bool isSeenFromBehind = Dot(facet->normal, FromHost(call.point->facetNormal)) < 0;
    call.bump = BendNormal(parameters, call, isSeenFromBehind ? -bevel.direction : bevel.direction, amount);
  }
}

}  // namespace plugins
