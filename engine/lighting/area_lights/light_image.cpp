#include "engine/lighting/area_lights/light_image.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/area_lights/node_cells.h"
#include "engine/lighting/area_lights/rectangle_light.h"
#include "engine/lighting/energy_regions.h"
#include "engine/lighting/light_gels.h"
#include "engine/lighting/sky/map_stack.h"
#include "engine/maps/texels/hdr_texel.h"
#include "engine/maps/texels/texel_fetch.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/rounding.h"

namespace engine {

Color3 NodeColor(const LightRec& light, const AreaLightNode& node) {
  constexpr int64_t kPoints = 32;
  if (GelTargetOf(light) != GelTarget::nodes || light.intensity == 0) return light.color;
  const Color3 plain = light.color * (1 / light.intensity);
  Color3 sum;
  for (int64_t i = 0; i < kPoints; ++i) {
    const auto [x, y] = HammersleyPoint(i, kPoints);
    const Vec3 point{node.x + 2 * node.halfWidth * float(x), node.y + 2 * node.halfHeight * float(y), 0};
    const AlphaColor seen = LookThroughGel(*light.gel, {.point = point, .shaderPoint = point});
    sum += Blend(plain, seen.color, LimitFraction(seen.alpha));
  }
  return sum * (light.intensity / float(kPoints));
}

// ---- Pictures ----

namespace {

// An axis of the picture, whose texels are counted from the lower left.
struct ImageAxis {
  float scale, offset;
  int32_t first, last;  // texels on the light, the last one excluded

  ImageAxis(float scale, float offset, float lightSize, float imageSize) : scale(scale), offset(offset) {
    const auto [from, to] = std::minmax({offset - scale * lightSize / 2, offset + scale * lightSize / 2});
    first = TruncateToInt(std::clamp(std::round(from), 0.0f, imageSize));
    last = TruncateToInt(std::clamp(std::round(to), 0.0f, imageSize));
  }
  int32_t Count() const { return last - first; }
  float OnLight(double texel) const { return float((first + texel - offset) / scale); }
  float HalfSize(int32_t texels) const { return std::fabs(float(texels) / scale) / 2; }
};

}  // namespace

static const MapLayerRec* ImageOf(const LightRec& light) {
  if (!(light.flags3 & kLightImageBased) || GelTargetOf(light) != GelTarget::nodes) return nullptr;
  const MapListEntry& entry = *light.gel->maps;
  if (entry.kind != MapListEntry::kReflectionMap) return nullptr;
  const auto& layer = static_cast<const MapLayerRec&>(entry);
  return layer.projection == kPlanarPerVertex && layer.scale.x != 0 && layer.scale.y != 0 ? &layer : nullptr;
}

// The texels as they are stored. The light has its curve for them all together.
class StoredTexels {
 public:
  explicit StoredTexels(const MapImageRec& picture) : image(picture) {
    if (!image.toneCurve) return;
    plainCurve = *image.toneCurve;
    plainCurve.enabled = 0;
    image.toneCurve = &plainCurve;
  }
  StoredTexels(const StoredTexels&) = delete;

  Color3 At(int32_t column, int32_t row) const {
    AlphaColor texel;
    FetchTexel(image, column, row, texel);
    BlendTexelOverMatte(texel, image);
    return Max(texel.color, {});
  }

 private:
  MapImageRec image;
  ToneCurveRec plainCurve;
};

bool BuildImageNodes(const LightRec& light, int64_t count) {
  AreaLightSampler& sampler = *light.sampler;
  sampler.image = nullptr;
  const MapLayerRec* layer = ImageOf(light);
  if (!layer) return true;
  const AreaLightShape& shape = *sampler.shape;
  const ImageAxis across(layer->scale.x, layer->offset.x, shape.width, layer->image.width);
  const ImageAxis up(layer->scale.y, layer->offset.y, shape.height, layer->image.height);
  const int64_t width = across.Count(), height = up.Count();
  if (width <= 0 || height <= 0) return true;

  if (!MakeLightCurve(layer->image.toneCurve, sampler.imageCurve)) return false;
  const StoredTexels texels(layer->image);
  GrowArray<float> energy;
  GrowArray<SplitRegion> regions;
  const auto colorAt = [&](int64_t x, int64_t y) {
    return texels.At(across.first + int32_t(x), up.first + int32_t(y));
  };
  bool isBuilt = energy.Reserve(width * height);
  if (isBuilt) {
    for (int64_t i = 0; i < width * height && CheckHostNowAndThen(i); ++i)
      energy[i] = LargestPart(colorAt(i % width, i / width));
    isBuilt = SplitIntoRegions(energy.items, int32_t(width), int32_t(height), count, regions) &&
              sampler.nodes.Reserve(regions.count);
  }
  energy.Free();
  if (isBuilt) {
    const RectangleView view(light);
    Color3 sum;
    for (const SplitRegion& region : regions) {
      Color3 color;
      for (int32_t y = region.top; y < region.bottom && CheckHostCallback(); ++y) {
        for (int32_t x = region.left; x < region.right; ++x) color += colorAt(x, y);
      }
      sum += color;
      color *= 1 / (float(region.Width()) * float(region.Height()));
      sampler.nodes[sampler.nodes.count++] = view.Node(
          across.OnLight((region.left + region.right) / 2.0), up.OnLight((region.top + region.bottom) / 2.0),
          across.HalfSize(region.Width()), up.HalfSize(region.Height()), color);
    }
    constexpr float kBrightness = 0.9f;
    sampler.imageNormalizer = kBrightness * LargestPart(sum) / (float(width) * float(height));
    sampler.image = layer;
  }
  regions.Free();
  return isBuilt;
}

Color3 ImageColour(const AreaLightSampler& sampler, const Color3& color, float normalizer) {
  if (!(normalizer > 0)) return {};
  Color3 result = color * (1 / normalizer);
  ApplyToneCurve(sampler.imageCurve, result);
  return result;
}

}  // namespace engine
