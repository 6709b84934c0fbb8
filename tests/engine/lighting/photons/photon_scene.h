#pragma once

#include <initializer_list>

#include "engine/lighting/photons/photon_emission.h"
#include "engine/lighting/photons/photon_map.h"
#include "engine/runtime/color_math.h"
#include "tests/support/ray_scene.h"

namespace engine {

inline Matrix4d TurnedPlacement() {
  Matrix4d placement;
  const double rows[4][3] = {{0.6, 0.8, 0}, {-0.64, 0.48, 0.6}, {0.48, -0.36, 0.8}, {5, -7, 30}};
  for (int row = 0; row < 4; ++row) std::copy_n(rows[row], 3, placement[row]);
  return placement;
}

// A light at the origin that shines along z, and what its photons land on. The whole scene may be turned,
// moved and larger.
class PhotonScene : public testing::Test {
 protected:
  PhotonScene() {
    frame.environment.refractiveIndex = 1;
    light.color = {0.8f, 0.4f, 0.2f};  // two times that without its intensity
    light.intensity = 0.5f;
    light.outerCosine = light.innerCosine = 0.8f;
    settings.flags = kPhotonsInView | kPhotonsAreDirect;
    settings.count = 100'000;
    settings.referenceDistance = 0.001f;
    settings.survival = 1;
  }
  ~PhotonScene() override { photonMap = {}; }

  Point InScene(const Point& point) const {
    Point place = point;
    TransformPoint4d(place.x, place.y, place.z, placement);
    return place;
  }

  FacetRec& AddQuad(GroupRec& group, std::initializer_list<Point> corners) {
    const Point* at = corners.begin();
    return scene.AddFacet(group, {InScene(at[0]), InScene(at[1]), InScene(at[2]), InScene(at[3])});
  }
  // Of two units each way across the z axis.
  FacetRec& AddSquare(GroupRec& group, double z, double half = 1) {
    return AddQuad(group, {{-half, -half, z}, {half, -half, z}, {half, half, z}, {-half, half, z}});
  }
  void AddBox(GroupRec& group, double half) {
    AddSquare(group, -half, half);
    AddSquare(group, half, half);
    for (const double s : {-half, half}) {
      AddQuad(group, {{s, -half, -half}, {s, half, -half}, {s, half, half}, {s, -half, half}});
      AddQuad(group, {{-half, s, -half}, {half, s, -half}, {half, s, half}, {-half, s, half}});
    }
  }

  void Place() {
    light.transform = placement;
    light.position = InScene({});
    light.direction = Difference(light.position, InScene({0, 0, 1}));
    PointSetLength(light.direction, 1);
  }
  void Emit() {
    Place();
    if (!rayTracer.contexts) scene.Prepare();
    photonMap.lights.count = photonMap.photons.count = 0;
    settings.light = &light;
    photonMap.lights.Append(settings);
    PhmpEmitPhotons(0);
    ASSERT_FALSE(errors.AbortFlag);
  }

  // Of the photons that lie on the facet, in shares of what the light has sent.
  Color3 PowerOn(const FacetRec& facet) const {
    Color3 sum;
    for (const Photon& photon : photonMap.photons) {
      const double* plane = facet.plane;
      const double distance = std::fabs(plane[0] * photon.place.x + plane[1] * photon.place.y +
                                        plane[2] * photon.place.z + plane[3]);
      if (distance < 1e-4 * scale) sum += UnpackPower(photon.power);
    }
    return sum * (1 / float(settings.count));
  }

  test_support::RayScene scene;
  Matrix4d placement;
  double scale = 1;
  LightRec light;
  LightPhotonSettings settings;
};

}  // namespace engine
