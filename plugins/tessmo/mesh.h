#pragma once

#include <cstdint>
#include <span>

#include "plugins/sdk/matrices.h"
#include "plugins/sdk/plugin_array.h"
#include "plugins/sdk/welder.h"

namespace plugins {

// What vertices have beside their places, in the order in which facets are told apart by it.
enum VertexValue { kNormal, kTexture, kColor, kMotion, kVertexValues };

struct TessmoFacet {
  uint32_t corners[4] = {};
  uint32_t color = 0;  // as the host gave it
  int16_t count = 0;   // of the corners: 3 or 4
  bool isFinal = false;
  uint8_t longEdges = 0;  // which the current pass halves, as bits from the first one on
};

// Four corners in one place. They say how the group's texture lies, and are passed on as they are.
struct MarkerQuad {
  struct Corner {
    Vector3 position, normal, texture;
  } corners[4];
  bool isThere = false;
};

// A group while Tessmo works on it, in the space of the plug-in's own group.
struct TessmoMesh {
  bool Has(VertexValue value) const { return !values[value].empty(); }

  PluginArray<Vector3> points;
  PluginArray<Vector3> values[kVertexValues];  // as many as points, or none
  PluginArray<float> weights;                  // the same
  PluginArray<TessmoFacet> facets;
  MarkerQuad marker;
};

// Both answer how many facets they removed.
uint32_t TessmoRemoveDegenerateFacets(TessmoMesh& mesh);  // those left with fewer than three places
uint32_t TessmoRemoveDuplicateFacets(TessmoMesh& mesh);   // all but the first on the same vertices

// The vertices as the host gets them: facets share one where it is the same in every way.
struct LinkedVertices {
  struct Vertex {
    uint32_t place, values;  // the points that it has them from
  };
  PluginArray<Vertex> vertices;
  PluginArray<uint32_t> numberOf;  // each point's, from 0
};
bool TessmoLinkVertices(const TessmoMesh& mesh, LinkedVertices& linked);  // false when the person cancels

}  // namespace plugins
