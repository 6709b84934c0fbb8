// A whole scene, to begin with. Writes "first_scene.pxq" into the current folder.
#include <filesystem>
#include <fstream>

#include "examples/models.h"
#include "examples/shapes.h"

using namespace scene_writer;

int main() {
  Models models("first_scene.geo");
  models.Add(shapes::Block({30, 0.2, 30}, {205, 196, 180}), {.specular = {}}, At({0, -0.1, 0}));
  models.Add(shapes::Block({1.4, 1.4, 1.4}, {235, 120, 40}), {}, TurnedAboutY(0.5) * At({-1.3, 0.7, 1}));
  models.Add(shapes::Sphere(1, 96, {40, 70, 110}),
             {.reflectivity = {150, 150, 150}, .tracesReflections = true}, At({0.9, 1, 0}));

  Frame frame = StillFrame(Facing({-1, 3, -8}, {0, 0.8, 0}), 1.9);
  frame.lights = {{.placement = Facing({-4, 6, -4}, {0, 0, 0}), .rayShadows = RayShadows{}},
                  {.kind = Light::ambient, .intensity = 0.3f}};
  frame.settings.quality |= kSkyGradient;
  frame.environment.sky = {.horizon = {225, 232, 240}, .pole = {70, 120, 190}};
  frame.groups = models.groups;

  std::ofstream("first_scene.geo") << models.Geometry();
  std::ofstream("first_scene.pxq")
      << JobOf("first_scene.png", frame).Compose(std::filesystem::current_path());
}
