#include "engine/lighting/indirect_light/hdr_light.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <functional>
#include <numbers>

#include "engine/lighting/indirect_light/face_energies.h"
#include "engine/lighting/indirect_light/map_directions.h"
#include "engine/lighting/sky/map_stack.h"
#include "engine/maps/texels/hdr_texel.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/vector_math.h"
#include "tests/support/resident_map.h"

namespace engine {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;

struct Shape {
  const char* name;
  MapProjection projection;
  int32_t width, height;
  float horizon = 0;
};

bool IsCube(const Shape& shape) { return shape.projection == kCubic || shape.projection == kCrossDome; }

// A map of surroundings, whose texels shine as many times brighter than white as a function says.
class ImageSky {
 public:
  using LightAt = std::function<int(int face, int column, int row)>;  // from 0 to 255

  explicit ImageSky(const Shape& shape, const LightAt& lightAt = {})
      : map(34, shape.width, shape.height, IsCube(shape) ? 6 : 1) {
    curve.minimumOff = 1;
    curve.maximum = 1000;
    for (uint32_t face = 0; face < map.image.faceCount; ++face) {
      for (int32_t i = 0; i < shape.width * shape.height; ++i) {
        const int32_t column = i % shape.width, row = i / shape.width;
        constexpr uint8_t kTimes255 = 136;  // the exponent
        const auto light = uint8_t(lightAt ? lightAt(int(face), column, row) : 255);
        uint8_t* texel = map.Texel(column, row, face);
        texel[0] = texel[1] = texel[2] = light, texel[3] = kTimes255;
      }
    }
    const auto width = float(shape.width), height = float(shape.height);
    layer.kind = MapListEntry::kReflectionMap;
    layer.projection = shape.projection;
    layer.image = map.image;
    layer.image.toneCurve = &curve;
    layer.offset = {width / 2, height / 2, shape.horizon};
    const bool isAround = shape.projection == kSpherical || shape.projection == kCylindrical ||
                          shape.projection == kSphericalDome || shape.projection == kAngularDome;
    const bool isSphere = isAround && shape.projection != kCylindrical;
    layer.scale = {width / (isAround ? 2 * kPi : 2), height / (isSphere ? kPi : 2), 1};
    layer.filterSize = 0.1f;
    stack.maps = stack.lastMap = &layer;
  }
  ImageSky(const ImageSky&) = delete;

  float Seen(const Vec3& direction) const {
    return SkyEvaluateEnvironment(stack, direction, StackUse::reflected).color.green * 255 / 256;
  }

  ResidentMap map;
  ToneCurveRec curve;
  MapLayerRec layer;
  GroupRec stack;
};

Matrix4f Turned() {
  const float a = 0.6f, b = 0.35f;
  Matrix4f about, tilt;
  about[0][0] = about[2][2] = std::cos(a), about[0][2] = std::sin(a), about[2][0] = -std::sin(a);
  tilt[1][1] = tilt[2][2] = std::cos(b), tilt[1][2] = std::sin(b), tilt[2][1] = -std::sin(b);
  return MatrixProduct(about, tilt);
}

class ImageLight : public testing::Test {
 protected:
  ImageLight() {
    InitHeaps(uint64_t{1} << 30);
    settings.coneAngle = 176;
    settings.surroundingsIntensity = 2;
    settings.highlights = {.enabled = 1, .scale = 1, .coneScale = 10, .exponent = 1};
  }
  ~ImageLight() override { FreeAllHeaps(); }

  HdriLight Cut(const ImageSky& sky, int32_t count) {
    HdriLight light{.count = count};
    HdriLight* const lights[] = {&light};
    EXPECT_TRUE(SplitHdriIntoLights(sky.layer, settings, lights));
    return light;
  }

  static float Sum(const HdriLight& light) {
    float sum = 0;
    for (int32_t i = 0; i < light.count; ++i) sum += light.samples[i].color.green;
    return sum;
  }

  GiSettings settings;
};

constexpr Shape kShapes[] = {
    {"sphere", kSpherical, 24, 12},
    {"cylinder", kCylindrical, 24, 12},
    {"dome", kSphericalDome, 24, 12, -1},
    {"disc", kAngularDome, 24, 12, -1},
    {"cube", kCubic, 6, 6},
    {"cross", kCrossDome, 6, 6, -1},
    {"plane", kPlanar, 8, 6},
    {"slide", kPlanarPerVertex, 8, 6},
    {"projector", kPerspective, 8, 6},
};

// Each texel has a shade of its own, which must be seen where its light comes from.
TEST_F(ImageLight, ComesFromWhereMirrorsShowIt) {
  for (const Shape& shape : kShapes) {
    for (const bool isTurned : {false, true}) {
      SCOPED_TRACE(testing::Message() << shape.name << (isTurned ? ", turned" : ""));
      const auto shadeOf = [&](int face, int column, int row) {
        return 1 + face * shape.width * shape.height + row * shape.width + column;
      };
      ImageSky sky(shape, [&](int face, int column, int row) { return shadeOf(face, column, row) % 251; });
      if (isTurned) sky.layer.transform = Turned();
      sky.layer.transform[3][2] = shape.projection <= kPlanarPerVertex || shape.projection == kPerspective;
      const MapDirections directions(sky.layer);
      for (int32_t face = 0; face < int32_t(sky.layer.image.faceCount); ++face) {
        for (int32_t i = 0; i < shape.width * shape.height; ++i) {
          const int32_t column = i % shape.width, row = i / shape.width;
          ASSERT_NEAR(sky.Seen(directions.At(face, column + 0.5, row + 0.5)),
                      shadeOf(face, column, row) % 251, 0.01f)
              << face << ": " << column << ", " << row;
        }
      }
    }
  }
}

TEST_F(ImageLight, OfOneTexelStaysOnIt) {
  for (const Shape& shape : kShapes) {
    SCOPED_TRACE(shape.name);
    ImageSky sky(shape, [](int face, int column, int row) { return face == 0 && column == 5 && row == 4; });
    sky.layer.transform = Turned();
    sky.layer.transform[3][2] = shape.projection <= kPlanarPerVertex || shape.projection == kPerspective;
    const HdriLight light = Cut(sky, 10);
    ASSERT_EQ(light.count, 1);
    const HdriLightSample& sample = light.samples[0];
    for (uint32_t i = 0; i < sample.directionCount; ++i) {
      EXPECT_GT(sky.Seen(sample.directions[i]), 0);
      EXPECT_GE(Vec3Dot(sample.directions[0], sample.directions[i]), sample.coneCosine);
    }
  }
}

TEST_F(ImageLight, LightsAllSidesAlikeUnderAPlainSky) {
  const ImageSky sky({"", kSpherical, 64, 32});
  const HdriLight light = Cut(sky, 300);
  EXPECT_GT(light.count, 200);
  EXPECT_NEAR(Sum(light), 256 * 64 * 32 * 2 / kPi, 256 * 64 * 0.2f);  // the mean cosine of a latitude
  for (const Vec3& way : {Vec3{0, 1, 0}, Vec3{0, -1, 0}, Vec3{0.6f, 0, 0.8f}, Vec3{-0.64f, 0.6f, -0.48f}}) {
    float sum = 0;
    for (int32_t i = 0; i < light.count; ++i) {
      const HdriLightSample& sample = light.samples[i];
      if (light.Reaches(sample, way)) sum += sample.color.green * Vec3Dot(way, sample.directions[0]);
    }
    EXPECT_NEAR(sum / light.overlapMaximum, 1, 0.05f);
  }
}

TEST_F(ImageLight, IsSharedByTheFacesAsTheyShine) {
  const struct {
    std::array<int, 6> litTexels;
    int64_t count;
    FaceEnergies::Shares expected;
  } cases[] = {
      {{3, 1}, 5, {3, 2}},
      {{3, 1}, 4, {3, 1}},
      {{3, 1}, 1, {1}},  // not to a dark face, nor to the weaker one
      {{8, 0, 0, 8, 8, 8}, 6, {1, 0, 0, 1, 2, 2}},
      {{}, 5, {}},
  };
  for (const auto& [litTexels, count, expected] : cases) {
    const ImageSky sky({"", kCubic, 4, 4}, [&](int face, int column, int row) {
      return 4 * row + column < litTexels[size_t(face)] ? 255 : 0;
    });
    FaceEnergies faces(sky.layer);
    ASSERT_TRUE(faces.Measure());
    EXPECT_EQ(faces.ShareLightsAmongFaces(count), expected) << count;
  }
}

TEST_F(ImageLight, IsAboveTheHorizon) {
  for (const Shape& shape :
       {Shape{"dome", kSphericalDome, 64, 32, 0.5f}, {"cross", kCrossDome, 32, 32, 0.5f}}) {
    SCOPED_TRACE(shape.name);
    const ImageSky sky(shape);
    const HdriLight light = Cut(sky, 200);
    EXPECT_GT(light.count, 100);
    float lowest = 1;
    for (int32_t i = 0; i < light.count; ++i) lowest = std::min(lowest, light.samples[i].directions[0].y);
    EXPECT_NEAR(lowest, 0.55f, 0.05f);
  }
}

TEST_F(ImageLight, NeedsNoLight) {
  const HdriLight light = Cut(ImageSky(kShapes[0], [](int, int, int) { return 0; }), 50);
  EXPECT_EQ(light.count, 0);
  EXPECT_EQ(light.overlapMaximum, 1);  // something to divide by
}

TEST_F(ImageLight, LeavesNothingBehindWithoutMemory) {
  const ImageSky sky(kShapes[4]);
  int failures = 0;
  for (uint64_t budget = 0;; budget += 256) {
    InitHeaps(budget + 1);
    HdriLight first{.count = 60}, second{.count = 20};
    HdriLight* const lights[] = {&first, &second};
    const bool isDone = SplitHdriIntoLights(sky.layer, settings, lights);
    const uint64_t blocks = HeapGetStats().blockCount;
    FreeAllHeaps();
    if (isDone) break;
    ++failures;
    ASSERT_EQ(blocks, 0u) << budget;
    ASSERT_TRUE(!first.samples && !second.samples);
  }
  EXPECT_GT(failures, 20);
}

TEST_F(ImageLight, MakesHighlightsWhereItIsMirrored) {
  const ImageSky sky({"", kSpherical, 360, 180},
                     [](int, int column, int row) { return column == 180 && row == 45; });
  const HdriLight light = Cut(sky, 1);
  ASSERT_EQ(light.count, 1);
  const Vec3 normal{0, 1, 0}, sun = light.samples[0].directions[0];
  GroupRec group;
  const auto highlightAt = [&](float degrees) {  // of an eye that looks past the reflection
    const float angle = std::atan2(sun.y, -sun.z) + degrees * kPi / 180;
    GlossyCone cone{.settings = &settings.highlights};
    Color3 color;
    if (!SetupGlossyCone(cone, group, {0, std::sin(angle), std::cos(angle)}, normal)) return -1.0f;
    light.Illuminate(light.samples[0], cone, {2, 2, 2}, color);
    return color.green;
  };
  EXPECT_EQ(highlightAt(0), -1);
  group.featureFlags = kFeatureSpecular;
  EXPECT_NEAR(highlightAt(0), 5 * sun.y, 0.3f);
  EXPECT_NEAR(highlightAt(3), 5 * sun.y * 0.8f, 0.4f);  // √(1 - (3° / 5°)²)
  EXPECT_EQ(highlightAt(7), 0);
  group.material.specularExponent = 20;  // three times as wide, and darker
  EXPECT_GT(highlightAt(7), 0);
  EXPECT_LT(highlightAt(0), 0.6f * sun.y);
  settings.highlights.coneScale = 0;
  EXPECT_EQ(highlightAt(0), -1);
}

}  // namespace
}  // namespace engine
