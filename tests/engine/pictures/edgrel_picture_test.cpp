#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "examples/scene_writer/plugin_settings.h"
#include "examples/shapes.h"
#include "tests/engine/pictures/picture_of.h"

// Edgrel in whole pictures, loaded from where people have it. Each pixel must show what a ray through it
// meets: a block whose edges get another colour and bend the light, the nearer the more.
namespace {

constexpr Color kSurface{200, 100, 50}, kEdge{40, 250, 150};

// What the scene says of a block with sides of 2, before it is placed.
struct Bevels {
  double width = 0.5;
  bool isColored = true, bendsNormals = true;
  double limit = 1e6;
};

std::string Parameters(const Bevels& bevels) {
  EdgrelSettings settings = {.edgeWidth = float(bevels.width),
                             .cornerWidth = float(bevels.width),
                             .bendsNormals = bevels.bendsNormals,
                             .normalLimit = float(bevels.limit)};
  if (bevels.isColored) settings.color = kEdge;
  return StoredSettings(settings);
}

// Each side has vertices of its own, with its normal.
Mesh Block() {
  Mesh mesh;
  const Vector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (int i = 0; i < 3; ++i) {
    for (const double side : {-1, 1}) {
      const Vector normal = side * axes[i], right = axes[(i + 1) % 3], up = side * axes[(i + 2) % 3];
      const auto first = uint32_t(mesh.vertices.size());
      for (const Vector& corner : {-1 * right - up, right - up, right + up, up - right}) {
        mesh.vertices.push_back(normal + corner);
        mesh.normals.push_back(normal);
      }
      mesh.facets.push_back({kSurface, {first + 1, first + 2, first + 3, first + 4}});
    }
  }
  return mesh;
}

struct Ray {
  Vector origin, direction;
};

struct Seen {
  double distance = HUGE_VAL;
  double closeness = 0;  // to the edges
  Vector normal;
  double turn = 0;  // of the normal towards the eye
};

// The placement may scale or mirror, but not shear.
Seen LookAtBlock(const Ray& ray, const Placement& place, double width) {
  const Vector axes[] = {place.x, place.y, place.z};
  const double size = Length(place.x);
  Seen seen;
  for (int i = 0; i < 3; ++i) {
    for (const double side : {-1, 1}) {
      const Vector normal = Unit(side * axes[i]);
      const double speed = Dot(ray.direction, normal);
      if (speed >= 0) continue;
      const double distance = (size - Dot(ray.origin - place.origin, normal)) / speed;
      const Vector at = ray.origin + distance * ray.direction - place.origin;
      Seen here{.distance = distance, .normal = {}};
      double rest = size;
      for (int k = 1; k < 3; ++k) {
        for (const double other : {-1, 1}) {
          const Vector neighbor = Unit(other * axes[(i + k) % 3]);
          const double toEdge = size - Dot(at, neighbor), closeness = 1 - toEdge / width;
          rest = std::min(rest, toEdge);
          if (closeness <= 0) continue;
          here.closeness = std::max(here.closeness, closeness);
          here.normal = here.normal + closeness * Unit(normal + neighbor);
        }
      }
      if (rest < 0 || distance <= 0 || distance > seen.distance) continue;
      const Vector bent = here.closeness > 0 ? Unit(here.normal) : normal;
      here.normal = Unit(here.closeness * bent + (1 - here.closeness) * normal);
      here.turn = -Dot(Unit(ray.direction), here.normal);
      seen = here;
    }
  }
  return seen;
}

class EdgrelPicture : public PictureOf {
 protected:
  EdgrelPicture() {
    frame.settings.width = frame.settings.height = kPixels;
    frame.camera.projection.scale = kPixels;
  }

  Group& AddBlock(const Placement& place, const Bevels& bevels) {
    Add(Block(), Surface{.specular = {}});
    Group& group = frame.groups.back();
    group.info |= kVertexNormals;
    group.placement = place;
    group.shaders = {{.library = {PROGRAM_FOLDER "/Zq Shaders/Edgrel.shd", FileName::shader},
                      .parameters = Parameters(bevels)}};
    return group;
  }

  // `look` answers what a ray of the camera meets.
  template <class Look>
  void ExpectPicture(const Look& look, const Bevels& bevels) {
    frame.lights = {{.placement = Facing({}, light)}};
    const Picture picture = Render();
    ASSERT_EQ(picture.width, kPixels);
    int bevelled = 0;
    for (int row = 0; row < kPixels; ++row) {
      for (int column = 0; column < kPixels; ++column) {
        const auto seenAt = [&](double x, double y) {
          const Ray ray{{}, {(column + x - kPixels / 2) / kPixels, (row + y - kPixels / 2) / kPixels, 1}};
          const Placement camera = frame.camera.placement.value_or(Placement());
          return look(Ray{camera.origin, camera.Turn(ray.direction)});
        };
        const Seen seen = seenAt(0, 0);
        // Pixels on an outline or across an edge may show either side. What turns away from the eye is
        // limited.
        bool isClear = seen.distance < HUGE_VAL && seen.turn > 0.05;
        for (const double x : {-0.6, 0.6}) {
          for (const double y : {-0.6, 0.6}) {
            const Seen near = seenAt(x, y);
            isClear = isClear && near.distance < HUGE_VAL &&
                      std::abs(near.closeness - seen.closeness) < 0.5 && Dot(near.normal, seen.normal) > 0.9;
          }
        }
        if (!isClear) continue;
        bevelled += seen.closeness > 0;
        const double share = bevels.isColored ? seen.closeness : 0;
        const double brightness = std::max(-Dot(seen.normal, light), 0.0);
        const engine::ColorARGB& color = picture.At(column, row);
        const auto mix = [&](uint8_t from, uint8_t to) { return brightness * (from + share * (to - from)); };
        ASSERT_NEAR(color.red, mix(kSurface.red, kEdge.red), 2) << column << ", " << row;
        ASSERT_NEAR(color.green, mix(kSurface.green, kEdge.green), 2) << column << ", " << row;
        ASSERT_NEAR(color.blue, mix(kSurface.blue, kEdge.blue), 2) << column << ", " << row;
      }
    }
    EXPECT_GT(bevelled, 200);
  }

  static constexpr int kPixels = 65;
  Vector light = Unit({0.3, 0.2, 1});
};

}  // namespace

TEST_F(EdgrelPicture, ShowsTheSameBevelsWhereverTheBlockStands) {
  const Placement turned = TurnedAboutX(0.6) * TurnedAboutY(0.5) * At({0.1, -0.2, 4});
  const struct {
    const char* name;
    Placement place, camera = {};
  } cases[] = {{"in front of the camera", At({0, 0, 3.5})},
               {"turned", turned},
               {"seen from elsewhere", turned, TurnedAboutY(-0.4) * At({2, 0.5, 0.3})},
               {"larger", Scaled(3) * TurnedAboutX(0.4) * At({0, 0, 11})},
               {"mirrored", Placement{{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}} * turned}};
  for (const uint32_t level : {kSmooth, kRayTraced}) {
    for (const auto& [name, place, camera] : cases) {
      SCOPED_TRACE(std::string(name) + (level == kSmooth ? "" : ", ray traced"));
      frame.settings.quality = level;
      frame.camera.placement = camera;
      frame.groups.clear();
      const Bevels bevels;
      AddBlock(place, bevels);
      ExpectPicture([&](const Ray& ray) { return LookAtBlock(ray, place, bevels.width); }, bevels);
    }
  }
}

// Others store the same body in their own ways.
TEST_F(EdgrelPicture, ShowsTheSameBevelsHoweverTheMeshIsStored) {
  const Mesh block = Block();
  Mesh backwards = block, turnedOver = block, triangles = block, split = block;
  std::ranges::reverse(backwards.facets);
  triangles.facets.clear();
  for (size_t i = 0; i < block.facets.size(); ++i) {
    const auto& [a, b, c, d] = block.facets[i].corners;
    turnedOver.facets[i].corners = {c, b, a, d};
    triangles.facets.push_back({kSurface, {a, b, c}});
    triangles.facets.push_back({kSurface, {c, d, a}});
    split.facets[i].split = uint8_t(1 + i % 2);
  }
  const Placement place = TurnedAboutX(0.6) * TurnedAboutY(0.5) * At({0.1, -0.2, 4});
  const struct {
    const char* name;
    const Mesh& mesh;
  } cases[] = {
      {"backwards", backwards}, {"turned over", turnedOver}, {"triangles", triangles}, {"split", split}};
  for (const uint32_t level : {kSmooth, kRayTraced}) {
    for (const auto& [name, mesh] : cases) {
      SCOPED_TRACE(std::string(name) + (level == kSmooth ? "" : ", ray traced"));
      frame.settings.quality = level;
      frame.groups.clear();
      AddBlock(place, {}).formOffset = geometry.Add(mesh);
      ExpectPicture([&](const Ray& ray) { return LookAtBlock(ray, place, Bevels().width); }, {});
    }
  }
}

TEST_F(EdgrelPicture, ShowsBevelsInAMirror) {
  constexpr double kMirror = 3;
  const Bevels bevels;
  const Placement place = TurnedAboutX(0.6) * TurnedAboutY(0.5) * At({0.1, -0.2, -2});
  frame.settings.quality = kRayTraced;
  light.z = -light.z;  // from the mirror's side
  AddBlock(place, bevels);
  Add(Square(5, kMirror, {}), Surface{.specular = {}, .reflectivity = kWhite, .tracesReflections = true});
  ExpectPicture(
      [&](const Ray& ray) {
        const auto [x, y, z] = ray.direction;
        return LookAtBlock({kMirror / z * ray.direction, {x, y, -z}}, place, bevels.width);
      },
      bevels);
}

TEST_F(EdgrelPicture, GivesEachGroupItsOwnBevels) {
  const Placement places[] = {TurnedAboutY(0.5) * At({-1.3, 0, 5}), TurnedAboutX(0.6) * At({1.3, 0, 5})};
  const Bevels bevels[] = {{.width = 0.3}, {.width = 0.8}};
  for (int i = 0; i < 2; ++i) AddBlock(places[i], bevels[i]);
  ExpectPicture(
      [&](const Ray& ray) {
        const Seen left = LookAtBlock(ray, places[0], bevels[0].width);
        const Seen right = LookAtBlock(ray, places[1], bevels[1].width);
        return left.distance < right.distance ? left : right;
      },
      {});
}

// What a frame knows of its geometry must not reach the next one.
TEST_F(EdgrelPicture, ShowsEachFrameAsItIsAlone) {
  std::vector<Frame> frames;
  std::vector<Picture> alone;
  frame.lights = {{.placement = Facing({}, light)}};
  for (const double turn : {0.0, 0.5, 1.0}) {
    frame.groups.clear();
    AddBlock(TurnedAboutY(turn) * At({0, 0, 4}), {});
    frames.push_back(frame);
    alone.push_back(Render());
  }
  EXPECT_NE(alone[0].pixels, alone[1].pixels);

  ControlFile job;
  job.pictures = Pictures::png;
  job.Init({.frameCount = uint32_t(frames.size()), .output = "0"});
  for (size_t i = 0; i < frames.size(); ++i) job.Main(std::to_string(i), frames[i]);
  job.Quit();
  const EngineRun run = RunEngine(folder, job.Compose());
  EXPECT_EQ(run.error, "") << run.message;
  for (size_t i = 0; i < frames.size(); ++i)
    EXPECT_EQ(ReadPng(folder / std::to_string(i)).pixels, alone[i].pixels);
}

TEST_F(EdgrelPicture, LeavesASmoothBallByteForByte) {
  Mesh ball = shapes::Sphere(0.9, 16, kSurface);
  std::ranges::transform(ball.vertices, ball.normals.begin(), Unit);
  for (const uint32_t level : {kSmooth, kRayTraced}) {
    frame.settings.quality = level;
    frame.groups.clear();
    Group& group = AddBlock(At({0, 0, 3}), {.width = 10});
    group.formOffset = geometry.Add(ball);
    const Picture shaded = Render();
    group.shaders.clear();
    EXPECT_EQ(Render().pixels, shaded.pixels);
  }
}

// Parameters that no program would store end in some picture.
TEST_F(EdgrelPicture, SurvivesNumbersThatAreNone) {
  for (const double none : {std::nan(""), HUGE_VAL, -HUGE_VAL, -1.0}) {
    for (const Bevels& bevels : {Bevels{.width = none}, {.limit = none}}) {
      frame.groups.clear();
      AddBlock(TurnedAboutY(0.5) * At({0, 0, 4}), bevels);
      Render();
    }
  }
}
