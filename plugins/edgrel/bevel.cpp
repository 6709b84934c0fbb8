#include "plugins/edgrel/bevel.h"

#include <algorithm>

namespace plugins {

// From the point, to the nearest place on the edge.
struct EdgeDistance {
  float distance;
  float share;  // of the edge that lies before that place
};

static EdgeDistance DistanceToEdge(const BevelledFacet::Edge& edge, const Vector3& point) {
  const Vector3 way = edge.end - edge.start;
  const float length = Length(way);
  if (length < 0.00001f) return {Length(point - (edge.start + edge.end) * 0.5f), 0.5f};
  const Vector3 direction = way * (1 / length), fromStart = point - edge.start;
  const float along = Dot(fromStart, direction);
  if (along < 0) return {Length(fromStart), 0};
  if (along > length) return {Length(point - edge.end), 1};
  return {Length(fromStart - direction * along), along / length};
}

static Bevel NearEdges(const BevelledFacet& facet, const Vector3& point, float width, bool wantsDirection) {
  Bevel bevel;
  if (width == 0) return bevel;
  for (int i = 0; i < facet.edgeCount; ++i) {
    const BevelledFacet::Edge& edge = facet.edges[i];
    const auto [distance, share] = DistanceToEdge(edge, point);
    if (!(distance <= width)) continue;
    const float closeness = 1 - distance / width;
    bevel.closeness = std::max(bevel.closeness, closeness);
    if (!wantsDirection) continue;
    const Vector3 normal = Normalize(edge.startNormal * (1 - share) + edge.endNormal * share);
    bevel.direction = bevel.direction + normal * closeness;
  }
  if (bevel.closeness > 0 && wantsDirection) bevel.direction = Normalize(bevel.direction);
  return bevel;
}

// Also finds how wide the bevels of the edges are here.
static Bevel NearCorners(const BevelledFacet& facet, const Vector3& point, const EdgrelParameters& parameters,
                         float& edgeWidth) {
  const float radius = parameters.cornerRadius, blendRadius = parameters.cornerBlendRadius;
  Bevel bevel;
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
  if (isNearCorner && isNearEdge) {
    out.closeness = std::max(corners.closeness, edges.closeness);
    if (parameters.bendsNormals) out.direction = BlendDirections(edges, corners);
  } else {
    out = isNearCorner ? corners : edges;
  }
  return isNearCorner || isNearEdge;
}

}  // namespace plugins
