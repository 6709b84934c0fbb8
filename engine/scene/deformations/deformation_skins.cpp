#include <algorithm>
#include <limits>
#include <utility>

#include "engine/scene/deformations/deformation_steps.h"

// A skin follows several bones at once. It is first carried into the space in which the bones were laid into
// it; points that no bone holds stay there.
namespace engine {
namespace {

// How the skin came to lie around its bones; the first bone tells it for all.
struct SkinSpace {
  Matrix4d points, normals;

  void Carry(const DeformationBatch& batch) const {
    for (Point& point : batch.points) CarryPoint(point, points);
    for (Point& normal : batch.normals) CarryNormal(normal, normals);
  }
};

struct SkinBone {
  VertexBytes vertexBytes;
  Matrix4d points, normals;
};

// What all bones together make of a point.
class SkinBlend {
 public:
  void Add(const SkinBone& bone, double weight, const DeformationBatch& batch, size_t i) {
    Point point = batch.points[i];
    CarryPoint(point, bone.points);
    AddWeighted(points, point, weight);
    if (!batch.normals.empty()) {
      Point normal = batch.normals[i];
      CarryNormal(normal, bone.normals);
      AddWeighted(normals, normal, weight);
    }
    total += weight;
  }

  void Store(const DeformationBatch& batch, size_t i) const {
    const bool isHeld = total > 0;
    if (isHeld) batch.points[i] = Average(points);
    if (batch.normals.empty()) return;
    if (isHeld) batch.normals[i] = Average(normals);
    PointSetLength(batch.normals[i], 1);
  }

 private:
  static void AddWeighted(Point& sum, const Point& point, double weight) {
    sum.x += weight * point.x, sum.y += weight * point.y, sum.z += weight * point.z;
  }
  Point Average(const Point& sum) const { return {sum.x / total, sum.y / total, sum.z / total}; }

  Point points, normals;
  double total = 0;
};

// False when there is no such list. Number 0 asks for none.
bool FindList(std::span<const StoredRecord> lists, uint32_t number, std::span<const uint8_t>& list) {
  if (number == 0) return true;
  if (number > lists.size() || !lists[number - 1].bytes.data()) return false;
  list = lists[number - 1].bytes;
  return true;
}

// ---- Weights for each vertex ----

struct WeighedBone : SkinBone {
  static constexpr size_t kStoredSize = 544;
  static constexpr size_t kEntrySize = 16;  // u32 vertex, u32, f64 weight; in ascending order of vertices

  StoredRecord entries;
  size_t entryCount = 0;
  size_t next = 0;  // entry; bones find their weights as the vertices come along

  bool Decode(const StoredRecord& record, const StoredSkin& skin) {
    points = record.MatrixAt(288);
    normals = record.MatrixAt(416);
    if (!FindList(skin.weightLists, record.Get<uint32_t>(8), entries.bytes) ||
        !FindList(skin.byteLists, record.Get<uint32_t>(24), vertexBytes))
      return false;
    entryCount = entries.bytes.data() ? record.Get<uint32_t>(4) : 0;
    return entryCount <= entries.bytes.size() / kEntrySize;
  }
};

class WeighedSkin : public DeformationStep {
 public:
  using Bone = WeighedBone;
  WeighedSkin(const StoredRecord& firstBone, std::vector<Bone> bones)
      : space{firstBone.MatrixAt(32), firstBone.MatrixAt(160)}, bones(std::move(bones)) {}

  void Apply(const DeformationBatch& batch) override {
    space.Carry(batch);
    blends.assign(batch.points.size(), {});
    for (Bone& bone : bones) AddBone(bone, batch);
    for (size_t i = 0; i < blends.size(); ++i) blends[i].Store(batch, i);
  }

 private:
  // An entry for a vertex that has gone by blocks those behind it until the vertices start again.
  void AddBone(Bone& bone, const DeformationBatch& batch) {
    const int64_t first = batch.vertices.front(), end = first + int64_t(batch.vertices.size());
    if (first < 0) return;
    if (first == 0) bone.next = 0;
    for (int64_t least = first; bone.next < bone.entryCount; ++bone.next) {
      const size_t entry = bone.next * Bone::kEntrySize;
      const int64_t vertex = bone.entries.Get<uint32_t>(entry);
      if (vertex < least || vertex >= end) return;
      const double weight = bone.entries.Get<double>(entry + 8);
      const auto i = size_t(vertex - first);
      blends[i].Add(bone, weight * VertexByteWeight(bone.vertexBytes, int32_t(vertex)), batch, i);
      least = vertex + 1;
    }
  }

  const SkinSpace space;
  std::vector<Bone> bones;
  std::vector<SkinBlend> blends;  // of the points in hand
};

// ---- Weights by distance ----

struct EnvelopeBone : SkinBone {
  static constexpr size_t kStoredSize = 872;

  Matrix4d intoEnvelope;  // where the bone lies along z from 0 to its length
  double length, weight, threshold;
  bool hasEnvelope;
  uint32_t falloffKind, powerKind;
  double falloffWidth, innerLimit, outerLimit;  // squares, as are all distances here

  bool Decode(const StoredRecord& record, const StoredSkin& skin) {
    enum Flag : uint32_t { kEnvelope = 1 << 0, kWeighsLength = 1 << 1 };
    const auto flags = record.Get<uint32_t>(48);
    length = record.Get<double>(16);
    weight = record.Get<double>(24) * (flags & kWeighsLength ? length : 1);
    threshold = record.Get<double>(32);
    hasEnvelope = flags & kEnvelope;
    falloffKind = record.Get<uint32_t>(56);
    powerKind = record.Get<uint32_t>(60);
    falloffWidth = record.Get<double>(72);
    innerLimit = record.Get<double>(88);
    outerLimit = record.Get<double>(96);
    intoEnvelope = record.MatrixAt(360);
    points = record.MatrixAt(616);
    normals = record.MatrixAt(744);
    return FindList(skin.byteLists, record.Get<uint32_t>(8), vertexBytes);
  }

  double Distance(Point point) const {
    CarryPoint(point, intoEnvelope);
    const double beyond = point.z - (length > 0 ? std::clamp(point.z, 0.0, length) : 0);
    // Damaged matrices may lead to no distance at all, and such can't be sorted.
    return std::fmin(point.x * point.x + point.y * point.y + beyond * beyond,
                     std::numeric_limits<double>::max());
  }

  double Influence(double distance) const {
    if (!hasEnvelope || distance <= innerLimit) return weight;
    if (distance > outerLimit) return 0;
    const double way = distance - innerLimit;
    return weight * BoneFalloff(falloffKind, falloffWidth > 0 ? way / falloffWidth : way);
  }
};

class EnvelopeSkin : public DeformationStep {
 public:
  using Bone = EnvelopeBone;
  EnvelopeSkin(const StoredRecord& firstBone, std::vector<Bone> bones)
      : space{firstBone.MatrixAt(104), firstBone.MatrixAt(232)},
        bones(std::move(bones)),
        mostInfluences(std::min<size_t>(firstBone.Get<uint32_t>(68), this->bones.size())) {}

  void Apply(const DeformationBatch& batch) override {
    space.Carry(batch);
    for (size_t i = 0; i < batch.points.size(); ++i) {
      FindNearest(batch.points[i]);
      WeighByDistance();
      DropFaint();
      SkinBlend blend;
      for (const Influence& influence : influences) {
        const Bone& bone = *influence.bone;
        const double weight = influence.weight * VertexByteWeight(bone.vertexBytes, batch.vertices[i]);
        if (weight != 0) blend.Add(bone, weight, batch, i);
      }
      blend.Store(batch, i);
    }
  }

 private:
  struct Influence {
    const Bone* bone;
    double distance, weight;
  };

  void FindNearest(const Point& point) {
    influences.clear();
    for (const Bone& bone : bones) {
      const double distance = bone.Distance(point);
      influences.push_back({&bone, distance, bone.Influence(distance)});
    }
    if (mostInfluences == bones.size()) return;
    std::ranges::nth_element(influences, influences.begin() + ptrdiff_t(mostInfluences), {},
                             [](const Influence& i) { return std::pair(i.distance, i.bone); });
    influences.resize(mostInfluences);
  }

  void WeighByDistance() {
    double farthest = 0;
    for (const Influence& influence : influences) farthest = std::max(farthest, influence.distance);
    for (auto& [bone, distance, weight] : influences) {
      weight *= InverseDistancePower(bone->powerKind, farthest > 0 ? distance / farthest : 1);
    }
  }

  void DropFaint() {
    double sum = 0;
    for (const Influence& influence : influences) sum += influence.weight;
    if (!(sum > 0)) return;
    for (auto& [bone, distance, weight] : influences) {
      if (weight / sum < bone->threshold) weight = 0;
    }
  }

  const SkinSpace space;
  const std::vector<Bone> bones;
  const size_t mostInfluences;
  std::vector<Influence> influences;  // on the point in hand
};

template <class Skin>
bool MakeSkin(const StoredSkin& stored, std::unique_ptr<DeformationStep>& step) {
  using Bone = typename Skin::Bone;
  if (stored.count > stored.records.bytes.size() / Bone::kStoredSize) return false;
  std::vector<Bone> bones(stored.count);
  for (size_t i = 0; i < stored.count; ++i) {
    if (!bones[i].Decode({stored.records.bytes.subspan(i * Bone::kStoredSize)}, stored)) return false;
  }
  if (stored.count > 0) step = std::make_unique<Skin>(stored.records, std::move(bones));
  return true;
}

}  // namespace

bool MakeSkinStep(const StoredSkin& skin, std::unique_ptr<DeformationStep>& step) {
  step = nullptr;
  switch (skin.type) {
    case 1:
      return MakeSkin<WeighedSkin>(skin, step);
    case 2:
      return MakeSkin<EnvelopeSkin>(skin, step);
    default:
      return true;
  }
}

}  // namespace engine
