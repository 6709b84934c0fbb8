#include "engine/shading/visible_glow.h"

#include <functional>

#include "engine/lighting/visible_light/light_volumes.h"
#include "tests/engine/shading/shaded_band.h"

// Stands in for the engine's light volumes.
static std::function<bool(const engine::LightRec&, float&, engine::Color3&, const engine::Point&,
                          const engine::Point&)>
    volumeOfTest;

namespace engine {
bool VolumeLightAlongRay(const LightRec& light, const LightVolumeRec&, VolumeRay, float& opacity,
                         Color3& color, const Point& start, const Point& end) {
  return volumeOfTest && volumeOfTest(light, opacity, color, start, end);
}
}  // namespace engine

using namespace engine;

namespace {

class VisibleGlow : public ShadedBand {
 protected:
  VisibleGlow() {
    frame.layeredSamples = frame.visibleVolumes = true;
    frame.camera.projection.unprojectX = frame.camera.projection.unprojectY = 1;
  }
  ~VisibleGlow() override { volumeOfTest = nullptr; }

  LightRec& AddLight(uint32_t flags, float opacity, const Color3& color) {
    LightRec& light = ownLights.emplace_back();
    light.flags = flags;
    light.glow = light.volume = &volume;
    light.intensity = opacity;
    light.color = color;
    light.next = light.nextOfAll = lights.first;
    return *(lights.first = lights.firstOfAll = &light);
  }

  // As opaque and as bright as the light says, wherever one looks.
  static bool ShowEverywhere(const LightRec& light, float& opacity, Color3& color, const Point&,
                             const Point&) {
    opacity = light.intensity;
    color = light.color;
    return true;
  }

  LightVolumeRec volume;
  std::deque<LightRec> ownLights;
};

// Fog that fills the space down to a depth of 40, and would be opaque as a whole.
bool ShowFog(const LightRec& light, float& opacity, Color3& color, const Point& start, const Point& end) {
  opacity = float(std::min(end.z, 40.0) - start.z) / 40;
  color = light.color;
  return opacity > 0;
}

TEST_F(VisibleGlow, OnlyCoversWhatLiesBehindIt) {
  volumeOfTest = ShowFog;
  AddLight(kLightGlow, 1, {1, 1, 1});
  AddRectangle(AddGroup(4), 0, 0, 8, 8, 10, {255, 0, 0, 0});
  AddRectangle(AddGroup(4), 8, 0, 16, 8, 50, {255, 0, 0, 0});
  Render();
  EXPECT_EQ(ColorAt(3, 3), (ColorARGB{255, 64, 64, 64}));
  EXPECT_EQ(ColorAt(11, 3), (ColorARGB{255, 255, 255, 255}));
  EXPECT_EQ(ColorAt(19, 3), (ColorARGB{255, 255, 255, 255}));
}

TEST_F(VisibleGlow, GoesOnBehindGlass) {
  volumeOfTest = ShowFog;
  AddLight(kLightGlow, 1, {1, 0, 0});
  AddRectangle(AddGlass(1, {1, 1, 1}), 0, 0, 8, 8, 10, {255, 0, 0, 0});
  AddRectangle(AddGroup(1), 0, 0, 8, 8, 20, {255, 0, 0, 0});
  Render(2);
  EXPECT_NEAR(ColorAt(3, 3).red, 255 * (0.25 + 0.75 * 0.25), 1.5);
  EXPECT_EQ(TransmissionAt(3, 3), (ColorARGB{255, 0, 0, 0}));
}

TEST_F(VisibleGlow, FollowsTheRaysOfTheCamera) {
  AddLight(kLightGlow, 1, {1, 1, 1});
  AddRectangle(AddGroup(4), 4, 4, 8, 8, 10, {255, 0, 0, 0});
  Projection& projection = frame.camera.projection;
  projection.hasOffsetOrAspect = true;
  projection.offsetX = 2;
  projection.offsetY = -1;
  std::vector<std::pair<Point, Point>> rays;
  volumeOfTest = [&](const LightRec&, float&, Color3&, const Point& start, const Point& end) {
    rays.emplace_back(start, end);
    return false;
  };
  const auto expectRay = [&](size_t index, const Point& start, const Point& end) {
    for (const auto& [found, expected] :
         {std::pair(rays[index].first, start), std::pair(rays[index].second, end)}) {
      EXPECT_DOUBLE_EQ(found.x, expected.x);
      EXPECT_DOUBLE_EQ(found.y, expected.y);
      EXPECT_DOUBLE_EQ(found.z, expected.z);
    }
  };
  constexpr size_t kPixels = 64, kOfRectangle = 5 * 8 + 3;
  Render();
  ASSERT_EQ(rays.size(), kPixels);
  expectRay(0, {-10, -15, 0}, {-10, -15, 1e100});
  expectRay(kOfRectangle, {2, 5, 0}, {2, 5, 10});

  rays.clear();
  projection.perspective = true;
  projection.unprojectX = projection.unprojectY = 1e100;
  facets[0]->depthPlane[2] = -0.1;
  Render();
  ASSERT_EQ(rays.size(), kPixels);
  expectRay(0, {}, {-10e100, -15e100, 1e100});
  expectRay(kOfRectangle, {}, {20, 50, 10});
}

TEST_F(VisibleGlow, LightsShowTogether) {
  struct Case {
    const char* name;
    uint32_t kind, volumeFlags;
    int32_t glowGroup;
    ColorARGB color;
    uint8_t transmission;
  } cases[] = {
      {"glows mix", kLightGlow, 0, 0, {255, 153, 51, 0}, 102},
      {"of volumes the brightest shows", kLightVolume, 0, 0, {255, 102, 51, 0}, 255},
      {"volumes add up", kLightVolume, kVolumeAdds, 0, {255, 153, 51, 0}, 255},
      {"both kinds", kLightVolume | kLightGlow, 0, 0, {255, 255, 102, 0}, 102},
      {"in the glow pass of a group, glows only hide it",
       kLightVolume | kLightGlow,
       0,
       7,
       {255, 0, 0, 0},
       102},
  };
  volumeOfTest = ShowEverywhere;
  for (const Case& test : cases) {
    SCOPED_TRACE(test.name);
    lights = LightList();
    AddLight(test.kind, 0.4f, {1, 0, 0});
    AddLight(test.kind, 0.2f, {1, 1, 0});
    volume.flags = test.volumeFlags;
    frame.pass.glowGroup = test.glowGroup;
    Render();
    EXPECT_EQ(ColorAt(0, 0), test.color);
    EXPECT_EQ(TransmissionAt(0, 0).red, test.transmission);
    EXPECT_TRUE(band.hasSurfaces);
  }
}

}  // namespace
