#pragma once

#include "engine/maps/map_records.h"
#include "engine/shading/shaders/shader_host.h"

// What each map and shader notes down about where it lies. Who counts these notes for a frame, prepares them
// for a facet, and takes or skips them at a sample, must agree on their order and number: all ask here.
namespace engine {

// Vectors that vary over the facet, as interpolants in this order. The value is their number.
enum MapVectors : uint32_t {
  kNoVectors = 0,
  kPlace = 1,
  kPlaceAndTangents = 3,  // tangent and bitangent, of a bump map whose places are projected already
  kPlaceAndAxes = 4,      // the axes along which bumps tilt normals
};

// On any facet.
inline MapVectors MostVectorsOf(const MapLayerRec& layer) {
  return layer.flags & kLayerBumps ? kPlaceAndAxes : kPlace;
}

// On the facet at hand.
inline MapVectors VectorsOf(const MapLayerRec& layer) {
  if (!(layer.flags & kLayerEnabled)) return kNoVectors;
  return layer.flags & kLayerBumps && layer.flags & kLayerProjected ? kPlaceAndTangents
                                                                    : MostVectorsOf(layer);
}

inline MapVectors VectorsOf(const GroupRec& group, const ShaderRec& shader) {
  const bool turns = shader.call.needFlags & kShaderBumps && FollowsTexture(group, shader.call.target);
  return turns ? kPlaceAndAxes : kPlace;
}

// Whether samples keep their place on the map for their neighbours, which want to know how fast it changes.
// Where they want each other's normals, bumps tilt these too.
inline bool KeepsPlace(const MapLayerRec& layer, bool neighborNormals) {
  return layer.flags & kLayerNeighbors || (layer.flags & kLayerBumps && neighborNormals);
}

inline bool KeepsPlace(const ShaderRec& shader, bool neighborNormals) {
  const uint32_t needs = shader.call.needFlags;
  return needs & kShaderNeighbors || (needs & kShaderBumps && neighborNormals);
}

}  // namespace engine
