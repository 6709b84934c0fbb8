#include "engine/scene/deformations/morph_targets.h"

#include <algorithm>
#include <memory>

#include "common/four_char_code.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/number_rows.h"
#include "engine/scene/record_stores.h"

// A morph target is a geometry file with other coordinates and normals for the vertices of a group. It pulls
// each vertex towards its own by its weight. All targets measure from where the vertices were before the
// first, so they can come in any order.
namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("RRTN");

template <class Vector>
using Sums = std::unique_ptr<Vector[], decltype(&EngineFree)>;

template <class Vector>
Sums<Vector> MakeSums(uint32_t count, int32_t errorNumber) {
  auto* sums = static_cast<Vector*>(EngineAlloc(uint64_t(count) * sizeof(Vector)));
  if (sums) {
    std::uninitialized_value_construct_n(sums, count);
  } else {
    ReportOutOfMemory(kModule, errorNumber, uint64_t(count) * sizeof(Point));
  }
  return {sums, EngineFree};
}

// What the targets add to the vertices, in their order.
struct Morph {
  GroupRec* group;
  bool moves = group->flags & kGroupHasMotion;
  Sums<Point> positions = MakeSums<Point>(group->vertices.count, 3);
  Sums<Vec3> normals = MakeSums<Vec3>(group->vertices.count, 4);
  Sums<Vec3> motion = moves ? MakeSums<Vec3>(group->vertices.count, 5) : Sums<Vec3>(nullptr, EngineFree);
};

// Either the chunk or the group may have more than the other.
template <Number T, class Visit>
void ForEachRow(FileSpec* file, uint32_t chunkSize, const GroupRec* group, Visit visit) {
  const uint32_t count = std::min(chunkSize / NumberRows<T, 3>::kRowSize, group->vertices.count);
  NumberRows<T, 3> rows(file, count);
  uint32_t index = 0;
  ForEachRecord<VertexRec>(group->vertices, [&](VertexRec& vertex) {
    if (index == count) return false;
    visit(vertex, rows.Next(), index++);
    return CheckHostCallback();
  });
}

template <Number T>
void AddCoordinates(Morph& morph, const MorphTargetRec& target, FileSpec* file, uint32_t chunkSize) {
  ForEachRow<T>(file, chunkSize, morph.group, [&](const VertexRec& vertex, const T* to, uint32_t index) {
    const Point& from = vertex.position;
    Point& position = morph.positions[index];
    position.x += (to[0] - from.x) * target.positionWeight;
    position.y += (to[1] - from.y) * target.positionWeight;
    position.z += (to[2] - from.z) * target.positionWeight;
    if (!morph.moves) return;
    Vec3& motion = morph.motion[index];
    motion.x += float((to[0] - float(from.x)) * target.motionWeight);
    motion.y += float((to[1] - float(from.y)) * target.motionWeight);
    motion.z += float((to[2] - float(from.z)) * target.motionWeight);
  });
}

void AddNormals(Morph& morph, const MorphTargetRec& target, FileSpec* file, uint32_t chunkSize) {
  if (!(morph.group->flags & kGroupHasNormals)) return;
  ForEachRow<float>(file, chunkSize, morph.group, [&](VertexRec& vertex, const float* to, uint32_t index) {
    const Vec3& from = vertex.At<Vec3>(morph.group->normalPlace);
    Vec3& normal = morph.normals[index];
    normal.x += (to[0] - from.x) * target.positionWeight;
    normal.y += (to[1] - from.y) * target.positionWeight;
    normal.z += (to[2] - from.z) * target.positionWeight;
  });
}

void AddChunks(Morph& morph, const MorphTargetRec& target, FileSpec* file) {
  uint32_t id, size;
  BfioSeek(file, target.coordinateOffset);
  BfioReadChunkHeader(file, &id, &size);
  if (id == FourCC("CORD")) {
    AddCoordinates<float>(morph, target, file, size);
  } else if (id == FourCC("DCOR")) {
    AddCoordinates<double>(morph, target, file, size);
  } else {
    return ReportInternalError(kModule, 6, int32_t(id), file);
  }

  BfioSeek(file, target.normalOffset);
  BfioReadChunkHeader(file, &id, &size);
  if (id != FourCC("NVRT")) return ReportInternalError(kModule, 7, int32_t(id), file);
  AddNormals(morph, target, file, size);
}

void AddTarget(Morph& morph, const MorphTargetRec& target) {
  if (target.positionWeight == 0 && (!morph.moves || target.motionWeight == 0)) return;
  FileSpec* file;
  if (AnioResolveReference(control.file, target.fileReference, &file) && BfioOpenRead(file)) {
    AddChunks(morph, target, file);
    BfioCloseRead(file);
  }
  AnioFreeFileSpec(file);
}

void MoveVertex(const Morph& morph, VertexRec& vertex, uint32_t index) {
  Point& position = vertex.position;
  if (morph.moves) {
    const Vec3& sum = morph.motion[index];
    vertex.At<Vec3>(morph.group->motionPlace) = {float(position.x) + sum.x, float(position.y) + sum.y,
                                                 float(position.z) + sum.z};
  }
  const Point& sum = morph.positions[index];
  position = {position.x + sum.x, position.y + sum.y, position.z + sum.z};

  if (!(morph.group->flags & kGroupHasNormals)) return;
  Vec3& normal = vertex.At<Vec3>(morph.group->normalPlace);
  const Vec3& turn = morph.normals[index];
  const Vec3 turned{normal.x + turn.x, normal.y + turn.y, normal.z + turn.z};
  const float length = float(PointLength(PointFromVec3(turned)));
  if (length + 1 != 1) normal = {turned.x / length, turned.y / length, turned.z / length};
}

}  // namespace

void RrtnApplyMorphs(GroupRec* group) {
  if (!group->morphs) return;
  Morph morph{group};
  for (int32_t i = 0; i < group->morphCount && !errors.AbortFlag; ++i) AddTarget(morph, group->morphs[i]);
  if (errors.AbortFlag) return;

  uint32_t index = 0;
  ForEachRecord<VertexRec>(group->vertices, [&](VertexRec& vertex) {
    MoveVertex(morph, vertex, index++);
    return true;
  });
  EngineFree(group->morphs);
  group->morphs = nullptr;
}

}  // namespace engine
