#include "engine/lighting/visible_light/shadowed_steps.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

#include "engine/runtime/lanes.h"
#include "tests/support/resident_shadow.h"

namespace engine {
namespace {

constexpr int32_t kSize = 203;  // its last blocks and tiles are not full

std::vector<bool> AskEachTexel(const ShadowSettingsRec& settings, const BufferPoint& from,
                               const BufferPoint& to, const VolumeSteps& steps, int32_t count) {
  std::vector<bool> shadowed;
  for (int32_t i = 0; i < count; ++i) {
    const auto at = [&](float BufferPoint::*part) {
      return float(from.*part + (to.*part - from.*part) * steps.At(i));
    };
    const auto texel = [&](float BufferPoint::*part) {
      return uint32_t(std::clamp(at(part), 0.0f, kSize - 1.0f));
    };
    const float stored = DepthReader(settings).At(texel(&BufferPoint::x), texel(&BufferPoint::y));
    const float depth = at(&BufferPoint::depth) - settings.bias * at(&BufferPoint::depthFactor);
    shadowed.push_back(stored != 0 && depth > stored);
  }
  return shadowed;
}

// How far the light sees, for x and y from -1 to 1.
using Scene = double(double x, double y);
constexpr Scene* kScenes[] = {
    [](double, double) { return 0.0; },
    [](double, double) { return 6.0; },
    [](double x, double y) { return 6 + 2 * x + y; },
    [](double x, double y) { return std::sin(9 * x) * std::sin(7 * y) > 0.3 ? 4 + x
                                    : y > 0.5                               ? 0
                                                                            : 8 - y; },
    [](double x, double y) {
      return x > 0.9 ? 1e9 : 6 + std::sin(300 * x * y);
    },  // leaves few ranks for the rest
};

TEST(ShadowedSteps, AreThoseThatTheirTexelsHide) {
  std::mt19937 random(1);
  const auto between = [&](double low, double high) { return low + (high - low) * random() / 0x1p32; };
  for (const bool isPerspective : {false, true}) {
    for (Scene* scene : kScenes) {
      ResidentShadow shadow(kSize, kSize / 2.0, isPerspective);
      shadow.Look(scene);
      const auto point = [&](double x, double y, double z) {
        return BufferPoint{float(std::clamp<double>(x, 0, kSize)), float(std::clamp<double>(y, 0, kSize)),
                           float(isPerspective ? -1 / z : z), float(isPerspective ? 1 / z : 1)};
      };
      for (int i = 0; i < 500; ++i) {
        const double x = between(0, kSize), y = between(0, kSize), z = between(3, 9);
        const double reach = std::exp2(-between(0, 6));
        const BufferPoint from = point(x, y, z);
        const BufferPoint to = point(x + reach * between(-kSize, kSize), y + reach * between(-kSize, kSize),
                                     z + reach * between(-2, 4));
        const auto count = int32_t(std::exp2(between(0, 10)));
        const VolumeSteps steps{uint32_t(count)};
        const std::vector<bool> expected = AskEachTexel(shadow.settings, from, to, steps, count);
        const auto check = [&]<class Lanes>(Lanes) {
          ShadowedSteps<Lanes> way(shadow.settings, from, to, steps, count);
          std::vector<bool> visited;
          way.Visit([&](int32_t, bool isShadowed) { visited.push_back(isShadowed); });
          return visited == expected && way.Count() == std::ranges::count(expected, true);
        };
        ASSERT_TRUE(WithFourLanes(check)) << i;
        ASSERT_TRUE(WithLanes(check)) << i;
      }
    }
  }
}

}  // namespace
}  // namespace engine
