#include "engine/shading/facet_maps.h"

#include <cmath>

#include "engine/maps/map_projection.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"

namespace engine {
namespace {

struct Corners {
  Vec3 at[4];
};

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

// ---- Coordinates of the group's maps ----

Corners ObjectCorners(const BandRec& band, int count) {
  Corners corners;
  for (int i = 0; i < count; ++i) {
    Point point = band.facetSample.vertex[i];
    TransformPoint4d(point.x, point.y, point.z, band.group->inverseTransform);
    Vec3FromPoint(corners.at[i], point);
  }
  return corners;
}

// Coordinates go from 0 to 1 around the object; a facet across the seam goes on beyond 1.
void JoinSeam(Corners& corners, int count, float Vec3::*coordinate) {
  bool crosses = false;
  for (int i = 0; i < count; ++i) {
    float& value = corners.at[i].*coordinate;
    value -= std::floor(value);
    crosses |= i > 0 && std::fabs(value - corners.at[i - 1].*coordinate) > 0.5f;
  }
  for (int i = 0; crosses && i < count; ++i) {
    float& value = corners.at[i].*coordinate;
    if (value < 0.5f) value += 1;
  }
}

Corners TextureCorners(const BandRec& band, int count) {
  const GroupRec& group = *band.group;
  Corners corners;
  for (int i = 0; i < count; ++i) corners.at[i] = band.facet->vertex[i]->At<Vec3>(group.texturePlace);
  if (group.mapFlags & kMapsWrapU) JoinSeam(corners, count, &Vec3::x);
  if (group.mapFlags & kMapsWrapV) JoinSeam(corners, count, &Vec3::y);
  return corners;
}

// ---- Layers ----

// What all maps of the group have in common on one facet.
struct FacetMaps {
  BandRec& band;
  const GroupRec& group = *band.group;
  int count = CornerCount(*band.facet);
  bool hasTexture = group.flags & kGroupHasTextures;
  Corners object = group.mapFlags & kMapsObjectSpace ? ObjectCorners(band, count) : Corners();
  Corners texture =
      hasTexture && group.mapFlags & kMapsTextureSpace ? TextureCorners(band, count) : Corners();
  // The corners run the other way round when seen from behind, or in a mirror.
  bool flipped =
      ((band.facetSample.flags & FacetSampleRec::kFlipped) != 0) != !ClcsIsFrontFacing(*band.group);

  bool UsesTexture(const MapLayerRec& layer) const {
    return hasTexture && !(layer.target & kTargetObjectSpace);
  }
};

// The layer's axes at a corner, in camera space.
Matrix3f AxesAt(const FacetMaps& facet, const MapLayerRec& layer, int corner) {
  if (!facet.UsesTexture(layer)) return layer.objectFrame;
  const auto& textureAxes = facet.band.facet->vertex[corner]->At<Matrix3f>(facet.group.bumpPlace);
  return MatrixProduct(MatrixProduct(layer.inverseFrame, textureAxes), layer.groupRotation);
}

void AppendBumpLayer(const FacetMaps& facet, MapLayerRec& layer, Corners& corners) {
  BandRec& band = facet.band;
  const int count = facet.count;
  Matrix3f axes[4];
  TangentFrame tangents[4];
  for (int i = 0; i < count; ++i) axes[i] = AxesAt(facet, layer, i);
  TrtnProjectFacetFootprints(layer, layer.faceProjection, count, axes, corners.at, tangents);
  if (!(layer.flags & kLayerEnabled)) return;

  AppendVectors(band, count, corners.at);
  const auto append = [&](auto vectorAt) {
    Corners vectors;
    for (int i = 0; i < count; ++i) vectors.at[i] = vectorAt(i);
    AppendVectors(band, count, vectors.at);
  };
  if (layer.flags & kLayerProjected) {
    append([&](int i) { return tangents[i].tangent; });
    append([&](int i) { return tangents[i].bitangent; });
  } else {
    for (int row = 0; row < 3; ++row) {
      append([&](int i) { return Vec3{axes[i][row][0], axes[i][row][1], axes[i][row][2]}; });
    }
  }
}

void PrepareTextureLayer(const FacetMaps& facet, MapLayerRec& layer) {
  Corners corners = facet.UsesTexture(layer) ? facet.texture : facet.object;
  const bool hasSides = facet.count > 2;
  if (layer.target & kTargetFacing && hasSides &&
      !TrtnFacetFacesMap(layer.frameRotation, corners.at, facet.flipped)) {
    layer.flags &= ~kLayerEnabled;
    return;
  }
  layer.faceOwner = facet.band.facet;
  layer.faceProjection = layer.projection;
  if (layer.flags & kLayerCubeFaces && hasSides) {
    layer.faceProjection = TrtnCubeFace(layer, TrtnFacetNormal(corners.at, facet.flipped));
  }
  if (layer.flags & kLayerBumps) return AppendBumpLayer(facet, layer, corners);
  TrtnProjectFacetVertices(layer, layer.faceProjection, facet.count, corners.at);
  if (layer.flags & kLayerEnabled) AppendVectors(facet.band, facet.count, corners.at);
}

void PrepareGroupMaps(BandRec& band) {
  const FacetMaps facet{band};
  for (MapListEntry* entry = band.group->maps; entry && !errors.AbortFlag; entry = entry->next) {
    auto& layer = static_cast<MapLayerRec&>(*entry);
    if (layer.flags & kLayerDropped) continue;
    if (entry->kind == MapListEntry::kTextureMap) {
      PrepareTextureLayer(facet, layer);
    } else if (layer.flags & kLayerNeighbors) {
      band.switches.neighborNormals = band.switches.lit;
    }
    if (layer.flags & kLayerEnabled) band.switches.groupMaps = true;
  }
}

}  // namespace

void PrepareFacetMaps(BandRec& band) {
  if (lights.firstMap) PrepareLightMaps(band);
  if (band.group->maps) PrepareGroupMaps(band);
}

}  // namespace engine
