#include "engine/scene/deformations/deformation.h"

#include <algorithm>
#include <array>

#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/scene/deformations/deformation_decoder.h"

namespace engine {

// ---- Running a block ----

class DeformationProgram {
 public:
  explicit DeformationProgram(std::span<const uint8_t> block)
      : error(DecodeDeformation(block, steps, memory)) {}

  int32_t Run(int32_t firstVertex, std::span<Point> points, std::span<Point> normals) {
    if (error) return error;
    while (!points.empty() && !errors.AbortFlag) {
      const size_t count = std::min(points.size(), kBatchSize);
      RunBatch(firstVertex, points.first(count), normals.first(std::min(normals.size(), count)));
      points = points.subspan(count);
      if (!normals.empty()) normals = normals.subspan(count);
      if (firstVertex >= 0) firstVertex += int32_t(count);
    }
    return kDeformed;
  }

 private:
  static constexpr size_t kBatchSize = 256;  // stays in the cache from step to step

  void RunBatch(int32_t firstVertex, std::span<Point> points, std::span<Point> normals) {
    for (size_t i = 0; i < points.size(); ++i) vertices[i] = firstVertex < 0 ? -1 : firstVertex + int32_t(i);
    std::ranges::copy(points, testPoints.begin());
    const DeformationBatch batch = {
        {vertices.data(), points.size()}, points, normals, {testPoints.data(), points.size()}};
    for (const auto& step : steps) {
      if (!CheckHostCallback()) return;  // a block may have very many
      step->Apply(batch);
    }
  }

  MemoryShare memory;
  DeformationSteps steps;
  const int32_t error;
  std::array<int32_t, kBatchSize> vertices;
  std::array<Point, kBatchSize> testPoints;
};

static std::span<const uint8_t> BytesOf(const DeformationBlock* block) {
  return {reinterpret_cast<const uint8_t*>(block), HeapBlockSize(block)};
}

Deformation::Deformation(const DeformationBlock* block)
    : program(block ? std::make_unique<DeformationProgram>(BytesOf(block)) : nullptr) {}
Deformation::~Deformation() = default;

int32_t ApplyDeformations(Deformation& deformation, int32_t firstVertex, std::span<Point> points,
                          std::span<Point> normals) {
  return deformation ? deformation.program->Run(firstVertex, points, normals) : int32_t(kDeformed);
}

// ---- Patches ----

// Each is u32 offset, u32 length, that many bytes, and 1 to 8 bytes that fill it up to a multiple of 8.
int32_t ApplyPatchRecords(DeformationBlock* block, uint64_t blockSize, const DataBlock& patches) {
  constexpr uint64_t kHeaderSize = 8;
  auto* target = reinterpret_cast<uint8_t*>(block);
  for (uint64_t place = 0; place < patches.size && patches.size - place >= kHeaderSize;) {
    const uint64_t offset = LoadBigEndian<uint32_t>(patches.bytes + place);
    const uint64_t length = LoadBigEndian<uint32_t>(patches.bytes + place + 4);
    place += kHeaderSize;
    if (offset + length > blockSize || length > patches.size - place) return kBadDeformation;
    std::copy_n(patches.bytes + place, length, target + offset);
    place += 8 * (length / 8 + 1);
  }
  return kDeformed;
}

}  // namespace engine
