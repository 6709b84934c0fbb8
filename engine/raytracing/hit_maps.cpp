#include "engine/raytracing/hit_maps.h"

#include <bit>

#include "engine/maps/layer_evaluation.h"
#include "engine/maps/light_maps.h"
#include "engine/maps/projections/map_projection.h"
#include "engine/maps/reflection_maps.h"
#include "engine/raytracing/hit_setup.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/map_corners.h"
#include "engine/shading/map_walk.h"
#include "engine/surfaces/facet_sample.h"

// Rays are traced while the sample that they start from is being shaded. What its facet has set in the
// layers, whether it shows them and on which side of a cube, must stay as it is.
namespace engine {

void SampleLightMapsAtHit(RayContextRec& ray) {
  for (LightRec* light = lights.firstMap; light && !errors.AbortFlag; light = light->nextMap) {
    MapLayerRec& layer = *light->map;
    Vec3FromPoint(layer.point, ray.hit.point);
    layer.point = TransformPoint(layer.point, layer.transform);
    TrtnProjectPoint(layer, layer.projection, layer.point);
    layer.footprint[0] = layer.footprint[1] = layer.filterSize;
    SampleLightMap(ray.sample, *light);
  }
}

// ---- The group's maps ----

namespace {

class HitWalk {
 public:
  explicit HitWalk(RayContextRec& ray) : ray(ray) {
    if (group.mapFlags & kMapsObjectSpace) inObject = PointInObject(group, ray.hit.point);
    if (!(group.flags & kGroupHasTextures && group.mapFlags & kMapsTextureSpace)) return;
    texture = TextureCorners(facet);
    onTexture = BlendAtHit(ray.hit, [&](uint32_t corner) { return texture.at[corner]; });
  }

  void Texture(MapLayerRec& layer) {
    if (layer.flags & kLayerDropped) return;
    const bool followsTexture = FollowsTexture(group, layer.target);
    int32_t projection = layer.projection;
    if (layer.target & kTargetFacing || layer.flags & kLayerCubeFaces) {
      const Corners corners = followsTexture ? texture : ObjectCorners();
      const bool flipped = IsFlipped();
      if (!FacesMap(layer, corners, flipped)) return;
      projection = ProjectionOnFacet(layer, corners, flipped);
    }
    sample.currentLayer = &layer;
    layer.point = followsTexture ? onTexture : inObject;
    if (!(layer.flags & kLayerBumps)) return SampleTextureMapAtHit(sample, projection, nullptr);
    const Matrix3f axes = followsTexture ? AxesOnTexture(layer, TextureAxes()) : layer.objectFrame;
    SampleTextureMapAtHit(sample, projection, &axes);
  }

  void Reflection(MapLayerRec& layer) {
    if (layer.flags & kLayerDropped || frame.pass.Gathers()) return;
    sample.currentLayer = &layer;
    Vec3FromPoint(layer.point, ray.hit.point);
    SampleReflectionMapAtHit(sample);
  }

  void Gradients() { ClcsSetupFacetGradients(sample); }
  void Finish() { FinishWithoutLight(sample, needsLight); }

  // The same shader may have sent the ray, and waits in the middle of a call.
  void Shader(ShaderRec& shader) {
    if (frame.pass.Gathers() && shader.needs & kShaderTakesLighting) return;
    const Kept waitingCall(shader.call);
    shader.call.needFlags = shader.needs;
    shader.call.outputFlags = shader.outputs;
    const bool followsTexture = FollowsTexture(group, shader.call.target);
    shader.call.coordinates = std::bit_cast<plugin_protocol::Float3>(followsTexture ? onTexture : inObject);
    const bool turns = shader.needs & kShaderBumps && followsTexture;
    if (turns) TurnShader(shader, AxesOnTexture(shader, TextureAxes()));
    RunShader(ScalShadeHit, shader, sample, needsLight);
  }

  bool needsLight = true;

 private:
  Corners ObjectCorners() const {
    Corners corners;
    for (int i = 0; i < facet.VertexCount(); ++i) {
      corners.at[i] = PointInObject(group, facet.vertex[i]->InSpace());
    }
    return corners;
  }

  bool IsFlipped() const {
    const bool planeIsFlipped = facet.flags & kFacetFlipped;
    return (planeIsFlipped != HitsBack(ray)) != !ClcsIsFrontFacing(group);
  }

  Matrix3f TextureAxes() const {
    return BlendAtHit(ray.hit,
                      [&](uint32_t corner) { return facet.vertex[corner]->At<Matrix3f>(group.bumpPlace); });
  }

  RayContextRec& ray;
  ShadingSampleRec& sample = ray.sample;
  const FacetRec& facet = *ray.hit.facet;
  GroupRec& group = *facet.group;
  Vec3 inObject, onTexture;
  Corners texture;
};

// The surface as light passes it.
struct PassingLightWalk : HitWalk {
  using HitWalk::HitWalk;
  void Reflection(const MapLayerRec&) {}
  void Finish() {}
  void Shader(ShaderRec& shader) {
    if (!(shader.needs & kShaderTakesLighting) && !IsMirrored(shader)) HitWalk::Shader(shader);
  }
};

}  // namespace

bool SampleGroupMapsAtHit(RayContextRec& ray) {
  HitWalk walk(ray);
  WalkMaps(*ray.sample.group, walk);
  return walk.needsLight;
}

void SampleMapsForPassingLight(RayContextRec& ray) { WalkMaps(*ray.sample.group, PassingLightWalk(ray)); }

}  // namespace engine
