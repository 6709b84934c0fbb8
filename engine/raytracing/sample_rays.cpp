#include "engine/raytracing/sample_rays.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/indirect_light/gather_ray.h"
#include "engine/raytracing/hit_shading.h"
#include "engine/raytracing/inside_lists.h"
#include "engine/raytracing/ray_tracer.h"
#include "engine/raytracing/sample_cells.h"
#include "engine/raytracing/secondary_rays.h"
#include "engine/raytracing/tree/bsp_tree.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/group_records.h"
#include "engine/shading/illumination.h"
#include "engine/shading/layer_samples.h"
#include "engine/shading/material_falloff.h"

namespace engine {

// ---- A shaded sample ----

static bool IsBlack(const Color3& color) { return color.red + color.green + color.blue <= 0; }

static bool SeesReflections(const ShadingSampleRec& sample) {
  constexpr uint32_t kReflects = kFeatureReflectsRays | kFeatureReflectsRays2;
  return sample.flags & kReflects && !IsBlack(sample.material->reflectivity);
}

// What the camera sees behind a surface is drawn there without rays, unless the surface bends light.
static void RaytTraceSampleSingle(RayContextRec& ray, ShadingSampleRec& sample, bool isClear) {
  if (!IsBlack(sample.transmission)) {
    if (sample.flags & kFeatureRefractsRays) {
      RaytRefract(ray, sample, sample.behind);
    } else if (sample.parent) {
      RaytTransmit(ray, sample, sample.behind);
    }
  }
  if (isClear || !SeesReflections(sample)) return;
  Color3 reflection;
  RaytReflect(ray, sample, reflection);
  sample.reflection = reflection;
}

static void SendRays(RayContextRec& ray, ShadingSampleRec& sample, bool isClear) {
  if (!HasCells(sample)) return RaytTraceSampleSingle(ray, sample, isClear);
  const bool refracts = sample.flags & kFeatureRefractsRays && !IsBlack(sample.transmission);
  const bool reflects = !isClear && SeesReflections(sample);
  if (refracts || reflects) RaytTraceSampleCells(ray, sample, {reflects, refracts});
}

bool RaytTraceSample(ShadingSampleRec& sample) {
  sample.transmissionScale = FresnelWeight(sample);
  KeepForLayers(sample, LayerDesc::kMappedReflection, {1, sample.reflection});
  const bool isClear = !SampleTransparency(sample);
  if (frame.pass.Gathers()) {
    if (!isClear) GillGatherRay(sample);
  } else if (RayContextRec* ray = RaytPushContextClamped()) {
    SendRays(*ray, sample, isClear);
    RaytPopContext();
  }
  return !isClear && sample.group->flags & kGroupInPass;
}

// ---- Fresnel ----

FresnelShares FresnelSharesAt(double before, double behind, double cosine) {
  cosine = std::min(std::fabs(cosine), 1.0);  // bumps may turn the normal away
  const double ratio = before / behind;
  const double square = 1 + ratio * ratio * (cosine * cosine - 1);
  if (square < 0) return {};  // nothing enters, and the refracted ray goes on as a mirrored one
  const double bent = std::sqrt(square);
  const double across = (before * cosine - behind * bent) / (before * cosine + behind * bent);
  const double along = (before * bent - behind * cosine) / (before * bent + behind * cosine);
  const double reflected = (across * across + along * along) / 2;
  return {float(reflected), float(1 - reflected)};
}

FresnelShares RaytFresnel(const ShadingSampleRec& sample) {
  const InsideList& inside = sample.insideList;
  const double before = inside.media[inside.count].refractiveIndex;
  const double behind = sample.group->material.refractionIndex;
  if (before == behind || PlaceInside(inside, sample.group) > 0) return {};
  return FresnelSharesAt(before, behind, Vec3Dot(sample.eye, sample.normal));
}

// ---- A shader ----

void RaytTraceForShader(ShadingSampleRec& sample, const Point& origin, const Point& direction, Color3* color,
                        double* distance) {
  if (color) *color = {};
  if (distance) *distance = 0;
  RayContextRec* const ray = RaytPushContextClamped();
  if (!ray) return;

  BeginRay(*ray, sample, kShaderRay);
  ray->sample.sampleWeight = 0;  // only the shader knows whether the picture shows what it finds
  ray->origin = origin;
  ray->direction = direction;
  ray->sample.rayWeight = sample.rayWeight;
  ray->sample.rayWeightColor = sample.rayWeightColor;
  if (PointDot(PointFromVec3(sample.normal), direction) >= 0) {
    TravelBefore(*ray, sample);
  } else {
    TravelBehind(*ray, sample);
  }

  if (MayTrace() && RaytTraceNearest(*ray)) {
    if (distance) *distance = ray->hit.distance;
    if (color) RaytShadeHit(*ray);
  } else if (color) {
    RaytBackground(*ray);
  }
  if (color) *color = ray->sample.color;
  RaytPopContext();
}

}  // namespace engine
