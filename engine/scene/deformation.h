#pragma once

#include "engine/runtime/math_types.h"
#include "engine/scene/group_records.h"

namespace engine {

// Moves a point in object space, and turns its normal when there is one. The vertex index is -1 for points
// that belong to no stored vertex. 0, or the number of an error.
int32_t ApplyDeformations(const DeformationBlock* block, int32_t vertexIndex, Point& point, Vec3* normal);

int32_t ApplyPatchRecords(DeformationBlock* block, uint64_t blockSize, const DataBlock& patches);

}  // namespace engine
