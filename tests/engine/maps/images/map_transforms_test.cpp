#include "engine/maps/images/map_transforms.h"

#include <cmath>
#include <numbers>

#include "engine/maps/images/map_image_loader.h"
#include "engine/maps/projections/reflection_projection.h"
#include "engine/maps/texels/map_coordinates.h"
#include "engine/runtime/vector_math.h"
#include "tests/engine/maps/images/map_runs.h"

namespace engine {
namespace {

// ---- Points with coordinates from -1 to 1, as colours ----

constexpr double kColorStep = 2.0 / 255;

ColorARGB ColorOfPoint(const Point& point) {
  const auto byte = [](double value) { return uint8_t(std::lround((value + 1) / kColorStep)); };
  return {255, byte(point.x), byte(point.y), byte(point.z)};
}

double Distance(const Point& a, const Point& b) { return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z); }

class MapTransformsTest : public MapRuns {
 protected:
  MapLayerRec LayerOf(const std::string& name, int32_t projection) const {
    MapLayerRec layer;
    layer.projection = projection;
    layer.image = ImageOf(name);
    return layer;
  }

  MapLayerRec LoadLayer(const std::string& name, int32_t projection) {
    MapLayerRec layer = LayerOf(name, projection);
    TrtnFindCachedMap(layer.image, &layer);
    TrtnLoadLayerImage(layer);
    EXPECT_EQ(Error(), "");
    return layer;
  }

  static Point PointAt(const MapLayerRec& layer, int x, int y, int face = 0) {
    const std::vector<int> texel = Texel(layer.image, x, y, face);
    return {texel[1] * kColorStep - 1, texel[2] * kColorStep - 1, texel[3] * kColorStep - 1};
  }
};

// ---- Angular maps ----

TEST_F(MapTransformsTest, AnAngularMapShowsEveryDirectionAtItsLongitudeAndLatitude) {
  constexpr int kSize = 512;
  Write("ball.img", kSize, kSize, [](int x, int y) {
    const double right = (x + 0.5) / kSize * 2 - 1, up = 1 - (y + 0.5) / kSize * 2;
    const double radius = std::hypot(right, up), angle = radius * std::numbers::pi;
    return ColorOfPoint({std::sin(angle) * right / radius, std::sin(angle) * up / radius, std::cos(angle)});
  });
  const MapLayerRec layer = LoadLayer("ball.img", kAngularDome);
  ASSERT_EQ(layer.image.imageRect, (Rect{0, 0, 320, 640, 640, 320}));

  // A texel is at most one off in x and in y.
  constexpr double kTolerance = std::numbers::sqrt2 * 2 * std::numbers::pi / kSize + kColorStep;
  for (int y = 0; y < 320; ++y) {
    for (int x = 0; x < 640; ++x) {
      const double latitude = (0.5 - y / 319.0) * std::numbers::pi;
      const double longitude = (x / 640.0 - 0.5) * 2 * std::numbers::pi;
      const Point direction{std::sin(longitude) * std::cos(latitude), std::sin(latitude),
                            std::cos(longitude) * std::cos(latitude)};
      ASSERT_LT(Distance(PointAt(layer, x, y), direction), kTolerance) << x << ' ' << y;
    }
  }
}

// ---- Vertical crosses ----

// The squares of a paper cross that is folded to a cube around the viewer, who looks along -z.
struct Square {
  Point middle, right, down;
};
constexpr Square kMiddleColumn[] = {{{0, 1, 0}, {1, 0, 0}, {0, 0, -1}},
                                    {{0, 0, -1}, {1, 0, 0}, {0, -1, 0}},
                                    {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}},
                                    {{0, 0, 1}, {1, 0, 0}, {0, 1, 0}}};
constexpr Square kLeftArm{{-1, 0, 0}, {0, 0, -1}, {0, -1, 0}}, kRightArm{{1, 0, 0}, {0, 0, 1}, {0, -1, 0}};

class CrossTest : public MapTransformsTest {
 protected:
  static constexpr int kSide = 70;  // several tiles
  static constexpr double kTexel = 2.0 / kSide;

  // Every texel holds the place where it comes to lie on the cube.
  CrossTest() {
    Write("cross.img", 3 * kSide, 4 * kSide, [](int x, int y) {
      const int column = x / kSide;
      const Square& square = column == 0 ? kLeftArm : column == 1 ? kMiddleColumn[y / kSide] : kRightArm;
      const double right = (x % kSide + 0.5) * kTexel - 1, down = (y % kSide + 0.5) * kTexel - 1;
      const auto coordinate = [&](double Point::*axis) {
        return square.middle.*axis + right * square.right.*axis + down * square.down.*axis;
      };
      return ColorOfPoint({coordinate(&Point::x), coordinate(&Point::y), coordinate(&Point::z)});
    });
    layer = LoadLayer("cross.img", kCrossDome);
  }

  MapLayerRec layer;
};

TEST_F(CrossTest, EveryDirectionFindsItsTexel) {
  layer.scale = {1, 1, 1};
  for (int face = 0; face < 6; ++face) {
    for (int y = 0; y < kSide; ++y) {
      for (int x = 0; x < kSide; ++x) {
        Vec3 coords;
        Vec3FromPoint(coords, PointAt(layer, x, y, face));
        TrtnCubeFaceCoords(layer, face, coords);
        ASSERT_NEAR(coords.x, (x + 0.5) * kTexel - 1, kColorStep) << face << ' ' << x << ' ' << y;
        ASSERT_NEAR(coords.y, 1 - (y + 0.5) * kTexel, kColorStep) << face << ' ' << x << ' ' << y;
      }
    }
  }
}

TEST_F(CrossTest, FacesJoinAtTheirEdges) {
  const auto place = [&](int32_t face, int32_t x, int32_t y) {
    EXPECT_TRUE(CubeTexelAddress(layer.image, face, x, y));
    return PointAt(layer, x, y, face);
  };
  // From half a texel before the edge to half a texel behind it, around the corner.
  constexpr double kStep = kTexel / std::numbers::sqrt2 + kColorStep;
  constexpr int kLast = kSide - 1;
  for (int face = 0; face < 6; ++face) {
    for (int i = 0; i < kSide; ++i) {
      EXPECT_LT(Distance(place(face, 0, i), place(face, -1, i)), kStep) << face << " left " << i;
      EXPECT_LT(Distance(place(face, kLast, i), place(face, kSide, i)), kStep) << face << " right " << i;
      EXPECT_LT(Distance(place(face, i, 0), place(face, i, -1)), kStep) << face << " below " << i;
      EXPECT_LT(Distance(place(face, i, kLast), place(face, i, kSide)), kStep) << face << " above " << i;
    }
  }
}

// ---- Sizes and palettes ----

TEST_F(MapTransformsTest, EveryImageHasAConvertedForm) {
  const struct {
    int32_t projection, width, height, convertedWidth, convertedHeight;
  } cases[] = {
      {kAngularDome, 1, 1, 16, 8},       {kAngularDome, 40, 20, 48, 24}, {kCrossDome, 768, 1024, 256, 256},
      {kCrossDome, 700, 1024, 233, 233}, {kCrossDome, 1, 1, 1, 1},       {kCrossDome, 2, 9, 1, 1},
  };
  for (const auto& test : cases) {
    const std::string name = std::to_string(test.width) + std::to_string(test.projection) + ".img";
    Write(name, test.width, test.height, [](int, int) { return ColorARGB{255, 1, 2, 3}; });
    const MapLayerRec layer = LoadLayer(name, test.projection);
    EXPECT_EQ(layer.image.width, test.convertedWidth) << name;
    EXPECT_EQ(layer.image.height, test.convertedHeight) << name;
    const int last = layer.image.faceCount - 1;
    EXPECT_EQ(Texel(layer.image, 0, test.convertedHeight - 1, last), (std::vector<int>{255, 1, 2, 3}))
        << name;
  }
}

TEST_F(MapTransformsTest, ConvertedMapsKeepTheirColorsIntoLaterRuns) {
  Write(
      "grey.img", 30, 40,
      [](int, int) {
        return ColorARGB{255, 128, 128, 128};
      },
      8);
  for (int i = 0; i < 2; ++i) {
    for (const int32_t projection : {kAngularDome, kCrossDome}) {
      const MapLayerRec layer = LoadLayer("grey.img", projection);
      ASSERT_EQ(layer.image.depthCode, 8u);
      for (int face = 0; face < int(layer.image.faceCount); ++face) {
        const int index = Texel(layer.image, 2, 2, face)[0];
        EXPECT_NEAR(layer.image.palettes[face][index].color.green, 128.0 / 255, 0.01) << face;
      }
    }
    NextRun();
  }
}

// ---- One file for several projections ----

struct Form {
  uint32_t faceCount;
  int32_t width, height;
};

// Of a cross of 48 × 64 texels.
Form FormFor(int32_t projection) {
  if (projection == kAngularDome) return {1, 80, 40};
  if (projection == kCrossDome) return {6, 16, 16};
  return {projection == kCubic ? 6u : 1u, 48, 64};
}

TEST_F(MapTransformsTest, EveryProjectionGetsItsFormOfAFile) {
  Write("sky.img", 48, 64, [](int, int) { return ColorARGB{255, 1, 2, 3}; });
  // As in a frame, which looks all layers up before it loads them; how many had to be read.
  const auto useAll = [&](const std::vector<int32_t>& projections) {
    std::vector<MapLayerRec> layers;
    int readCount = 0;
    for (const int32_t projection : projections) {
      MapLayerRec& layer = layers.emplace_back(LayerOf("sky.img", projection));
      if (projection == kCubic) layer.image.faceCount = 6;
      TrtnFindCachedMap(layer.image, &layer);
    }
    for (MapLayerRec& layer : layers) readCount += TrtnLoadLayerImage(layer);
    for (const MapLayerRec& layer : layers) {
      const Form form = FormFor(layer.projection);
      EXPECT_EQ(layer.image.faceCount, form.faceCount) << layer.projection;
      EXPECT_EQ(layer.image.width, form.width) << layer.projection;
      EXPECT_EQ(layer.image.height, form.height) << layer.projection;
      for (int face = 0; face < int(form.faceCount); ++face) {
        EXPECT_EQ(Texel(layer.image, form.width - 1, form.height - 1, face),
                  (std::vector<int>{255, 1, 2, 3}));
      }
    }
    return readCount;
  };
  EXPECT_EQ(useAll({kCrossDome, kAngularDome, kPlanar, kCrossDome, kCubic, kAngularDome}), 2);
  EXPECT_EQ(pageDirectory.maps.count, 4u);
  NextFrame();
  EXPECT_EQ(useAll({kPlanar, kCubic, kAngularDome, kCrossDome}), 0);

  NextRun();
  EXPECT_EQ(useAll({kCrossDome, kAngularDome}), 0);
  EXPECT_EQ(useAll({kCubic, kPlanar, kAngularDome, kCrossDome}), 0);
  EXPECT_EQ(pageDirectory.maps.count, 4u);
}

}  // namespace
}  // namespace engine
