#include "engine/lighting/visible_light/volume_maps.h"

#include <gtest/gtest.h>

#include "tests/support/mapped_sample.h"

namespace engine {
namespace {

// Red to the left and blue to the right, 4 by 4 texels at a distance of 1.
class VolumeMaps : public testing::Test {
 protected:
  VolumeMaps() : slide(4, 4, [](int x, int) { return x < 2 ? kRed : kBlue; }) {
    slide.layer.projection = kPerspective;
    slide.layer.scale = {4, 4, 1};
    slide.layer.offset = {2, 2, 0};
    slide.layer.filterSize = 0.01f;
  }

  void ExpectColor(const Color3& color, float red, float blue) {
    EXPECT_NEAR(color.red, red, 0.01);
    EXPECT_NEAR(color.blue, blue, 0.01);
  }

  static constexpr AlphaColor kRed{1, {1, 0, 0}}, kBlue{1, {0, 0, 1}};
  MappedSample slide;
  const MapLayerRec& layer = slide.layer;
};

TEST_F(VolumeMaps, ColorThePointsThatTheyAreThrownThrough) {
  ExpectColor(VolumeMapAtPoint(layer, {-2, 0, 8}), 1, 0);
  ExpectColor(VolumeMapAtPoint(layer, {2, 0, 8}), 0, 1);
  ExpectColor(VolumeMapAtPoint(layer, {6, 0, 8}), 0, 0);
  ExpectColor(VolumeMapAtPoint(layer, {2, 0, -8}), 0, 0);
}

TEST_F(VolumeMaps, MixAlongSegments) {
  constexpr uint32_t kSteps = 400;
  ExpectColor(VolumeMapAlongSegment(layer, {{-1, 0, 8}, {3, 0, 8}}, kSteps), 0.25, 0.75);
  ExpectColor(VolumeMapAlongSegment(layer, {{-1, 0, 8}, {3, 0, 8}}, 0), 0, 1);
  ExpectColor(VolumeMapAlongSegment(layer, {{0, 0, 8}, {30, 0, 8}}, kSteps), 0, 1);
  ExpectColor(VolumeMapAlongSegment(layer, {{9, 0, 8}, {30, 0, 8}}, kSteps), 0, 0);
  ExpectColor(VolumeMapAlongSegment(layer, {{1, 0, -8}, {1, 0, -1}}, kSteps), 0, 0);
  slide.layer.image.wrapX = MapWrap::clamp;
  ExpectColor(VolumeMapAlongSegment(layer, {{9, 0, 8}, {30, 0, 8}}, kSteps), 0, 1);
}

}  // namespace
}  // namespace engine
