#pragma once

#include <string>
#include <vector>

#include "engine/scene/deformations/deformation.h"
#include "examples/scene_writer/deformation.h"
#include "tests/engine/runtime/engine_files.h"

// Blocks in the engine's heap, as groups have them.
class DeformationFixture : public EngineFiles {
 protected:
  using Points = std::vector<engine::Point>;

  static engine::DeformationBlock* Block(const std::string& bytes) {
    void* block = engine::EngineAlloc(bytes.size());
    bytes.copy(static_cast<char*>(block), bytes.size());
    return static_cast<engine::DeformationBlock*>(block);
  }
  static engine::DeformationBlock* Block(const scene_writer::Deformation& deformation) {
    return Block(StoredDeformation(deformation));
  }

  // Where the vertices from the first one on go.
  static Points Deformed(engine::Deformation& deformation, Points points, int32_t firstVertex = 0) {
    EXPECT_EQ(ApplyDeformations(deformation, firstVertex, points, {}), engine::kDeformed);
    return points;
  }
  static Points Deformed(const scene_writer::Deformation& stored, const Points& points) {
    engine::Deformation deformation(Block(stored));
    return Deformed(deformation, points);
  }
};

inline void ExpectPoint(const engine::Point& point, const engine::Point& expected, double tolerance = 1e-9) {
  EXPECT_NEAR(point.x, expected.x, tolerance);
  EXPECT_NEAR(point.y, expected.y, tolerance);
  EXPECT_NEAR(point.z, expected.z, tolerance);
}
