#include "engine/shading/sample_maps.h"

#include "engine/maps/layer_evaluation.h"
#include "engine/maps/map_projection.h"
#include "engine/maps/reflection_maps.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/surfaces/projection.h"

namespace engine {

void SampleLightMaps(BandRec& band, InterpolantReader& values, const SurfacePosition& at,
                     SampleNeighbors& neighbors) {
  ShadingSampleRec& sample = band.sample;
  for (LightRec* light = lights.firstMap; light && !errors.AbortFlag; light = light->nextMap) {
    MapLayerRec& layer = *light->map;
    if (!(layer.flags & kLayerEnabled)) {
      sample.lightSlots[light->mapSlot] = {};  // beside the map it is dark
      continue;
    }
    const bool usesNeighbors = layer.flags & kLayerNeighbors;
    if (usesNeighbors) {
      layer.neighbor1 = neighbors.Take(neighbors.left, values);
      layer.neighbor2 = neighbors.Take(neighbors.up, values);
    }
    layer.point = values.NextVector(at);
    ProjectMapLayer(layer, !neighbors.left.cell, !neighbors.up.cell);
    SampleLightMap(sample, *light);
    if (usesNeighbors) neighbors.Keep(layer.point);
  }
}

// ---- The group's maps ----

// The neighbours' normals go through the same bumps, since reflections want to know how fast normals turn.
static void BendNeighborNormals(ShadingSampleRec& sample, MapLayerRec& layer,
                                const SampleNeighbors& neighbors) {
  const auto bend = [&](const SampleNeighbors::Neighbor& neighbor, Vec3 point, Vec3& normal) {
    if (!neighbor.normalIsNew) return;
    // Layers that find their footprint from the neighbours have projected them.
    constexpr uint32_t kKnown = kLayerNeighbors | kLayerProjected;
    if (!neighbor.cell && !(layer.flags & kKnown)) TrtnProjectPoint(layer, layer.faceProjection, point);
    layer.point = point;
    SampleBumpMap(sample, normal);
  };
  const Vec3 left = layer.neighbor1, up = layer.neighbor2;
  bend(neighbors.left, left, sample.leftNormal);
  bend(neighbors.up, up, sample.upNormal);
}

static void ShadeTextureLayer(BandRec& band, MapLayerRec& layer, InterpolantReader& values,
                              const SurfacePosition& at, SampleNeighbors& neighbors) {
  const bool bumps = layer.flags & kLayerBumps;
  const bool bendsNeighbors = bumps && band.switches.neighborNormals;
  const bool usesNeighbors = layer.flags & kLayerNeighbors || bendsNeighbors;
  if (usesNeighbors) {
    layer.neighbor1 = neighbors.Take(neighbors.left, values);
    layer.neighbor2 = neighbors.Take(neighbors.up, values);
  }
  layer.point = values.NextVector(at);

  Matrix3f frame;
  const bool projectsTangents = bumps && !(layer.flags & kLayerProjected);
  if (projectsTangents) {
    for (int row = 0; row < 3; ++row) {
      const Vec3 axis = values.NextVector(at);
      frame[row][0] = axis.x, frame[row][1] = axis.y, frame[row][2] = axis.z;
    }
  } else if (bumps) {
    layer.tangent = values.NextVector(at);
    layer.bitangent = values.NextVector(at);
  }
  SampleTextureMap(band.sample, !neighbors.left.cell, !neighbors.up.cell,
                   projectsTangents ? &frame : nullptr);
  if (usesNeighbors) neighbors.Keep(layer.point);
  if (bendsNeighbors) BendNeighborNormals(band.sample, layer, neighbors);
}

static void ShadeReflectionLayer(BandRec& band, MapLayerRec& layer, SampleNeighbors& neighbors) {
  ShadingSampleRec& sample = band.sample;
  const bool usesNeighbors = layer.flags & kLayerNeighbors;
  const auto take = [&](const SampleNeighbors::Neighbor& neighbor, const Point& point) {
    Vec3 vector;
    return neighbor.normalIsNew ? Vec3FromPoint(vector, point) : neighbor.cell->Vectors()[neighbors.slot];
  };
  if (usesNeighbors) {
    layer.neighbor1 = take(neighbors.left, sample.bumpLeftPoint);
    layer.neighbor2 = take(neighbors.up, sample.bumpUpPoint);
  }
  Vec3FromPoint(layer.point, sample.surfacePoint);
  SampleReflectionMap(sample, usesNeighbors && neighbors.left.normalIsNew,
                      usesNeighbors && neighbors.up.normalIsNew);
  if (usesNeighbors) neighbors.Keep(layer.point);
}

void SampleGroupMaps(BandRec& band, InterpolantReader& values, const SurfacePosition& at,
                     SampleNeighbors& neighbors) {
  for (MapListEntry* entry = band.group->maps; entry && !errors.AbortFlag; entry = entry->next) {
    auto& layer = static_cast<MapLayerRec&>(*entry);
    if (!(layer.flags & kLayerEnabled)) continue;
    band.sample.currentLayer = &layer;
    if (entry->kind == MapListEntry::kTextureMap) {
      ShadeTextureLayer(band, layer, values, at, neighbors);
    } else if (band.switches.lit && !frame.indirectLightPass) {
      ShadeReflectionLayer(band, layer, neighbors);
    }
  }
}

// ---- Pictures of depths ----

static uint32_t InterpolantCount(const MapLayerRec& layer) {
  if (layer.kind != MapListEntry::kTextureMap) return 0;
  if (!(layer.flags & kLayerBumps)) return 3;
  return 3 + (layer.flags & kLayerProjected ? 6 : 9);
}

static bool LayerKeepsSample(MapLayerRec& layer, InterpolantReader& values, const SurfacePosition& at) {
  if (!(layer.flags & kLayerEnabled)) return true;
  const Vec3 point = values.Peek(at);
  values.Skip(InterpolantCount(layer));
  if (!(layer.channels & kChannelOpacity)) return true;
  layer.point = point;
  return MapClipTest(layer);
}

bool MapsKeepSample(BandRec& band, int32_t column, int32_t row) {
  if (!band.switches.lightMaps && !band.switches.groupMaps) return true;
  const SurfacePosition at =
      SurfacePositionOf(band.facetSample, ClcsProjectOnFacetPlane(*band.facet, column, row));
  InterpolantReader values(band);
  values.Skip(band.firstMapInterpolant);
  for (LightRec* light = band.switches.lightMaps ? lights.firstMap : nullptr; light; light = light->nextMap) {
    if (!LayerKeepsSample(*light->map, values, at)) return false;
  }
  for (MapListEntry* entry = band.group->maps; entry; entry = entry->next) {
    if (!LayerKeepsSample(static_cast<MapLayerRec&>(*entry), values, at)) return false;
  }
  return true;
}

}  // namespace engine
