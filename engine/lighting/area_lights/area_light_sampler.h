#pragma once

#include <array>

#include "engine/lighting/area_lights/mesh_clusters.h"
#include "engine/runtime/growable_array.h"
#include "engine/runtime/math_types.h"

// Lights that shine from a surface. All that is here is made once for a frame; what a light gives to one
// place is worked out beside it.
namespace engine {

struct LightRec;
struct MapLayerRec;
struct ToneCurveRec;

// A rectangle in the light's x-y plane. A mesh light has it too, for its settings.
struct AreaLightShape {
  float width = 10, height = 10;
  bool isTwoSided = false;
  int32_t primarySamples = 100;        // for what the camera sees
  int32_t raySamples = 50;             // for what rays hit; 0: no light
  float exponentX = 0, exponentY = 0;  // how the light narrows to the front, along the light's two axes
  float blockerDistance = 0;           // parts with something this near before them do not shine
  float groupingThreshold = 1;

  double halfDiagonal = 0;
  bool isShaped = true;  // one of the exponents is not 1
  double referenceWeight = 0;
  float fewestSamples = 15;
};

// A cell of the light's surface: its middle, in the light's plane, and half its sides.
struct AreaLightNode {
  float x = 0, y = 0;
  float halfWidth = 0, halfHeight = 0;
  Color3 color;
  float brightness = 0;  // of the colour
  Vec3 place;            // in camera space; a ball's nodes have none, since they turn to the place they light

  void SetColor(const Color3& its);
  float Area() const { return 4 * halfWidth * halfHeight; }
};

// `plane` knows where the points of the light lie.
template <class Plane>
std::array<Point, 4> CornersOf(const AreaLightNode& node, const Plane& plane) {
  const double left = node.x - node.halfWidth, right = node.x + node.halfWidth;
  const double bottom = node.y - node.halfHeight, top = node.y + node.halfHeight;
  return {plane.At(left, bottom), plane.At(left, top), plane.At(right, top), plane.At(right, bottom)};
}

struct AreaLightSampler {
  float optimizationDistance = 0;   // from here on fewer samples will do; 0: from nowhere
  AreaLightShape* shape = nullptr;  // null for a ball
  double emittingArea = 0;

  GrowArray<AreaLightNode> nodes;
  int64_t activeCount = 0;             // of a ball: so many nodes tell whether the light is partly hidden
  const MapLayerRec* image = nullptr;  // whose bright parts have more nodes
  const ToneCurveRec* imageCurve = nullptr;
  float imageNormalizer = 1;
  AreaLightNode wholeLight;  // a rectangle as one node

  GrowArray<MeshLightFacet> facets;
  GrowArray<MeshLightCluster> clusters;

  // For a frame: makes the nodes of a rectangle or a ball. False without memory, or when the run stops.
  bool Build(LightRec& light);
};

// What holds for all nodes of a rectangle together. To be found anew when some have changed: caustics ask for
// it before the blocked ones go.
void FinishRectangle(const LightRec& light);

}  // namespace engine
