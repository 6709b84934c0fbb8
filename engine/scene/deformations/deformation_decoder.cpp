#include "engine/scene/deformations/deformation_decoder.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <utility>

#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/scene/deformations/deformation.h"

// A block is a header of 16 bytes and a row of chunks. Some chunks describe things, others say when to use
// them: an object holds hierarchies, these hold regions, and these hold deformers. All of that is the same
// for every point, so it is gone through once and leaves the steps that move points.
namespace engine {
namespace {

// ---- What is open while the chunks go by ----

struct OpenDeformer {
  std::optional<StoredRecord> record, work;
};
struct OpenRegion {
  std::optional<DeformationRegion> box;
  OpenDeformer deformer;
};
struct OpenHierarchy {
  bool hasClass = false;  // without one, its regions do nothing
  OpenRegion region;
};

// Bodies of chunks that others refer to by their number. The list's own chunk says how many there may be.
struct ChunkList {
  size_t room = 0;
  std::vector<StoredRecord> bodies;

  void Start(const StoredRecord& list) { *this = {list.bytes.size() / 4, {}}; }
  bool Put(size_t place, const StoredRecord& body) {
    if (place >= room) return false;
    if (place >= bodies.size()) bodies.resize(place + 1);
    bodies[place] = body;
    return true;
  }
};

struct OpenObject {
  std::optional<Matrix4d> outward;
  std::optional<double> normalStep;  // its first region sets it
  ChunkList vertexBytes;
  OpenHierarchy hierarchy;
};

struct OpenSkin {
  StoredSkin stored;
  ChunkList weightLists, byteLists;
  size_t filled = 0;  // of whichever of the two lists started last
};

struct Decoder {
  DeformationSteps& steps;
  MemoryShare& memory;
  OpenObject object = {};
  OpenSkin skin = {};

  OpenHierarchy& Hierarchy() { return object.hierarchy; }
  OpenRegion& Region() { return Hierarchy().region; }
  OpenDeformer& Deformer() { return Region().deformer; }
  bool InRegion() { return Hierarchy().hasClass && Region().box; }

  bool Add(std::unique_ptr<DeformationStep> step, uint64_t size) {
    if (!memory.Take(size)) {
      ReportOutOfMemory(FourCC("RRTN"), 9, size);
      return false;
    }
    steps.push_back(std::move(step));
    return true;
  }

  // A chunk of 8 bytes can use again all that others have described. So a step counts with the stored size of
  // what it was made from, and with what it keeps of the points in hand.
  bool AddUse(std::unique_ptr<DeformationStep> step, uint64_t storedSize) {
    constexpr uint64_t kPointsInHand = 32768;
    return Add(std::move(step), kPointsInHand + storedSize);
  }

  bool Carry(const Matrix4d& matrix, TestPoints testPoints) {
    return Add(MakeCarryStep(matrix, testPoints), 2 * sizeof matrix);
  }
};

// ---- Objects and regions ----

bool EnterObject(Decoder& decoder, const StoredRecord& body) {
  decoder.object.outward = body.MatrixAt(128);
  return decoder.Carry(body.MatrixAt(0), TestPoints::restart);
}

bool LeaveObject(Decoder& decoder, const StoredRecord&) {
  return !decoder.object.outward || decoder.Carry(*decoder.object.outward, TestPoints::stay);
}

double LongestSide(const DeformationRegion& box) {
  double longest = 0;
  for (const auto axis : kCoordinates) {
    longest = std::max(longest, std::fabs(box.maximum.*axis - box.minimum.*axis));
  }
  return longest;
}

bool EnterRegion(Decoder& decoder, const StoredRecord& body) {
  if (!decoder.Hierarchy().hasClass) return true;
  const DeformationRegion box = {.minimum = body.PointAt(88),
                                 .maximum = body.PointAt(112),
                                 .outward = body.MatrixAt(136),
                                 .inward = body.MatrixAt(264)};
  decoder.Region().box = box;
  if (!decoder.object.normalStep) decoder.object.normalStep = LongestSide(box) / 1000;
  return decoder.Carry(box.inward, TestPoints::follow);
}

bool LeaveRegion(Decoder& decoder, const StoredRecord&) {
  return !decoder.InRegion() || decoder.Carry(decoder.Region().box->outward, TestPoints::follow);
}

// ---- Deformers ----

bool ReadDeformer(Decoder& decoder, const StoredRecord& body) {
  decoder.Deformer() = {.record = body, .work = std::nullopt};
  return true;
}

bool ReadWork(Decoder& decoder, const StoredRecord& body) {
  decoder.Deformer().work = body;
  return true;
}

DeformerHead DecodeHead(const StoredRecord& record) {
  const auto actsOn = [&record](size_t offset) { return record.Get<uint8_t>(offset) != 0; };
  return {.kind = record.Get<uint16_t>(8),
          .amount = record.Get<double>(16),
          .axis = record.Get<uint8_t>(24),
          .actsOn = {actsOn(25), actsOn(26), actsOn(27)}};
}

// Some kinds do nothing without their work record.
bool MakeDeformer(Decoder& decoder, std::unique_ptr<Deformer>& deformer) {
  const auto& [record, work] = decoder.Deformer();
  const DeformationRegion& region = *decoder.Region().box;
  const DeformerHead head = DecodeHead(*record);
  switch (head.kind) {
    case 9:
    case 10:
      return !work || MakePathDeformer(head, region, *record, *work, deformer);
    case 11: {
      std::vector<VertexBytes> vertexBytes;
      for (const StoredRecord& list : decoder.object.vertexBytes.bodies) vertexBytes.push_back(list.bytes);
      return !work || MakeBoneDeformer(head, region, *record, *work, vertexBytes, deformer);
    }
    default:
      deformer = MakeShapeDeformer(head, region, *record);
      return true;
  }
}

bool UseDeformer(Decoder& decoder, const StoredRecord&) {
  if (!decoder.InRegion() || !decoder.Deformer().record) return true;
  std::unique_ptr<Deformer> deformer;
  if (!MakeDeformer(decoder, deformer)) return false;
  if (!deformer) return true;
  const auto& [record, work] = decoder.Deformer();
  return decoder.AddUse(MakeDeformerStep(std::move(deformer), *decoder.Region().box,
                                         record->Get<uint32_t>(28), *decoder.object.normalStep),
                        work ? work->bytes.size() : 0);
}

// ---- Skins ----

bool ReadSkinType(Decoder& decoder, const StoredRecord& body) {
  decoder.skin.stored.count = body.Get<uint32_t>(0);
  decoder.skin.stored.type = body.Get<uint32_t>(4);
  return true;
}

template <ChunkList OpenSkin::*list>
bool StartSkinList(Decoder& decoder, const StoredRecord& body) {
  (decoder.skin.*list).Start(body);
  decoder.skin.filled = 0;
  return true;
}

template <ChunkList OpenSkin::*list>
bool AddToSkinList(Decoder& decoder, const StoredRecord& body) {
  return (decoder.skin.*list).Put(decoder.skin.filled++, body);
}

bool UseSkin(Decoder& decoder, const StoredRecord&) {
  StoredSkin skin = decoder.skin.stored;
  skin.weightLists = decoder.skin.weightLists.bodies;
  skin.byteLists = decoder.skin.byteLists.bodies;
  std::unique_ptr<DeformationStep> step;
  return MakeSkinStep(skin, step) && (!step || decoder.AddUse(std::move(step), skin.records.bytes.size()));
}

// ---- All chunks ----

struct ChunkKind {
  uint32_t id;
  size_t leastSize;
  bool (*read)(Decoder&, const StoredRecord& body);  // false for a damaged one
};

template <auto part>
bool Restart(Decoder& decoder, const StoredRecord&) {
  std::invoke(part, decoder) = {};
  return true;
}
bool Ignore(Decoder&, const StoredRecord&) { return true; }

constexpr ChunkKind kChunkKinds[] = {
    {FourCC("OBCT"), 0, Restart<&Decoder::object>},
    {FourCC("OCLS"), 256, EnterObject},
    {FourCC("OPRC"), 0, LeaveObject},
    {FourCC("HEAD"), 0, Restart<&Decoder::Hierarchy>},
    {FourCC("HCLS"), 32,
     [](Decoder& decoder, const StoredRecord&) { return decoder.Hierarchy().hasClass = true; }},
    {FourCC("HPRC"), 0, Ignore},
    {FourCC("REGN"), 0, Restart<&Decoder::Region>},
    {FourCC("RCLS"), 392, EnterRegion},
    {FourCC("RPRC"), 0, LeaveRegion},
    {FourCC("DFRM"), 0, Restart<&Decoder::Deformer>},
    {FourCC("DCLS"), 544, ReadDeformer},
    {FourCC("WORK"), 0, ReadWork},
    {FourCC("WCLS"), 0,
     [](Decoder& decoder, const StoredRecord& body) {
       decoder.object.vertexBytes.Start(body);
       return true;
     }},
    {FourCC("WPRC"), 0,
     [](Decoder& decoder, const StoredRecord& body) {
       ChunkList& list = decoder.object.vertexBytes;
       return list.Put(list.bodies.size(), body);
     }},
    {FourCC("DPRC"), 0, UseDeformer},
    {FourCC("SKIN"), 0, Restart<&Decoder::skin>},
    {FourCC("SKNT"), 8, ReadSkinType},
    {FourCC("SKBW"), 0, StartSkinList<&OpenSkin::weightLists>},
    {FourCC("SKBP"), 0, AddToSkinList<&OpenSkin::weightLists>},
    {FourCC("SKUW"), 0, StartSkinList<&OpenSkin::byteLists>},
    {FourCC("SKUP"), 0, AddToSkinList<&OpenSkin::byteLists>},
    {FourCC("SKND"), 0,
     [](Decoder& decoder, const StoredRecord& body) {
       decoder.skin.stored.records = body;
       return true;
     }},
    {FourCC("SKNP"), 0, UseSkin},
};

bool ReadChunk(Decoder& decoder, uint32_t id, const StoredRecord& body) {
  const auto kind = std::ranges::find(kChunkKinds, id, &ChunkKind::id);
  return kind != std::end(kChunkKinds) && body.bytes.size() >= kind->leastSize && kind->read(decoder, body);
}

}  // namespace

int32_t DecodeDeformation(std::span<const uint8_t> block, DeformationSteps& steps, MemoryShare& memory) {
  constexpr size_t kHeaderSize = 16, kChunkHeaderSize = 8;
  constexpr uint32_t kVersion = 4;
  const StoredRecord stored{block};
  if (block.size() < kHeaderSize) return kBadDeformation;
  if (stored.Get<uint32_t>(0) != kVersion) return kDeformationVersion;
  const auto end = stored.Get<uint32_t>(8);
  if (end > block.size()) return kBadDeformation;

  Decoder decoder{steps, memory};
  for (size_t place = kHeaderSize; place < end && CheckHostCallback();) {
    if (block.size() - place < kChunkHeaderSize) return kBadDeformation;
    const auto id = stored.Get<uint32_t>(place), size = stored.Get<uint32_t>(place + 4);
    place += kChunkHeaderSize;
    if (size > block.size() - place || !ReadChunk(decoder, id, {block.subspan(place, size)})) {
      return kBadDeformation;
    }
    place += size;
  }
  return kDeformed;
}

}  // namespace engine
