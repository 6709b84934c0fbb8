#include "engine/shading/sample_maps.h"

#include <bit>

#include "engine/lighting/indirect_light/gi_buffer.h"
#include "engine/maps/bumps/bump_layers.h"
#include "engine/maps/clip_test.h"
#include "engine/maps/layer_evaluation.h"
#include "engine/maps/light_maps.h"
#include "engine/maps/projections/map_projection.h"
#include "engine/maps/reflection_maps.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/shading/map_corners.h"
#include "engine/shading/map_vectors.h"
#include "engine/shading/map_walk.h"
#include "engine/shading/sample_shading.h"
#include "engine/surfaces/projection.h"

namespace engine {

static void TakePlace(MapLayerRec& layer, bool keepsPlace, InterpolantReader& values,
                      const SurfacePosition& at, const SampleNeighbors& neighbors) {
  if (keepsPlace) {
    layer.neighbor1 = neighbors.Take(neighbors.left, values);
    layer.neighbor2 = neighbors.Take(neighbors.up, values);
  }
  layer.point = values.NextVector(at);
}

void SampleLightMaps(BandRec& band, InterpolantReader& values, const SurfacePosition& at,
                     SampleNeighbors& neighbors) {
  ShadingSampleRec& sample = band.sample;
  for (LightRec* light = lights.firstMap; light && !errors.AbortFlag; light = light->nextMap) {
    MapLayerRec& layer = *light->map;
    if (VectorsOf(layer) == kNoVectors) {
      sample.lightSlots[light->mapSlot] = {};  // beside the map it is dark
      continue;
    }
    const bool keepsPlace = KeepsPlace(layer, band.switches.neighborNormals);
    TakePlace(layer, keepsPlace, values, at, neighbors);
    ProjectMapLayer(layer, !neighbors.left.cell, !neighbors.up.cell);
    SampleLightMap(sample, *light);
    if (keepsPlace) neighbors.Keep(layer.point);
  }
}

// ---- The group's maps ----

// What varies evenly over the facet is the place in the shader's space, or the one before a projection.
static plugin_protocol::Float3 CoordinatesAt(const ShaderRec& shader, const Vec3& value) {
  return std::bit_cast<plugin_protocol::Float3>(shader.call.projects ? ShaderCoordinates(shader, value)
                                                                     : value);
}

// Returns what neighbouring samples need to know.
static Vec3 PlaceShader(ShaderRec& shader, const GroupRec& group, InterpolantReader& values,
                        const SurfacePosition& at) {
  const Vec3 here = values.NextVector(at);
  shader.call.coordinates = CoordinatesAt(shader, here);
  if (VectorsOf(group, shader) == kPlaceAndAxes) TurnShader(shader, values.NextMatrix(at));
  return here;
}

namespace {

class SampleWalk {
 public:
  SampleWalk(BandRec& band, InterpolantReader& values, const SurfacePosition& at, SampleNeighbors& neighbors)
      : needsLight(band.switches.lit), band(band), values(values), at(at), neighbors(neighbors) {}

  void Texture(MapLayerRec& layer) {
    const MapVectors vectors = VectorsOf(layer);
    if (vectors == kNoVectors) return;
    sample.currentLayer = &layer;
    const bool keepsPlace = KeepsPlace(layer, band.switches.neighborNormals);
    TakePlace(layer, keepsPlace, values, at, neighbors);
    Matrix3f axes;
    if (vectors == kPlaceAndAxes) {
      axes = values.NextMatrix(at);
    } else if (vectors == kPlaceAndTangents) {
      layer.tangent = values.NextVector(at);
      layer.bitangent = values.NextVector(at);
    }
    SampleTextureMap(sample, !neighbors.left.cell, !neighbors.up.cell,
                     vectors == kPlaceAndAxes ? &axes : nullptr);
    constexpr uint32_t kReshapes = kLayerBumps | kLayerDisplaces;
    if ((layer.flags & kReshapes) == kReshapes) GillSetReferenceSample(sample);
    if (keepsPlace) neighbors.Keep(layer.point);
    if (layer.flags & kLayerBumps && band.switches.neighborNormals) BendNeighborNormals(layer);
  }

  void Reflection(MapLayerRec& layer) {
    if (!(layer.flags & kLayerEnabled) || !band.switches.lit || frame.pass.indirectLight) return;
    sample.currentLayer = &layer;
    const bool keepsPlace = KeepsPlace(layer, band.switches.neighborNormals);
    const auto take = [&](const SampleNeighbors::Neighbor& neighbor, const Point& point) {
      Vec3 vector;
      return neighbor.normalIsNew ? Vec3FromPoint(vector, point) : neighbor.cell->Places()[neighbors.slot];
    };
    if (keepsPlace) {
      layer.neighbor1 = take(neighbors.left, sample.bumpLeftPoint);
      layer.neighbor2 = take(neighbors.up, sample.bumpUpPoint);
    }
    Vec3FromPoint(layer.point, sample.surfacePoint);
    SampleReflectionMap(sample, keepsPlace && neighbors.left.normalIsNew,
                        keepsPlace && neighbors.up.normalIsNew);
    if (keepsPlace) neighbors.Keep(layer.point);
  }

  void Gradients() { ClcsSetupFacetGradients(sample); }
  void Finish() { FinishWithoutLight(sample, needsLight); }

  void Shader(ShaderRec& shader) {
    const uint32_t needs = shader.call.needFlags;
    const bool keepsPlace = KeepsPlace(shader, band.switches.neighborNormals);
    Vec3 left, up;
    if (keepsPlace) {
      left = neighbors.Take(neighbors.left, values);
      up = neighbors.Take(neighbors.up, values);
    }
    const Vec3 here = PlaceShader(shader, *band.group, values, at);
    if (keepsPlace) {
      neighbors.Keep(here);
      shader.call.leftCoordinates = CoordinatesAt(shader, left);
      shader.call.upCoordinates = CoordinatesAt(shader, up);
    }
    if (needs & kShaderGradients) ClcsSetupFacetGradients(sample);
    RunShader(ScalShadeSample, shader, sample, needsLight);
    if (needs & kShaderBumps && needs & kShaderDisplaces) GillSetReferenceSample(sample);
    if (needs & kShaderBumps && band.switches.neighborNormals) BendNeighborNormals(shader, left, up);
  }

  bool needsLight;

 private:
  // The neighbours' normals go through the same bumps, since reflections want to know how fast normals turn.
  void BendNeighborNormals(MapLayerRec& layer) {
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

  void BendNeighborNormals(ShaderRec& shader, const Vec3& left, const Vec3& up) {
    const auto bend = [&](const SampleNeighbors::Neighbor& neighbor, const Vec3& point, Vec3& normal) {
      if (!neighbor.normalIsNew) return;
      shader.call.coordinates = CoordinatesAt(shader, point);
      ScalShadeNeighbour(shader, sample, normal);
    };
    bend(neighbors.left, left, sample.leftNormal);
    bend(neighbors.up, up, sample.upNormal);
  }

  BandRec& band;
  ShadingSampleRec& sample = band.sample;
  InterpolantReader& values;
  const SurfacePosition& at;
  SampleNeighbors& neighbors;
};

}  // namespace

bool SampleGroupMaps(BandRec& band, InterpolantReader& values, const SurfacePosition& at,
                     SampleNeighbors& neighbors) {
  SampleWalk walk(band, values, at, neighbors);
  WalkMaps(*band.group, walk);
  return walk.needsLight;
}

// ---- Pictures of depths ----

namespace {

class ClipWalk {
 public:
  ClipWalk(BandRec& band, int32_t column, int32_t row) : band(band), column(column), row(row) {
    values.Skip(band.firstMapInterpolant);
  }

  void Texture(MapLayerRec& layer) {
    const MapVectors vectors = VectorsOf(layer);
    if (!keepsSample || vectors == kNoVectors) return;
    const Vec3 point = values.Peek(at);
    values.SkipVectors(vectors);
    if (!(layer.channels & kChannelOpacity)) return;
    layer.point = point;
    keepsSample = MapClipTest(layer);
  }
  void Shader(ShaderRec& shader) {
    if (!keepsSample) return;
    SetUpSampleToClip(band, column, row, at);
    PlaceShader(shader, *band.group, values, at);
    if (shader.call.needFlags & kShaderGradients) ClcsSetupFacetGradients(band.sample);
    keepsSample = ShaderKeepsSample(shader, band.sample);
  }
  void Reflection(const MapLayerRec&) {}
  void Gradients() {}
  void Finish() {}

  bool keepsSample = true;

 private:
  BandRec& band;
  const int32_t column, row;
  const SurfacePosition at =
      SurfacePositionOf(band.facetSample, ClcsProjectOnFacetPlane(*band.facet, column, row));
  InterpolantReader values{band};
};

}  // namespace

bool MapsKeepSample(BandRec& band, int32_t column, int32_t row) {
  if (!band.switches.lightMaps && !band.switches.groupMaps) return true;
  ClipWalk walk(band, column, row);
  for (LightRec* light = band.switches.lightMaps ? lights.firstMap : nullptr; light; light = light->nextMap) {
    walk.Texture(*light->map);
  }
  WalkMaps(*band.group, walk);
  return walk.keepsSample;
}

}  // namespace engine
