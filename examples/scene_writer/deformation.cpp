#include "examples/scene_writer/deformation.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "examples/scene_writer/stored_values.h"

namespace scene_writer {
namespace {

void AddChunk(ByteWriter& out, uint32_t id, const ByteWriter& body = {}) {
  out.Add(id, body.Size());
  out.AddText(body.Content());
}

void AddZeros(ByteWriter& out, size_t count) { out.AddText(std::string(count, '\0')); }
void FillUp(ByteWriter& out, size_t size) { AddZeros(out, size - out.Size()); }

void AddPoint(ByteWriter& out, const Vector& point) { out.Add(point.x, point.y, point.z); }

// Lists of chunks that records name by their number, from 1.
class NumberedLists {
 public:
  uint32_t Add(const std::string& list) {  // 0 for none
    if (list.empty()) return 0;
    lists.push_back(list);
    return uint32_t(lists.size());
  }
  void AddTo(ByteWriter& out, uint32_t listId, uint32_t bodyId) const {
    ByteWriter room;
    AddZeros(room, 4 * lists.size());
    AddChunk(out, listId, room);
    for (const std::string& list : lists) {
      ByteWriter body;
      body.AddText(list);
      AddChunk(out, bodyId, body);
    }
  }

 private:
  std::vector<std::string> lists;
};

// ---- Parameters of the deformers ----

uint16_t KindOf(const DeformerShape& shape) {
  constexpr uint16_t kKinds[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 12, 13}, kLongPath = 10;
  const auto* path = std::get_if<Path>(&shape);
  return path && path->ends.size() > 2 ? kLongPath : kKinds[shape.index()];
}

void AddParameters(ByteWriter&, const Scale&) {}
void AddParameters(ByteWriter&, const Tilt&) {}
void AddParameters(ByteWriter&, const Twist&) {}
void AddParameters(ByteWriter& out, const Taper& taper) { out.Add(taper.easesIn, taper.easesOut); }
void AddParameters(ByteWriter& out, const Bend& bend) { out.Add(bend.fromCenter); }
void AddParameters(ByteWriter& out, const Bulge& bulge) { out.Add(bulge.hasSmoothEnds); }
void AddParameters(ByteWriter& out, const Wave& wave) {
  out.Add(wave.halfWaves, wave.phase, uint16_t(wave.isOneSided));
}
void AddParameters(ByteWriter& out, const RingWave& wave) { out.Add(wave.oscillations); }

void AddParameters(ByteWriter& out, const BoxWarp& warp) {
  constexpr uint32_t kOn = 1;
  AddPoint(out, warp.minimum);
  AddPoint(out, warp.maximum);
  AddMatrix(out, warp.placement);
  AddMatrix(out, Inverse(warp.placement));
  out.Add(warp.margin, kOn);
}

void AddParameters(ByteWriter& out, const Path& path) {
  const Path::End &start = path.ends.front(), &end = path.ends.back();
  if (path.ends.size() == 2) {
    for (const Vector& point :
         {start.place, start.handleAfter, end.handleBefore, end.place, start.up, end.up}) {
      AddPoint(out, point);
    }
    out.Add(0.0, path.isSquareToPath);
    return;
  }
  for (const Path::End& end : path.ends) {
    if (&end != &start) AddPoint(out, end.handleBefore);
    for (const Vector& point : {end.place, end.up}) AddPoint(out, point);
    if (&end != &path.ends.back()) AddPoint(out, end.handleAfter);
  }
  FillUp(out, 528);
  out.Add(path.isSquareToPath, uint8_t(path.ends.size() - 1));
}

void AddParameters(ByteWriter& out, const Bones& bones) {
  constexpr uint32_t kByDistance = 1;
  for (int i = 0; i < 2; ++i) AddMatrix(out, {});
  out.Add(uint32_t(bones.bones.size()), 0, kByDistance, uint32_t(bones.power));
}

void AddParameters(ByteWriter& out, const Ripple& ripple) {
  out.Add(ripple.oscillations, ripple.height, ripple.length, ripple.gap, ripple.innerRadius,
          ripple.outerRadius);
}

void AddParameters(ByteWriter& out, const Rough& rough) {
  out.Add(rough.frequency, rough.octaves, rough.exponent);
  AddPoint(out, rough.offset);
  AddPoint(out, rough.cellSize);
}

// ---- Work records ----

void AddWork(ByteWriter&, const DeformedRegion&, const auto&) {}

// The renderer builds the lattice around the path by itself.
void AddWork(ByteWriter& out, const DeformedRegion& region, const Path& path) {
  const bool isLong = path.ends.size() > 2;
  ByteWriter work;
  AddZeros(work, isLong ? 560 : 384);
  AddPoint(work, region.maximum - region.minimum);
  AddPoint(work, 0.5 * (region.minimum + region.maximum));
  FillUp(work, isLong ? 1856 : 576);
  AddChunk(out, FourCC("WORK"), work);
}

void AddWork(ByteWriter& out, const DeformedRegion&, const Bones& bones) {
  constexpr uint32_t kFallsOff = 1 << 1, kBulges = 1 << 3;
  ByteWriter work;
  NumberedLists vertexBytes;
  for (const Bone& bone : bones.bones) {
    const Bone::Envelope envelope = bone.envelope.value_or(Bone::Envelope());
    AddZeros(work, 40);
    work.Add(envelope.outer - envelope.inner);
    AddMatrix(work, Inverse(bone.atRest));
    AddMatrix(work, bone.now);
    work.Add((bone.envelope ? kFallsOff : 0) | (bone.bulge ? kBulges : 0), envelope.falloff, bone.length,
             bone.strength, envelope.inner, envelope.outer, bone.bulge.value_or(0));
    AddZeros(work, 12);
    work.Add(vertexBytes.Add(bone.vertexBytes));
    AddZeros(work, 64);
  }
  AddChunk(out, FourCC("WORK"), work);
  vertexBytes.AddTo(out, FourCC("WCLS"), FourCC("WPRC"));
}

// ---- Regions ----

void AddDeformer(ByteWriter& out, const DeformedRegion& region, const Deformer& deformer) {
  constexpr size_t kSize = 544;
  ByteWriter record;
  record.Add(0, 0, KindOf(deformer.shape));
  AddZeros(record, 6);
  record.Add(deformer.amount, uint8_t(deformer.axis), deformer.movesX, deformer.movesY, deformer.movesZ,
             deformer.sides);
  std::visit([&](const auto& shape) { AddParameters(record, shape); }, deformer.shape);
  FillUp(record, kSize);

  AddChunk(out, FourCC("DFRM"));
  AddChunk(out, FourCC("DCLS"), record);
  std::visit([&](const auto& shape) { AddWork(out, region, shape); }, deformer.shape);
  AddChunk(out, FourCC("DPRC"));
}

void AddRegion(ByteWriter& out, const DeformedRegion& region) {
  ByteWriter record;
  AddZeros(record, 40);
  for (int i = 0; i < 2; ++i) {
    AddPoint(record, region.minimum);
    AddPoint(record, region.maximum);
  }
  AddMatrix(record, region.placement);
  AddMatrix(record, Inverse(region.placement));

  AddChunk(out, FourCC("REGN"));
  AddChunk(out, FourCC("RCLS"), record);
  for (const Deformer& deformer : region.deformers) AddDeformer(out, region, deformer);
  AddChunk(out, FourCC("RPRC"));
}

void AddHierarchy(ByteWriter& out, const Deformation& deformation) {
  ByteWriter record;
  AddZeros(record, 32);
  AddChunk(out, FourCC("HEAD"));
  AddChunk(out, FourCC("HCLS"), record);
  for (const DeformedRegion& region : deformation.regions) AddRegion(out, region);
  AddChunk(out, FourCC("HPRC"));
}

// ---- Skins ----

void AddMatrices(ByteWriter& out, const Placement& placement, int count) {
  for (int i = 0; i < count; ++i) AddMatrix(out, placement);
}

struct SkinLists {
  NumberedLists weights, vertexBytes;
};

std::string StoredWeights(const WeighedBone& bone) {
  ByteWriter out;
  for (const auto& [vertex, weight] : bone.weights) out.Add(vertex, 0, weight);
  return out.Content();
}

void AddRecords(ByteWriter& out, const WeighedSkin& skin, SkinLists& lists) {
  for (const WeighedBone& bone : skin.bones) {
    out.Add(0, uint32_t(bone.weights.size()), lists.weights.Add(StoredWeights(bone)), 0);
    out.Add(0, 0, lists.vertexBytes.Add(bone.vertexBytes), 0);
    AddMatrices(out, {}, 2);
    AddMatrices(out, bone.move, 2);
  }
}

void AddRecords(ByteWriter& out, const EnvelopeSkin& skin, SkinLists& lists) {
  for (const Bone& bone : skin.bones) {
    const Bone::Envelope envelope = bone.envelope.value_or(Bone::Envelope());
    const double inner = envelope.inner * envelope.inner, outer = envelope.outer * envelope.outer;
    out.Add(0, 0, lists.vertexBytes.Add(bone.vertexBytes), 0);
    out.Add(bone.length, bone.strength, skin.threshold, 0.0);
    out.Add(uint32_t(bone.envelope.has_value()), 0, envelope.falloff, uint32_t(skin.power), 0,
            skin.mostInfluences);
    out.Add(outer - inner, 0.0, inner, outer);
    AddMatrices(out, {}, 2);
    AddMatrices(out, Inverse(bone.atRest), 2);
    AddMatrices(out, Inverse(bone.atRest) * bone.now, 2);
  }
}

void AddSkin(ByteWriter& out, const Skin& skin) {
  ByteWriter type, records;
  SkinLists lists;
  std::visit(
      [&](const auto& skin) {
        type.Add(uint32_t(skin.bones.size()));
        AddRecords(records, skin, lists);
      },
      skin);
  type.Add(uint32_t(skin.index() + 1));

  AddChunk(out, FourCC("SKIN"));
  AddChunk(out, FourCC("SKNT"), type);
  lists.weights.AddTo(out, FourCC("SKBW"), FourCC("SKBP"));
  lists.vertexBytes.AddTo(out, FourCC("SKUW"), FourCC("SKUP"));
  AddChunk(out, FourCC("SKND"), records);
  AddChunk(out, FourCC("SKNP"));
}

}  // namespace

std::string StoredDeformation(const Deformation& deformation) {
  constexpr uint32_t kVersion = 4, kHeaderSize = 16;
  ByteWriter chunks, object;
  AddMatrix(object, Inverse(deformation.placement));
  AddMatrix(object, deformation.placement);
  AddChunk(chunks, FourCC("OBCT"));
  AddChunk(chunks, FourCC("OCLS"), object);
  AddHierarchy(chunks, deformation);
  for (const Skin& skin : deformation.skins) AddSkin(chunks, skin);
  AddChunk(chunks, FourCC("OPRC"));

  ByteWriter block;
  block.Add(kVersion, 0, kHeaderSize + chunks.Size(), 0);
  block.AddText(chunks.Content());
  return block.Content();
}

}  // namespace scene_writer
