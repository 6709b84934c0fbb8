#include <algorithm>
#include <cmath>
#include <numbers>

#include "examples/shapes.h"
#include "tests/engine/pictures/picture_of.h"

// A ball on a floor before a red wall, lit by photons alone.
namespace {

class BakedPicture : public PictureOf {
 protected:
  BakedPicture() {
    frame.settings.quality = kRayTraced;
    frame.camera.projection.y = -1;
    Add(Net(kWhite), Surface{.specular = {}});
    frame.groups.back().placement = At({0, -1, 6});
    Add(Net({255, 60, 60}), Surface{.specular = {}});
    frame.groups.back().placement = TurnedAboutX(std::numbers::pi / 2) * At({0, 0, 9});
    Add(shapes::Sphere(0.8, 48, kWhite), Surface{.specular = {}});
    frame.groups.back().placement = At({0, -0.2, 6});
    frame.lights = {{.kind = Light::point,
                     .placement = At({-2, 2.5, 4}),
                     .photons = Photons{.thousands = 300,
                                        .referenceDistance = 3,
                                        .directRadius = 0.3f,
                                        .otherRadius = 0.5f,
                                        .replaceDirectLight = true},
                     .bakedMesh = BakedMesh{.leastDistance = 0.1f}}};
  }

  // Fine enough to show light at its vertices.
  static Mesh Net(Color color) {
    constexpr uint32_t kSide = 61;
    Mesh mesh;
    for (uint32_t i = 0; i < kSide * kSide; ++i) {
      mesh.vertices.push_back({0.2 * (i % kSide) - 6, 0, 0.2 * (i / kSide) - 6});
      if (i % kSide == 0 || i < kSide) continue;
      mesh.facets.push_back({.color = color, .corners = {i - kSide, i - kSide + 1, i + 1, i}});
    }
    return mesh;
  }

  Picture With(Photons::Baking baking, const char* file = nullptr) {
    frame.lights[0].photons->baking = baking;
    frame.lights[0].photons->file.reset();
    if (file) frame.lights[0].photons->file = file;
    return Render();
  }

  static double Difference(const Picture& a, const Picture& b) {
    double sum = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i) {
      sum += std::abs(a.pixels[i].red - b.pixels[i].red) + std::abs(a.pixels[i].blue - b.pixels[i].blue);
    }
    return sum / 2 / double(a.pixels.size());
  }
};

TEST_F(BakedPicture, LooksAsPhotonsThemselvesDo) {
  const Picture plain = With(Photons::notBaked);
  EXPECT_GT(plain.At(16, 30).red, 60);
  for (const Photons::Baking baking : {Photons::atVertices, Photons::onFacets}) {
    EXPECT_LT(Difference(With(baking), plain), 4) << baking;
  }
}

// Vertices keep the light of one side. The near end of this wall is folded, and shows its back.
TEST_F(BakedPicture, ShowsTheSideThatTheCameraSeesMostOf) {
  Mesh wall;
  for (const auto& [x, z] : {std::pair{-1, 4}, {-4, 8}, {4, 8}}) {
    for (const int y : {-3, 3}) wall.vertices.push_back({double(x), double(y), double(z)});
  }
  wall.facets = {{.color = kWhite, .corners = {1, 3, 4, 2}}, {.color = kWhite, .corners = {3, 5, 6, 4}}};
  frame.groups.clear();
  Add(wall, Surface{.specular = {}});
  frame.lights[0].placement = At({2, 0, 5});
  frame.lights[0].intensity = 3;
  EXPECT_GT(With(Photons::atVertices).At(25, 16).red, 40);
}

TEST_F(BakedPicture, IsTheSameFromTheFileOfAnEarlierFrame) {
  for (const auto& [baking, name] :
       {std::pair{Photons::atVertices, "vertices.phm"}, {Photons::onFacets, "facets.phm"}}) {
    const Picture baked = With(baking, name);
    const std::string file = folder.Read(name);
    ASSERT_GT(file.size(), 10'000);
    EXPECT_EQ(Difference(With(baking, name), baked), 0) << name;

    // The light itself is no longer asked.
    frame.lights[0].photons->referenceDistance *= 2;
    EXPECT_EQ(Difference(With(baking, name), baked), 0) << name;
    frame.lights[0].photons->referenceDistance /= 2;
    EXPECT_TRUE(folder.Read(name) == file);
  }
}

TEST_F(BakedPicture, AddsUpTheLampsOfBothKinds) {
  frame.lights[0].intensity = 0.5f;
  frame.lights.push_back(frame.lights[0]);
  const Picture plain = With(Photons::notBaked);
  frame.lights[1].photons->baking = Photons::atVertices;
  EXPECT_LT(Difference(With(Photons::onFacets), plain), 4);
}

}  // namespace
