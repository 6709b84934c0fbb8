#include "engine/raytracing/hit_maps.h"

#include "engine/maps/layer_evaluation.h"
#include "engine/maps/map_projection.h"
#include "engine/maps/reflection_maps.h"
#include "engine/raytracing/hit_setup.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/map_corners.h"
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

// ---- Textures ----

namespace {

class TexturedHit {
 public:
  explicit TexturedHit(RayContextRec& ray) : ray(ray) {
    if (group.mapFlags & kMapsObjectSpace) inObject = PointInObject(group, ray.hit.point);
    if (!(group.flags & kGroupHasTextures && group.mapFlags & kMapsTextureSpace)) return;
    texture = TextureCorners(facet);
    onTexture = BlendAtHit(ray.hit, [&](uint32_t corner) { return texture.at[corner]; });
  }

  void Sample(MapLayerRec& layer) {
    int32_t projection = layer.projection;
    if (layer.target & kTargetFacing || layer.flags & kLayerCubeFaces) {
      const Corners corners = FollowsTexture(group, layer) ? texture : ObjectCorners();
      const bool flipped = IsFlipped();
      if (!FacesMap(layer, corners, flipped)) return;
      projection = ProjectionOnFacet(layer, corners, flipped);
    }
    ray.sample.currentLayer = &layer;
    layer.point = FollowsTexture(group, layer) ? onTexture : inObject;
    if (!(layer.flags & kLayerBumps)) return SampleTextureMapAtHit(ray.sample, projection, nullptr);
    const Matrix3f axes = AxesOf(layer);
    SampleTextureMapAtHit(ray.sample, projection, &axes);
  }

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

  Matrix3f AxesOf(const MapLayerRec& layer) const {
    if (!FollowsTexture(group, layer)) return layer.objectFrame;
    return AxesOnTexture(layer, BlendAtHit(ray.hit, [&](uint32_t corner) {
                           return facet.vertex[corner]->At<Matrix3f>(group.bumpPlace);
                         }));
  }

  RayContextRec& ray;
  const FacetRec& facet = *ray.hit.facet;
  GroupRec& group = *facet.group;
  Vec3 inObject, onTexture;
  Corners texture;
};

// Calls visit(layer) for the maps of a kind that are not switched off.
template <class Visit>
void ForEachMap(const GroupRec& group, MapListEntry::Kind kind, Visit visit) {
  for (MapListEntry* entry = group.maps; entry && !errors.AbortFlag; entry = entry->next) {
    auto& layer = static_cast<MapLayerRec&>(*entry);
    if (entry->kind == kind && !(layer.flags & kLayerDropped)) visit(layer);
  }
}

}  // namespace

void SampleTextureMapsAtHit(RayContextRec& ray) {
  TexturedHit hit(ray);
  ForEachMap(*ray.sample.group, MapListEntry::kTextureMap, [&](MapLayerRec& layer) { hit.Sample(layer); });
}

void SampleReflectionMapsAtHit(RayContextRec& ray) {
  ForEachMap(*ray.sample.group, MapListEntry::kReflectionMap, [&](MapLayerRec& layer) {
    ray.sample.currentLayer = &layer;
    Vec3FromPoint(layer.point, ray.hit.point);
    SampleReflectionMapAtHit(ray.sample);
  });
}

}  // namespace engine
