#include "plugins/edgrel/bevel.h"

#include <algorithm>
#include <cmath>

namespace plugins {

// Spares most points the root. What rounding might decide is not far.
static bool IsFar(float squaredDistance, float reach) { return squaredDistance > reach * reach * 1.0001f; }

// From the nearest place on the edge. `along` tells how far from its start that lies.
static Vector3 WayFromEdge(const BevelledFacet::Edge& edge, const Vector3& point, float& along) {
  const Vector3 fromStart = point - edge.start;
  along = Dot(fromStart, edge.direction);
  if (along >= 0 && along <= edge.length) return fromStart - edge.direction * along;
  const bool isBefore = along < 0;
  along = isBefore ? 0 : edge.length;
  return isBefore ? fromStart : point - edge.end;
}

static Vector3 NormalOnEdge(const BevelledFacet::Edge& edge, float along) {
  const float share = edge.length > 0 ? along / edge.length : 0.5f;
  return Normalize(edge.startNormal * (1 - share) + edge.endNormal * share);
}

static Bevel NearEdges(const BevelledFacet& facet, const Vector3& point, float width, bool wantsDirection) {
  Bevel bevel;
  if (width == 0) return bevel;
  for (int i = 0; i < facet.edgeCount; ++i) {
    const BevelledFacet::Edge& edge = facet.edges[i];
    float along;
    const Vector3 way = WayFromEdge(edge, point, along);
    const float square = Dot(way, way);
    if (IsFar(square, width)) continue;
    const float distance = std::sqrt(square);
    if (!(distance <= width)) continue;
    const float closeness = 1 - distance / width;
    bevel.closeness = std::max(bevel.closeness, closeness);
    if (wantsDirection) bevel.direction = bevel.direction + NormalOnEdge(edge, along) * closeness;
  }
  if (bevel.closeness > 0 && wantsDirection) bevel.direction = Normalize(bevel.direction);
  return bevel;
}

// Also finds how wide the bevels of the edges are here.
static Bevel NearCorners(const BevelledFacet& facet, const Vector3& point, const EdgrelParameters& parameters,
                         float& edgeWidth) {
  const float radius = parameters.cornerRadius, blendRadius = parameters.cornerBlendRadius;
  Bevel bevel;
  if (!(radius > 0 || blendRadius > 0)) return bevel;
  float blend = 0;
  for (int i = 0; i < facet.cornerCount; ++i) {
    const float distance = Length(point - facet.corners[i].position);
    if (distance < radius) {
      const float closeness = 1 - distance / radius;
      bevel.closeness = std::max(bevel.closeness, closeness);
      bevel.direction = bevel.direction + facet.corners[i].direction * closeness;
    }
    if (distance < blendRadius) blend = std::max(blend, 1 - distance / blendRadius);
  }
  if (blend > 0) {
    const float share = (3 - 2 * blend) * blend * blend;
    edgeWidth = (1 - share) * parameters.edgeWidth + share * parameters.cornerWidth;
  }
  if (bevel.closeness > 0) bevel.direction = Normalize(bevel.direction);
  return bevel;
}

// Near a corner its direction holds, further away those of the edges.
static Vector3 BlendDirections(const Bevel& edges, const Bevel& corners) {
  constexpr float kEdgesOnly = 0.25f, kCornerOnly = 0.75f;
  if (corners.closeness > kCornerOnly) return corners.direction;
  const float share = corners.closeness < kEdgesOnly ? 1 : 1 - 2 * (corners.closeness - kEdgesOnly);
  return Normalize(edges.direction * (share * edges.closeness) + corners.direction * corners.closeness);
}

bool EdgrelQueryBevel(const BevelledFacet& facet, const plugin_protocol::Double3& point,
                      const EdgrelParameters& parameters, Bevel& out) {
  const Vector3 place{float(point.x), float(point.y), float(point.z)};
  float width = parameters.edgeWidth;
  const Bevel corners = NearCorners(facet, place, parameters, width);
  const Bevel edges = NearEdges(facet, place, width, parameters.bendsNormals);
  const bool isNearCorner = corners.closeness > 0, isNearEdge = edges.closeness > 0;
  if (!isNearCorner && !isNearEdge) return false;
  out.closeness = std::max(corners.closeness, edges.closeness);
  if (!parameters.bendsNormals) return true;
  if (isNearCorner && isNearEdge) {
    out.direction = BlendDirections(edges, corners);
  } else if (isNearCorner) {
    out.direction = corners.direction;
  } else {
    out.direction = edges.direction;
  }
  return true;
}

}  // namespace plugins
