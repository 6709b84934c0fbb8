#include "engine/shading/facet_maps.h"

#include "engine/maps/projections/facet_map_projection.h"
#include "engine/maps/projections/map_projection.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"
#include "engine/shading/map_corners.h"
#include "engine/shading/map_vectors.h"
#include "engine/shading/map_walk.h"

namespace engine {
namespace {

// ---- Lights ----

void PrepareLightMaps(BandRec& band) {
  const int count = CornerCount(*band.facet);
  for (LightRec* light = lights.firstMap; light; light = light->nextMap) {
    MapLayerRec& layer = *light->map;
    if (ShdwLightExcludedFromGroup(*band.group, *light)) {
      layer.flags &= ~kLayerEnabled;
      continue;
    }
    band.switches.lightMaps = true;
    Corners corners;
    for (int i = 0; i < count; ++i) Vec3FromPoint(corners.at[i], band.facetSample.vertex[i]);
    TrtnProjectFacetVertices(layer, layer.projection, count, corners.at);
    if (layer.flags & kLayerEnabled) AppendVectors(band, count, corners.at);
  }
}

// ---- The group's maps ----

class FacetWalk {
 public:
  explicit FacetWalk(BandRec& band) : band(band) {}

  void Texture(MapLayerRec& layer) {
    if (layer.flags & kLayerDropped) return;
    Corners corners = FollowsTexture(group, layer.target) ? texture : object;
    const bool hasSides = count > 2;
    if (hasSides && !FacesMap(layer, corners, flipped)) {
      layer.flags &= ~kLayerEnabled;
      return;
    }
    layer.faceProjection = hasSides ? ProjectionOnFacet(layer, corners, flipped) : layer.projection;
    if (layer.flags & kLayerBumps) {
      ProjectBumps(layer, corners);
    } else {
      TrtnProjectFacetVertices(layer, layer.faceProjection, count, corners.at);
      if (layer.flags & kLayerEnabled) AppendVectors(band, count, corners.at);
    }
    if (layer.flags & kLayerEnabled) band.switches.groupMaps = true;
  }

  void Reflection(const MapLayerRec& layer) {
    if (layer.flags & kLayerDropped) return;
    if (layer.flags & kLayerNeighbors) band.switches.neighborNormals = band.switches.lit;
    if (layer.flags & kLayerEnabled) band.switches.groupMaps = true;
  }

  void Gradients() { band.switches.groupMaps = true; }
  void Finish() { band.switches.groupMaps = true; }

  void Shader(const ShaderRec& shader) {
    const uint32_t needs = shader.call.needFlags;
    const bool followsTexture = FollowsTexture(group, shader.call.target);
    Corners corners = followsTexture ? texture : object;
    if (!shader.call.projects) {  // a projection divides lines unevenly, and samples go through it themselves
      for (int i = 0; i < count; ++i) corners.at[i] = ShaderCoordinates(shader, corners.at[i]);
    }
    AppendVectors(band, count, corners.at);
    if (VectorsOf(group, shader) == kPlaceAndAxes) {
      AppendAxes([&](int corner) { return AxesOnTexture(shader, TextureAxesAt(corner)); });
    }
    band.switches.groupMaps = true;
    if (needs & (kShaderNeighborPoints | kShaderReflectedNeighbors)) band.switches.neighborPoints = true;
    if (needs & kShaderReflectedNeighbors) band.switches.neighborNormals = band.switches.lit;
  }

 private:
  Corners ObjectCorners() const {
    Corners corners;
    for (int i = 0; i < count; ++i) corners.at[i] = PointInObject(group, band.facetSample.vertex[i]);
    return corners;
  }

  const Matrix3f& TextureAxesAt(int corner) const {
    return band.facet->vertex[corner]->At<Matrix3f>(group.bumpPlace);
  }

  template <class VectorAt>
  void Append(VectorAt vectorAt) {
    Corners vectors;
    for (int i = 0; i < count; ++i) vectors.at[i] = vectorAt(i);
    AppendVectors(band, count, vectors.at);
  }

  template <class AxesAt>
  void AppendAxes(AxesAt axesAt) {
    Matrix3f axes[4];
    for (int i = 0; i < count; ++i) axes[i] = axesAt(i);
    for (int row = 0; row < 3; ++row) {
      Append([&](int i) { return Vec3{axes[i][row][0], axes[i][row][1], axes[i][row][2]}; });
    }
  }

  void ProjectBumps(MapLayerRec& layer, Corners& corners) {
    const bool followsTexture = FollowsTexture(group, layer.target);
    Matrix3f axes[4];
    TangentFrame tangents[4];
    for (int i = 0; i < count; ++i) {
      axes[i] = followsTexture ? AxesOnTexture(layer, TextureAxesAt(i)) : layer.objectFrame;
    }
    TrtnProjectFacetFootprints(layer, layer.faceProjection, count, axes, corners.at, tangents);
    if (!(layer.flags & kLayerEnabled)) return;

    AppendVectors(band, count, corners.at);
    if (VectorsOf(layer) == kPlaceAndTangents) {
      Append([&](int i) { return tangents[i].tangent; });
      Append([&](int i) { return tangents[i].bitangent; });
    } else {
      AppendAxes([&](int i) { return axes[i]; });
    }
  }

  BandRec& band;
  const GroupRec& group = *band.group;
  const int count = CornerCount(*band.facet);
  const Corners object = group.mapFlags & kMapsObjectSpace ? ObjectCorners() : Corners();
  const bool hasTexture = group.flags & kGroupHasTextures && group.mapFlags & kMapsTextureSpace;
  const Corners texture = hasTexture ? TextureCorners(*band.facet) : Corners();
  // The corners run the other way round when seen from behind, or in a mirror.
  const bool flipped =
      ((band.facetSample.flags & FacetSampleRec::kFlipped) != 0) != !ClcsIsFrontFacing(*band.group);
};

}  // namespace

void PrepareFacetMaps(BandRec& band) {
  if (lights.firstMap) PrepareLightMaps(band);
  if (band.group->maps) WalkMaps(*band.group, FacetWalk(band));
}

}  // namespace engine
