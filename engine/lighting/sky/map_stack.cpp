#include "engine/lighting/sky/map_stack.h"

#include <algorithm>
#include <cmath>

#include "common/four_char_code.h"
#include "engine/lighting/sky/sky.h"
#include "engine/maps/map_blending.h"
#include "engine/maps/reflection_maps.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/group_lifecycle.h"
#include "engine/scene/group_map_chunks.h"
#include "engine/shading/background_colors.h"
#include "engine/shading/shaders/shader_host.h"

namespace engine {

// ---- Reading ----

GroupRec* SkyNewEnvironmentObject() {
  GroupRec* stack = GrprNewUnlistedGroup();
  if (stack) stack->renderingLevel = kPhongWithShadows;  // maps are read, however plain the frame is
  return stack;
}

bool SkyReadLayer(GroupRec& stack, uint32_t id) {
  const Kept reflections(frame.settings.reflections);
  frame.settings.reflections = true;
  switch (id) {
    case FourCC("RMAP"):
      return GrprReadReflectionMap(&stack, false, 0), true;
    case FourCC("RMMN"):
      return GrprReadReflectionMap(&stack, true, 0), true;
    case FourCC("SHAD"):
      return GrprReadShader(&stack), true;
  }
  return false;
}

// ---- Layers over each other ----

void PutLayerOver(AlphaColor& below, const AlphaColor& layer, LayerBlend blend, uint32_t target) {
  if (!(layer.alpha > 0)) return;
  const float share = std::min(layer.alpha, 1.0f);
  Color3 color;
  BlendMapColor(color, {1, layer.color}, target & kTargetLuminance);
  if (blend == LayerBlend::asOnSurfaces) {
    Color3 mixed = below.color;
    BlendMapColor(mixed, {1, layer.color}, target);
    color = Blend(color, mixed, below.alpha);  // where there is nothing below, the layer shows as it is
  }
  const bool isBeside = blend == LayerBlend::beside;
  const float rest = isBeside ? std::min(below.alpha, 1 - share) : below.alpha * (1 - share);
  below.color = (color * share + below.color * rest) * (1 / (share + rest));
  below.alpha = share + rest;
}

// Asks seeMap(layer) and seeShader(shader, the colour below it) for what they show. Gives the share that they
// cover.
template <class SeeMap, class SeeShader>
static float AddLayers(const GroupRec& stack, AlphaColor& color, SeeMap seeMap, SeeShader seeShader) {
  float clear = 1;
  const auto add = [&](const AlphaColor& layer, uint32_t blend, uint32_t target) {
    PutLayerOver(color, layer, LayerBlend(blend), target);
    clear *= 1 - LimitFraction(layer.alpha);
  };
  for (MapListEntry* entry = stack.maps; entry; entry = entry->next) {
    if (entry->kind == MapListEntry::kShader) {
      auto& shader = static_cast<ShaderRec&>(*entry);
      add(seeShader(shader, color.color * color.alpha), shader.call.blend, shader.call.target);
    } else {
      auto& layer = static_cast<MapLayerRec&>(*entry);
      if (layer.videoSource == 0) add(seeMap(layer), layer.blend, layer.target);
    }
  }
  return 1 - clear;
}

// ---- In one direction ----

// Black where nothing covers, unless the lowest layer has a coverage of its own.
static AlphaColor StartOf(const GroupRec& stack) {
  const MapListEntry* lowest = stack.maps;
  if (!lowest) return {};
  const uint32_t blend = lowest->kind == MapListEntry::kShader
                             ? static_cast<const ShaderRec*>(lowest)->call.blend
                             : static_cast<const MapLayerRec*>(lowest)->blend;
  return {LayerBlend(blend) == LayerBlend::asOnSurfaces ? 1.0f : 0.0f, {}};
}

AlphaColor SkyEvaluateEnvironment(const GroupRec& stack, const Vec3& direction, StackUse use) {
  AlphaColor color = StartOf(stack);
  AddLayers(
      stack, color, [&](MapLayerRec& layer) { return LookUpSurroundings(layer, direction); },
      [&](ShaderRec& shader, const Color3& below) {
        return ScalShadeView(shader, {.direction = direction}, below, uint32_t(use));
      });
  return color;
}

// The z scale of such maps enlarges them. It was stored in halves of their height.
static float EnlargementOf(const MapLayerRec& layer) {
  const float depthScale = layer.scale.z;
  return layer.projection == kPlanarPerVertex && depthScale != 0 ? depthScale * layer.image.height / 2 : 1;
}

AlphaColor LookThroughGel(const GroupRec& gel, const GelPlace& place) {
  AlphaColor color = StartOf(gel);
  const auto seeMap = [&](const MapLayerRec& layer) {
    const float scale = place.isProjected ? EnlargementOf(layer) : 1;
    AlphaColor result;
    SampleMapFootprint(
        layer,
        {scale * layer.scale.x * place.point.x + layer.offset.x,
         scale * layer.scale.y * place.point.y + layer.offset.y, layer.filterSize, layer.filterSize},
        result);
    result.alpha *= layer.baseAmount;
    return result;
  };
  AddLayers(gel, color, seeMap, [&](ShaderRec& shader, const Color3& below) {
    return ScalShadeView(shader, {.direction = place.shaderPoint}, below, uint32_t(StackUse::sky));
  });
  return color;
}

// ---- In a pixel ----

static Vec3 WayThrough(double column, double row) {
  Vec3 way;
  return Vec3FromPoint(way, LineOfSight(column, row));
}

static Vec3 DirectionAt(double column, double row) {
  constexpr float kShortest = 1e-30f;
  Vec3 direction = WayThrough(column, row);
  Vec3Normalize(direction, kShortest);
  return direction;
}

// What look(column, row) shows in the samples of a pixel.
template <class Look>
static AlphaColor MeanOfPixel(int32_t column, int32_t row, Look look) {
  const uint32_t side = sky.samplesOnASide;
  const double step = 1.0 / side;
  AlphaColor sum;
  for (uint32_t i = 0; i < side && CheckHostCallback(); ++i) {
    for (uint32_t j = 0; j < side; ++j) {
      const AlphaColor seen = look(column + j * step, row + i * step);
      if (!(seen.alpha > 0)) continue;
      sum.alpha += seen.alpha;
      sum.color += seen.color * seen.alpha;
    }
  }
  if (sum.alpha > 0) sum.color *= 1 / sum.alpha;
  sum.alpha /= float(side * side);
  return sum;
}

// The picture stands still on the screen. Its scale is that of samples, which are counted from the middle.
static AlphaColor SeeOnScreen(const MapLayerRec& layer, int32_t column, int32_t row) {
  const RasterSettings& raster = frame.settings.raster;
  const auto samples = float(raster.samplesPerSide);
  const auto place = [=](int32_t pixel, int32_t size) {
    return (float(pixel) + 0.5f - float(size) / 2) * samples;
  };
  const auto size = [&](float scale) { return std::max(std::fabs(scale) * samples, layer.filterSize); };
  AlphaColor result;
  SampleMapFootprint(layer,
                     {place(column, raster.imageRect.width) * layer.scale.x + layer.offset.x,
                      place(row, raster.imageRect.height) * layer.scale.y + layer.offset.y,
                      size(layer.scale.x), size(layer.scale.y)},
                     result);
  result.alpha *= layer.baseAmount;
  return result;
}

float SkyEvaluatePixel(const GroupRec& stack, int32_t column, int32_t row, AlphaColor& color) {
  const auto seeMap = [&](MapLayerRec& layer) {
    if (layer.projection == kScreen) return SeeOnScreen(layer, column, row);
    return MeanOfPixel(column, row,
                       [&](double x, double y) { return LookUpSurroundings(layer, WayThrough(x, y)); });
  };
  const auto seeShader = [&](ShaderRec& shader, const Color3& below) {
    const bool seesNeighbors = shader.call.needFlags & kShaderNeighbors;
    return MeanOfPixel(column, row, [&](double x, double y) {
      ShaderView view = {.direction = DirectionAt(x, y), .hasNeighbors = seesNeighbors};
      if (seesNeighbors) view.right = DirectionAt(x + 1, y), view.above = DirectionAt(x, y - 1);
      return ScalShadeView(shader, view, below, uint32_t(StackUse::sky));
    });
  };
  const float covered = AddLayers(stack, color, seeMap, seeShader);
  color = {LimitFraction(color.alpha), Max(Min(color.color, {1, 1, 1}), {})};
  return covered;
}

}  // namespace engine
