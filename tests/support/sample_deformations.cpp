#include "tests/support/sample_deformations.h"

namespace test_support {

using namespace scene_writer;

static Path SamplePath(int segments) {
  Path path;
  for (int i = 0; i <= segments; ++i) {
    const Vector place = {double(i % 2), double(i), 0};
    path.ends.push_back(
        {place, place + Vector{0, 0, 1}, place - Vector{0, 0.3, 0.1}, place + Vector{0, 0.3, 0.1}});
  }
  return path;
}

// Four in a row, each moved to the side.
static std::vector<Bone> SampleBones(uint32_t vertexCount) {
  std::vector<Bone> bones;
  for (const double x : {0.0, 0.3, 0.6, 0.9}) {
    bones.push_back({.atRest = At({x, 0, 0}),
                     .now = TurnedAboutX(x) * At({x, x, 0}),
                     .length = 1,
                     .envelope = Bone::Envelope{0.2, 1.5},
                     .vertexBytes = std::string(vertexCount, '\x80')});
  }
  return bones;
}

static WeighedSkin SampleSkin(uint32_t vertexCount) {
  WeighedSkin skin;
  for (const Bone& bone : SampleBones(vertexCount)) {
    skin.bones.push_back({.move = bone.now, .weights = {}, .vertexBytes = bone.vertexBytes});
    for (uint32_t vertex = 0; vertex < vertexCount; ++vertex)
      skin.bones.back().weights.push_back({vertex, 1});
  }
  return skin;
}

std::vector<NamedDeformation> EveryDeformation(uint32_t vertexCount) {
  const auto bones = SampleBones(vertexCount);
  const struct {
    const char* name;
    DeformerShape shape;
  } shapes[] = {{"scale", Scale()},
                {"tilt", Tilt()},
                {"twist", Twist()},
                {"taper", Taper()},
                {"bend", Bend()},
                {"bulge", Bulge()},
                {"wave", Wave()},
                {"ring_wave", RingWave()},
                {"box_warp", BoxWarp{{0, 0, 0}, {2, 2, 2}, At({0.1, 0, 0}), 0.5}},
                {"path", SamplePath(1)},
                {"long_path", SamplePath(4)},
                {"bones", Bones{bones}},
                {"ripple", Ripple{2, 0.1, 0.2, 0.1}},
                {"rough", Rough{.octaves = 3}}};
  std::vector<NamedDeformation> all;
  for (const auto& [name, shape] : shapes) {
    all.push_back({name, {.regions = {{{0, 0, 0}, {1, 1, 1}, {{.shape = shape, .amount = 40}}}}}});
  }
  all.push_back({"weighed_skin", {.regions = {}, .skins = {SampleSkin(vertexCount)}}});
  all.push_back({"envelope_skin", {.regions = {}, .skins = {EnvelopeSkin{bones}}}});
  return all;
}

}  // namespace test_support
