#include "examples/shapes.h"
#include "tests/engine/pictures/picture_of.h"

// What rays see of a small figure with tens of thousands of facets, whatever the tree has to cope with.
namespace {

constexpr double kGround = 20;

class RaysShowAFigure : public PictureOf {
 protected:
  RaysShowAFigure() {
    frame.settings.quality = kRayTraced | kTransparency;
    frame.camera.placement = Facing({0.1, 0.3, -0.45}, {0, 0.05, 0});
    frame.camera.projection = {.scale = 1.8 * kSize, .y = -1};
    frame.lights = {{.placement = Facing({-3, 4, -2}, {}), .rayShadows = RayShadows()}};
  }

  // On a ground that mirrors it and takes its shadow.
  Picture RenderOn(double groundSize, uint64_t memoryBudget = 0) {
    frame.groups.clear();
    Add(Figure(), Surface{.specular = {}});
    Add(Square(groundSize, 0, kWhite),
        Surface{.specular = {}, .reflectivity = {99, 99, 99}, .tracesReflections = true});
    frame.groups.back().placement = TurnedAboutX(std::acos(0));
    const EngineRun run =
        Run(Pictures::png, [=](InterfaceRec& record) { record.memoryBudget = memoryBudget; });
    EXPECT_EQ(run.error, "") << run.message;
    return run.error.empty() ? ReadPng(folder / "out") : Picture();
  }

 private:
  // A wrinkled ball that stands 0.14 high.
  static Mesh Figure() {
    Mesh figure = shapes::Sphere(0.07, 170, {220, 60, 20});
    figure.normals.clear();
    for (Vector& v : figure.vertices) {
      v = (1 + 0.08 * std::sin(120 * v.x + 80 * v.y) * std::sin(100 * v.z)) * v + Vector{0, 0.07, 0};
    }
    return figure;
  }
};

// Rounding may move an edge across the middle of a pixel.
void ExpectAlike(const Picture& picture, const Picture& expected) {
  ASSERT_EQ(picture.pixels.size(), expected.pixels.size());
  const auto differs = [](const ColorARGB& a, const ColorARGB& b) {
    return std::abs(a.red - b.red) > 2 || std::abs(a.green - b.green) > 2 || std::abs(a.blue - b.blue) > 2;
  };
  int different = 0;
  for (size_t i = 0; i < picture.pixels.size(); ++i) {
    different += differs(picture.pixels[i], expected.pixels[i]);
  }
  EXPECT_LE(different, 5);
}

}  // namespace

TEST_F(RaysShowAFigure, WithLittleMemory) {
  const Picture expected = RenderOn(kGround);
  for (const uint64_t megabytes : {14, 16}) {
    SCOPED_TRACE(megabytes);
    ExpectAlike(RenderOn(kGround, megabytes << 20), expected);
  }
}

TEST_F(RaysShowAFigure, OnAVastGround) { ExpectAlike(RenderOn(2e6), RenderOn(kGround)); }
