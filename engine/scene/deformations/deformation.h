#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "engine/scene/group_records.h"

// A group's deformation block moves its points in object space. The block is decoded and checked as a whole
// before it moves anything.
namespace engine {

class DeformationProgram;

// Each user of a block has a program of its own, since skins find their weights as they go from vertex to
// vertex.
class Deformation {
 public:
  explicit Deformation(const DeformationBlock* block);  // null moves nothing; the block stays in use
  ~Deformation();
  Deformation(const Deformation&) = delete;
  Deformation& operator=(const Deformation&) = delete;

  explicit operator bool() const { return program != nullptr; }

 private:
  friend int32_t ApplyDeformations(Deformation&, int32_t, std::span<Point>, std::span<Point>);
  std::unique_ptr<DeformationProgram> program;
};

enum DeformationError : int32_t { kDeformed = 0, kBadDeformation = 7, kDeformationVersion = 8 };

// Moves the points, and turns their normals when there are some. They belong to the vertices from the given
// number on, and come in ascending order from vertex 0; -1 stands for points that belong to no stored
// vertex. After an error nothing has moved.
int32_t ApplyDeformations(Deformation& deformation, int32_t firstVertex, std::span<Point> points,
                          std::span<Point> normals);

// Changes a stored block. What lies before a bad patch is applied.
int32_t ApplyPatchRecords(DeformationBlock* block, uint64_t blockSize, const DataBlock& patches);

// Both deformations of a group.
struct GroupDeformations {
  explicit GroupDeformations(const GroupRec& group)
      : now(group.deformation), previous(group.previousDeformation) {}
  Deformation now, previous;
};

}  // namespace engine
