#pragma once

#include <array>

#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/area_lights/part_sampling.h"
#include "engine/scene/light_record.h"

namespace engine {

struct AreaLightQuery;

// A rectangle as the places in front of it see it.
class RectangleView {
 public:
  explicit RectangleView(const LightRec& light);

  Point At(double x, double y) const;    // a point of the light, in camera space
  std::array<Point, 4> Outline() const;  // a little farther out
  AreaLightNode Node(float x, float y, float halfWidth, float halfHeight, const Color3& color) const;

  // The node's share in the light and its direction. A node that does not reach that far has no light. The
  // weight is that for a surface that faces the node, and for white light.
  SeenPart See(const AreaLightNode& node, const Point& place) const;
  double Lobe(const Point& direction) const;  // how strongly it shines there, or away from there

 private:
  const LightRec& light;
  const AreaLightShape& shape;
  Point axisX;  // of length 1
};

bool EvaluateRectangle(AreaLightQuery& query);

}  // namespace engine
