#include <algorithm>
#include <utility>
#include <vector>

#include "engine/runtime/vector_math.h"
#include "engine/scene/deformations/deformers.h"

namespace engine {
namespace {

// ---- A bone as stored ----

enum BoneFlag : uint32_t {
  kBoneOff = 1 << 0,
  kBoneFallsOff = 1 << 1,
  kBoneWeighsLength = 1 << 2,  // long bones count for more
  kBoneBulges = 1 << 3,        // pushes points away from itself instead of carrying them
};

struct Bone {
  static constexpr size_t kStoredSize = 432;

  uint32_t flags, falloffKind;
  double falloffWidth, innerRadius, outerRadius;
  double length, strength, bulge;
  Matrix4d intoRest, placement;
  Point origin, axis;  // as placed
  VertexBytes vertexBytes;
};

Bone DecodeBone(const StoredRecord& record) {
  Bone bone{.flags = record.Get<uint32_t>(304),
            .falloffKind = record.Get<uint32_t>(308),
            .falloffWidth = record.Get<double>(40),
            .innerRadius = record.Get<double>(328),
            .outerRadius = record.Get<double>(336),
            .length = record.Get<double>(312),
            .strength = record.Get<double>(320),
            .bulge = record.Get<double>(344),
            .intoRest = record.MatrixAt(48),
            .placement = record.MatrixAt(176),
            .origin = {},
            .axis = {},
            .vertexBytes = {}};
  if (bone.flags & kBoneWeighsLength) bone.strength *= bone.length;
  const double *axis = bone.placement[2], *origin = bone.placement[3];
  bone.axis = {axis[0], axis[1], axis[2]};
  bone.origin = {origin[0], origin[1], origin[2]};
  const double length = PointLength(bone.axis);
  if (length > 0) PointScale(bone.axis, bone.axis, 1 / length);
  return bone;
}

// ---- What a bone does to a point ----

struct BoneResult {
  Point point;
  double weight = 0;
  double distance = 0;
};

Point Carried(Point point, const Matrix4d& matrix) {
  TransformPoint4d(point.x, point.y, point.z, matrix);
  return point;
}

// From the bone, which lies along an axis from 0 to its length, with the point's place on that axis given.
double BeyondEnds(double place, double length) {
  return place - std::clamp(place, 0.0, std::max(0.0, length));
}

double Influence(const Bone& bone, double distance, int32_t vertex) {
  const double weight = VertexByteWeight(bone.vertexBytes, vertex);
  if (!(bone.flags & kBoneFallsOff) || distance <= bone.innerRadius) return weight;
  if (!(distance <= bone.outerRadius)) return 0;
  const double way = distance - bone.innerRadius;
  return weight * BoneFalloff(bone.falloffKind, bone.falloffWidth > 0 ? way / bone.falloffWidth : way);
}

BoneResult Carry(const Bone& bone, const Point& point, int32_t vertex) {
  const Point atRest = Carried(point, bone.intoRest);
  const double distance = PointLength({atRest.x, atRest.y, BeyondEnds(atRest.z, bone.length)});
  const double weight = Influence(bone, distance, vertex);
  Point way;
  PointSubtract(way, Carried(atRest, bone.placement), point);
  return {PointAlong(point, way, weight), weight, distance};
}

BoneResult Bulge(const Bone& bone, const Point& point, int32_t vertex) {
  Point offset;
  PointSubtract(offset, point, bone.origin);
  const double place = PointDot(offset, bone.axis);
  const double along = place - BeyondEnds(place, bone.length);
  offset = PointAlong(offset, bone.axis, -along);

  const double distance = PointLength(offset);
  const double weight = Influence(bone, distance, vertex);
  return {PointAlong(point, offset, bone.bulge * weight), weight, distance};
}

BoneResult Evaluate(const Bone& bone, const Point& point, int32_t vertex) {
  if (bone.flags & kBoneOff) return {point};
  return bone.flags & kBoneBulges ? Bulge(bone, point, vertex) : Carry(bone, point, vertex);
}

// ---- All bones together ----

class BoneDeformer : public Deformer {
 public:
  BoneDeformer(const DeformationRegion& region, const StoredRecord& record, std::vector<Bone> bones)
      : bones(std::move(bones)),
        results(this->bones.size()),
        intoSkeleton(MatrixProduct(region.outward, record.MatrixAt(32))),
        intoRegion(MatrixProduct(record.MatrixAt(160), region.inward)),
        blendMode(record.Get<uint32_t>(296)),
        powerKind(record.Get<uint32_t>(300)) {}

  void Apply(const DeformedPoints& deformed) override {
    for (size_t i = 0; i < deformed.points.size(); ++i) {
      Point& point = deformed.points[i];
      point = Carried(Blend(Carried(point, intoSkeleton), deformed.vertices[i]), intoRegion);
    }
  }

 private:
  enum BlendMode : uint32_t { kByWeight = 2, kByWeightedDistance = 3 };  // any other: by distance

  Point Blend(const Point& point, int32_t vertex) {
    double farthest = 0;
    for (size_t i = 0; i < bones.size(); ++i) {
      results[i] = Evaluate(bones[i], point, vertex);
      farthest = std::max(farthest, results[i].distance);
    }
    Point sum;
    double total = 0;
    for (size_t i = 0; i < bones.size(); ++i) {
      const double weight = BlendWeight(results[i], bones[i], farthest);
      if (!(weight > 0)) continue;
      sum = PointAlong(sum, results[i].point, weight);
      total += weight;
    }
    return total > 0 ? Point{sum.x / total, sum.y / total, sum.z / total} : point;
  }

  double BlendWeight(const BoneResult& result, const Bone& bone, double farthest) const {
    const double weight = result.weight * bone.strength;
    if (blendMode == kByWeight || !(weight > 0)) return weight;
    const double distance = farthest > 0 ? result.distance / farthest : 1;
    return weight *
           InverseDistancePower(powerKind, blendMode == kByWeightedDistance ? weight * distance : distance);
  }

  const std::vector<Bone> bones;
  std::vector<BoneResult> results;  // of the point in hand
  const Matrix4d intoSkeleton, intoRegion;
  const uint32_t blendMode, powerKind;
};

}  // namespace

bool MakeBoneDeformer(const DeformerHead&, const DeformationRegion& region, const StoredRecord& record,
                      const StoredRecord& work, std::span<const VertexBytes> vertexBytes,
                      std::unique_ptr<Deformer>& deformer) {
  deformer = nullptr;
  const uint64_t boneCount = record.Get<uint32_t>(288);
  if (boneCount == 0) return true;
  if (boneCount > work.bytes.size() / Bone::kStoredSize) return false;

  std::vector<Bone> bones;
  bones.reserve(boneCount);
  for (size_t i = 0; i < boneCount; ++i) {
    const StoredRecord stored{work.bytes.subspan(i * Bone::kStoredSize, Bone::kStoredSize)};
    bones.push_back(DecodeBone(stored));
    const uint32_t list = stored.Get<uint32_t>(364);  // 0 for none
    if (list > vertexBytes.size()) return false;
    if (list > 0) bones.back().vertexBytes = vertexBytes[list - 1];
  }
  deformer = std::make_unique<BoneDeformer>(region, record, std::move(bones));
  return true;
}

}  // namespace engine
