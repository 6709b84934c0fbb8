#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "engine/lighting/photons/photon_tree.h"
#include "tests/engine/lighting/photons/landed_photons.h"

#if __has_include(<nanoflann.hpp>)
#include <nanoflann.hpp>
#endif

namespace engine {
namespace {

// A lamp in the middle of a room, whose photons lie on the walls, and places there, one beside the other as
// in a picture. A place finds so many photons.
class Room : public LandedPhotons {
 public:
  explicit Room(benchmark::State& state) {
    light.intensity = 1;
    LightPhotonSettings& settings = AddLamp(light);
    settings.count = 1'000'000;
    const double density = settings.count / (4 * std::numbers::pi * 100);
    std::ranges::fill(settings.radius, float(std::sqrt(double(state.range(0)) / density / std::numbers::pi)));
    for (int i = 0; i < settings.count; ++i) {
      const Vec3 way = Direction(-1);
      const float most = std::max({std::fabs(way.x), std::fabs(way.y), std::fabs(way.z)});
      const auto wall = [=](float part) { return std::fabs(part) == most ? std::copysign(-1.0f, part) : 0; };
      const float scale = 10 / most;
      Land(light, {way.x * scale, way.y * scale, way.z * scale}, way,
           {wall(way.x), wall(way.y), wall(way.z)});
    }
  }

  Vec3 NextPlace() {
    next = (next + 1) % (kSide * kSide);
    return {float(next % kSide) / kSide * 18 - 9, float(next / kSide) / kSide * 18 - 9, 10};
  }

  LightRec light;

 private:
  static constexpr int kSide = 500;
  int next = 0;
};

void BuildTree(benchmark::State& state) {
  Room room(state);
  std::vector<Photon> photons(photonMap.photons.begin(), photonMap.photons.end());
  for (auto _ : state) {
    photonMap.photons.Reserve(int64_t(photons.size()));
    std::ranges::copy(photons, photonMap.photons.items);
    photonMap.photons.count = int64_t(photons.size());
    PhmpBalanceKdTree();
  }
}
BENCHMARK(BuildTree)->Arg(1)->Unit(benchmark::kMillisecond);

void EstimateLight(benchmark::State& state) {
  Room room(state);
  PhmpBalanceKdTree();
  for (auto _ : state) {
    benchmark::DoNotOptimize(PhmpEstimateAt(0, room.NextPlace(), {0, 0, -1}, PhotonSides::front));
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(EstimateLight)->ArgName("photons")->Arg(20)->Arg(100)->Arg(500)->Arg(2000);

// Only finds the photons.
void FindPhotons(benchmark::State& state) {
  Room room(state);
  PhmpBalanceKdTree();
  const float radius = photonMap.lights[0].radius[0], reach = radius * radius;
  std::vector<std::pair<uint32_t, float>> found;
  for (auto _ : state) {
    found.clear();
    const Vec3 place = room.NextPlace();
    auto keep = [&](const PhotonColumns& photons) {
      for (int64_t i = 0; i < photons.Count(); i += 4) {
        const Floats x = place.x - photons.Four(PhotonColumns::x, i),
                     y = place.y - photons.Four(PhotonColumns::y, i),
                     z = place.z - photons.Four(PhotonColumns::z, i);
        const Floats distances = x * x + y * y + z * z;
        const auto powers = Ints(photons.Four(PhotonColumns::power, i));
        for (int lane = 0; lane < 4 && i + lane < photons.Count(); ++lane) {
          if (distances[lane] < reach) found.emplace_back(powers[lane], distances[lane]);
        }
      }
    };
    VisitPhotonsNear(place, photonSearch.lights[0].direct, reach, keep);
    benchmark::DoNotOptimize(found.size());
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(FindPhotons)->ArgName("photons")->Arg(20)->Arg(100)->Arg(500)->Arg(2000);

#if __has_include(<nanoflann.hpp>)
struct Cloud {
  size_t kdtree_get_point_count() const { return size_t(photonMap.photons.count); }
  float kdtree_get_pt(size_t index, size_t axis) const {
    return photonMap.photons[int64_t(index)].place.*photon_tree::kAxes[axis];
  }
  template <class Box>
  bool kdtree_get_bbox(Box&) const {
    return false;
  }
};
using Tree = nanoflann::KDTreeSingleIndexAdaptor<nanoflann::L2_Simple_Adaptor<float, Cloud>, Cloud, 3>;

void BuildTreeOfLibrary(benchmark::State& state) {
  Room room(state);
  const Cloud cloud;
  for (auto _ : state) {
    Tree tree(3, cloud);
    tree.buildIndex();
  }
}
BENCHMARK(BuildTreeOfLibrary)->Arg(1)->Unit(benchmark::kMillisecond);

void FindPhotonsWithLibrary(benchmark::State& state) {
  Room room(state);
  const Cloud cloud;
  Tree tree(3, cloud);
  tree.buildIndex();
  const float radius = photonMap.lights[0].radius[0];
  nanoflann::SearchParams parameters;
  parameters.sorted = false;
  std::vector<std::pair<uint32_t, float>> found;
  for (auto _ : state) {
    const Vec3 place = room.NextPlace();
    benchmark::DoNotOptimize(tree.radiusSearch(&place.x, radius * radius, found, parameters));
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(FindPhotonsWithLibrary)->ArgName("photons")->Arg(20)->Arg(100)->Arg(500)->Arg(2000);
#endif

}  // namespace
}  // namespace engine
