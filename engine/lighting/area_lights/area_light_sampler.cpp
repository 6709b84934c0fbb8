#include "engine/lighting/area_lights/area_light_sampler.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "engine/lighting/area_lights/light_image.h"
#include "engine/lighting/area_lights/node_cells.h"
#include "engine/lighting/area_lights/rectangle_light.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"

namespace engine {

void AreaLightNode::SetColor(const Color3& its) {
  color = its;
  brightness = LargestPart(its);
}

static int64_t FewestSamples(const LightRec& light) {
  return frame.globalIllumination && light.flags3 & kLightGlobal ? 20 : 15;
}

// ---- Balls ----

// Moves nodes from all over the disc to the front: enough of them to tell whether the light is partly hidden.
static int64_t SpreadFirstNodes(std::span<AreaLightNode> nodes, float optimization, int64_t fewest) {
  const auto count = int64_t(nodes.size());
  const double share = 1 - std::min(optimization, 1.0f);
  if (!(share < 1) || fewest >= count) return count;
  const int64_t active = std::min(int64_t(std::ceil(double(count - fewest) * share)) + fewest, count);
  if (active == count) return count;
  std::swap(nodes[1], nodes[size_t(count / 2)]);
  std::swap(nodes[2], nodes[size_t(count - 1)]);
  for (int64_t i = 3, j = 3; j < count; ++j) {
    if (i < active * j / count) std::swap(nodes[size_t(i++)], nodes[size_t(j)]);
  }
  return active;
}

static bool BuildBall(const LightRec& light) {
  AreaLightSampler& sampler = *light.sampler;
  const int64_t side = light.sampleGrid, count = side * side;
  if (!sampler.nodes.Reserve(count)) return false;
  sampler.nodes.count = count;
  sampler.emittingArea = std::numbers::pi * light.radius * light.radius;

  const float diameter = 2 * light.radius, halfCell = light.radius / float(side);
  for (int64_t i = 0; i < count; ++i) {
    if (!CheckHostNowAndThen(i)) return false;
    const auto [x, y] = HammersleyPoint(i, count);
    sampler.nodes[i] = {float(x) * diameter, float(y) * diameter,      halfCell, halfCell,
                        light.color,         LargestPart(light.color), {}};
  }
  sampler.activeCount = SpreadFirstNodes({sampler.nodes.items, size_t(count)}, sampler.optimizationDistance,
                                         FewestSamples(light));
  sampler.nodes.KeepIf(
      [&](const AreaLightNode& node) { return !(std::hypot(node.x, node.y) > light.radius); });
  return true;
}

// ---- Rectangles ----

static bool BuildRectangle(const LightRec& light) {
  AreaLightSampler& sampler = *light.sampler;
  const AreaLightShape& shape = *sampler.shape;
  sampler.emittingArea = double(shape.width) * shape.height;
  sampler.nodes.count = 0;
  const int64_t count = std::max(shape.primarySamples, shape.raySamples);
  if (count == 0 || !(sampler.emittingArea > 0) || std::isinf(sampler.emittingArea)) return true;

  if (!BuildImageNodes(light, count)) return false;
  if (sampler.image) return true;

  GrowArray<NodeCell> cells;
  if (!sampler.nodes.Reserve(count) || !cells.Reserve(count)) return false;
  cells.count = count;
  StratifyCells({cells.items, size_t(count)}, shape.width, shape.height);
  const RectangleView view(light);
  for (const NodeCell& cell : cells) {
    if (!CheckHostNowAndThen(sampler.nodes.count)) break;
    const auto middle = [](double from, double to) { return float((from + to) / 2); };
    const auto half = [](double from, double to) { return float((to - from) / 2); };
    AreaLightNode node = view.Node(middle(cell.left, cell.right), middle(cell.bottom, cell.top),
                                   half(cell.left, cell.right), half(cell.bottom, cell.top), {});
    node.SetColor(NodeColor(light, node));
    sampler.nodes[sampler.nodes.count++] = node;
  }
  cells.Free();
  return true;
}

static void FindMeanColor(const LightRec& light) {
  AreaLightSampler& sampler = *light.sampler;
  const AreaLightShape& shape = *sampler.shape;
  Color3 sum;
  for (const AreaLightNode& node : sampler.nodes) sum += node.color * node.Area();
  sum *= float(1 / sampler.emittingArea);
  if (sampler.image) {
    constexpr float kBrightness = 4.0f / 3, kLeast = 1e-5f;
    sum = ImageColour(sampler, sum, std::max(kBrightness * LargestPart(sum), kLeast)) * light.intensity;
  }
  sampler.wholeLight = RectangleView(light).Node(0, 0, shape.width / 2, shape.height / 2, sum);
}

// How much the light matters right before its middle. Places where it matters less need fewer samples.
static void FindReferenceWeight(const LightRec& light) {
  const AreaLightSampler& sampler = *light.sampler;
  AreaLightShape& shape = *sampler.shape;
  shape.referenceWeight = 0;
  if (!(sampler.optimizationDistance > 0)) return;
  const RectangleView view(light);
  Point place;
  PointScale(place, light.direction, sampler.optimizationDistance);
  PointSubtract(place, light.position, place);
  for (int64_t i = 0; i < sampler.nodes.count && CheckHostNowAndThen(i); ++i) {
    const AreaLightNode& node = sampler.nodes[i];
    const SeenPart part = view.See(node, place);
    shape.referenceWeight += part.weight * PointDot(part.direction, light.direction) * node.brightness;
  }
}

void FinishRectangle(const LightRec& light) {
  if (light.sampler->nodes.count == 0) return;
  FindMeanColor(light);
  FindReferenceWeight(light);
}

bool AreaLightSampler::Build(LightRec& light) {
  if (!shape) return BuildBall(light);
  shape->fewestSamples = float(FewestSamples(light));
  if (light.flags3 & kLightMesh) return true;
  if (!BuildRectangle(light)) return false;
  FinishRectangle(light);
  return true;
}

}  // namespace engine
