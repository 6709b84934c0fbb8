#pragma once

#if __has_include(<embree4/rtcore.h>)
#include <embree4/rtcore.h>
#else
#include <embree3/rtcore.h>
#endif

#include <cmath>
#include <random>
#include <vector>

#include "tests/support/ray_scene.h"

namespace test_support {

// A wrinkled ball of triangles around (0, 0, 10), and the same one for Embree. The vertices are floats, so
// that both see the same facets.
class RayMesh {
 public:
  static constexpr double kCenter = 10, kRadius = 3;

  struct Ray {
    engine::Point origin, direction;
  };

  explicit RayMesh(uint32_t triangles = 100'000)
      : rows(uint32_t(std::sqrt(triangles * 0.4))), columns(triangles / 2 / rows) {
    AddVertices();
    for (uint32_t row = 0; row < rows; ++row) {
      for (uint32_t column = 0; column < columns; ++column) {
        const uint32_t next = (column + 1) % columns, here = row * columns, below = here + columns;
        AddTriangle(here + column, here + next, below + next);
        AddTriangle(here + column, below + next, below + column);
      }
    }
  }
  ~RayMesh() {
    if (embreeScene) rtcReleaseScene(embreeScene);
    rtcReleaseDevice(device);
  }

  void BuildEmbree() {
    if (embreeScene) rtcReleaseScene(embreeScene);
    embreeScene = rtcNewScene(device);
    RTCGeometry geometry = rtcNewGeometry(device, RTC_GEOMETRY_TYPE_TRIANGLE);
    rtcSetSharedGeometryBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, positions.data(), 0,
                               12, vertices.size());
    rtcSetSharedGeometryBuffer(geometry, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, indices.data(), 0, 12,
                               facets.size());
    rtcCommitGeometry(geometry);
    rtcAttachGeometry(embreeScene, geometry);
    rtcReleaseGeometry(geometry);
    rtcCommitScene(embreeScene);
  }

  // Through the pixels of a square picture that the ball fills.
  static std::vector<Ray> CameraRays(uint32_t side) {
    std::vector<Ray> rays;
    for (uint32_t i = 0; i < side * side; ++i) {
      const auto coordinate = [side](uint32_t pixel) { return float(((pixel + 0.5) / side * 2 - 1) * 0.3); };
      rays.push_back({{}, {coordinate(i % side), coordinate(i / side), 1}});
    }
    return rays;
  }

  // From everywhere around the ball and in it to everywhere else.
  static std::vector<Ray> RandomRays(uint32_t count) {
    std::mt19937 state(1);
    const auto coordinate = [&state] { return std::uniform_real_distribution<float>(-4, 4)(state); };
    std::vector<Ray> rays(count);
    for (Ray& ray : rays) {
      ray.origin = {coordinate(), coordinate(), coordinate() + float(kCenter)};
      ray.direction = {coordinate(), coordinate(), coordinate()};
    }
    return rays;
  }

  RTCRayHit TraceEmbree(const Ray& ray) const {
    RTCRayHit hit;
    hit.ray = EmbreeRay(ray);
    hit.hit.geomID = RTC_INVALID_GEOMETRY_ID;
#if RTC_VERSION_MAJOR > 3
    rtcIntersect1(embreeScene, &hit);
#else
    RTCIntersectContext context;
    rtcInitIntersectContext(&context);
    rtcIntersect1(embreeScene, &context, &hit);
#endif
    return hit;
  }

  bool IsHiddenForEmbree(const Ray& ray) const {
    RTCRay same = EmbreeRay(ray);
#if RTC_VERSION_MAJOR > 3
    rtcOccluded1(embreeScene, &same);
#else
    RTCIntersectContext context;
    rtcInitIntersectContext(&context);
    rtcOccluded1(embreeScene, &context, &same);
#endif
    return same.tfar < 0;
  }

  RayScene scene;
  std::vector<engine::FacetRec*> facets;

 private:
  static RTCRay EmbreeRay(const Ray& ray) {
    RTCRay same = {};
    same.org_x = float(ray.origin.x), same.org_y = float(ray.origin.y), same.org_z = float(ray.origin.z);
    same.dir_x = float(ray.direction.x), same.dir_y = float(ray.direction.y),
    same.dir_z = float(ray.direction.z);
    same.tfar = INFINITY;
    same.mask = ~0u;
    return same;
  }

  void AddVertices() {
    for (uint32_t row = 0; row <= rows; ++row) {
      for (uint32_t column = 0; column < columns; ++column) {
        const double latitude = (double(row) / rows * 0.998 + 0.001) * M_PI,
                     longitude = 2 * M_PI * column / columns;
        const double radius = kRadius * (1 + 0.1 * std::sin(9 * longitude) * std::sin(11 * latitude) +
                                         0.02 * std::sin(40 * latitude + 30 * longitude));
        const float x = float(radius * std::sin(latitude) * std::cos(longitude)),
                    y = float(radius * std::cos(latitude)),
                    z = float(kCenter + radius * std::sin(latitude) * std::sin(longitude));
        positions.insert(positions.end(), {x, y, z});
        vertices.push_back(scene.AddVertex(group, {x, y, z}));
      }
    }
  }

  void AddTriangle(uint32_t a, uint32_t b, uint32_t c) {
    indices.insert(indices.end(), {a, b, c});
    facets.push_back(&scene.AddFacet(group, {vertices[a], vertices[b], vertices[c]}));
  }

  const uint32_t rows, columns;
  engine::GroupRec& group = scene.AddGroup();
  std::vector<float> positions;
  std::vector<uint32_t> indices;
  std::vector<engine::VertexRec*> vertices;
  RTCDevice device = rtcNewDevice("threads=1");
  RTCScene embreeScene = nullptr;
};

}  // namespace test_support
