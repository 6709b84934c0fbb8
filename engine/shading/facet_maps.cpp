#include "engine/shading/facet_maps.h"

#include "engine/maps/map_projection.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_record.h"
#include "engine/shading/map_corners.h"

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

Corners ObjectCorners(const BandRec& band, int count) {
  Corners corners;
  for (int i = 0; i < count; ++i) {
    corners.at[i] = PointInObject(*band.group, band.facetSample.vertex[i]);
  }
  return corners;
}

// What all maps of the group have in common on one facet.
struct FacetMaps {
  BandRec& band;
  const GroupRec& group = *band.group;
  int count = CornerCount(*band.facet);
  Corners object = group.mapFlags & kMapsObjectSpace ? ObjectCorners(band, count) : Corners();
  bool hasTexture = group.flags & kGroupHasTextures && group.mapFlags & kMapsTextureSpace;
  Corners texture = hasTexture ? TextureCorners(*band.facet) : Corners();
  // The corners run the other way round when seen from behind, or in a mirror.
  bool flipped =
      ((band.facetSample.flags & FacetSampleRec::kFlipped) != 0) != !ClcsIsFrontFacing(*band.group);
};

// The layer's axes at a corner, in camera space.
Matrix3f AxesAt(const FacetMaps& facet, const MapLayerRec& layer, int corner) {
  if (!FollowsTexture(facet.group, layer)) return layer.objectFrame;
  return AxesOnTexture(layer, facet.band.facet->vertex[corner]->At<Matrix3f>(facet.group.bumpPlace));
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
  Corners corners = FollowsTexture(facet.group, layer) ? facet.texture : facet.object;
  const bool hasSides = facet.count > 2;
  if (hasSides && !FacesMap(layer, corners, facet.flipped)) {
    layer.flags &= ~kLayerEnabled;
    return;
  }
  layer.faceProjection = hasSides ? ProjectionOnFacet(layer, corners, facet.flipped) : layer.projection;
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
