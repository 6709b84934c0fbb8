#include "framework/foundation/resources/resource_map.h"

#include <algorithm>

#include "common/byte_order.h"
#include "platform/files.h"

static constexpr int64_t kMacBinaryBlock = 128;
static constexpr size_t kMapHeaderSize = 28, kTypeSize = 8, kEntrySize = 12;
static constexpr uint32_t kLongestResource = 0x7FFFFF;

std::unique_ptr<ResourceMap> ResourceMap::Open(const char* path) {
  const int file = platform::OpenFile(path, platform::FileAccess::read);
  if (file == platform::kNoFile) return nullptr;
  std::unique_ptr<ResourceMap> opened(new ResourceMap(file));
  return opened->FindFork() && opened->ReadMap() ? std::move(opened) : nullptr;
}

ResourceMap::ResourceMap(int openedFile) : file(openedFile), fileLength(platform::FileLength(file)) {}

ResourceMap::~ResourceMap() { platform::CloseFile(file); }

bool ResourceMap::ReadAt(int64_t position, void* bytes, size_t count) const {
  return position <= fileLength && platform::ReadFileAt(file, bytes, count, position) == count;
}

template <class T>
T ResourceMap::Load(const uint8_t* bytes) const {
  return isLittleEndian ? LoadLittleEndian<T>(bytes) : LoadBigEndian<T>(bytes);
}

static bool AreZero(const uint8_t* begin, const uint8_t* end) {
  return std::all_of(begin, end, [](uint8_t byte) { return byte == 0; });
}

static int64_t InWholeBlocks(int64_t length) {
  return (length + kMacBinaryBlock - 1) / kMacBinaryBlock * kMacBinaryBlock;
}

bool ResourceMap::FindFork() {
  uint8_t header[kMacBinaryBlock] = {};
  if (!ReadAt(0, header, 26)) return false;
  const uint32_t entryCount = LoadLittleEndian<uint16_t>(header + 24);
  isLittleEndian = LoadLittleEndian<uint32_t>(header) == 0x00051600 &&
                   LoadLittleEndian<uint32_t>(header + 4) == 0x00020000 && AreZero(header + 8, header + 24) &&
                   entryCount != 0;
  if (isLittleEndian) {
    std::vector<uint8_t> entries(entryCount * kEntrySize);
    if (!ReadAt(26, entries.data(), entries.size())) return false;
    uint32_t found = 0;  // the last entry with the id 1, or else the first one with 2
    for (const uint8_t* entry = entries.data(); entry != entries.data() + entries.size();
         entry += kEntrySize) {
      const auto id = LoadLittleEndian<uint32_t>(entry);
      if (id != 1 && (id != 2 || found != 0)) continue;
      found = id;
      forkStart = LoadLittleEndian<uint32_t>(entry + 4);
    }
    return found != 0;
  }
  if (!ReadAt(0, header, sizeof header) || header[74] != 0 || header[82] != 0 ||
      !AreZero(header + 102, header + 116) || header[1] >= 64) {
    return false;
  }
  forkStart = kMacBinaryBlock + InWholeBlocks(LoadBigEndian<uint16_t>(header + 120)) +
              InWholeBlocks(LoadBigEndian<uint32_t>(header + 83));
  return true;
}

bool ResourceMap::ReadMap() {
  uint8_t header[16];
  if (!ReadAt(forkStart, header, sizeof header)) return false;
  dataStart = forkStart + Load<uint32_t>(header);
  const int64_t mapStart = forkStart + Load<uint32_t>(header + 4);
  const auto mapLength = Load<uint32_t>(header + 12);
  if (mapLength < kMapHeaderSize || mapLength > fileLength - mapStart) return false;
  map.resize(mapLength);
  return ReadAt(mapStart, map.data(), map.size()) &&
         ReadTypes(Load<uint16_t>(map.data() + 24), Load<uint16_t>(map.data() + 26));
}

// Counts are stored less one, so that all bits set mean none.
static uint64_t StoredCount(uint16_t stored) { return uint16_t(stored + 1); }

bool ResourceMap::ReadTypes(uint64_t typeList, uint64_t nameList) {
  if (typeList + 2 > map.size()) return false;
  const uint64_t typeCount = StoredCount(Load<uint16_t>(map.data() + typeList));
  if (typeList + 2 + typeCount * kTypeSize > map.size()) return false;

  // Lists that overlap could make far more of a small map than it holds.
  uint64_t entriesLeft = map.size() / kEntrySize;
  types.reserve(typeCount);
  for (uint64_t i = 0; i < typeCount; ++i) {
    const uint8_t* stored = map.data() + typeList + 2 + i * kTypeSize;
    const uint64_t count = StoredCount(Load<uint16_t>(stored + 4));
    if (count > entriesLeft) return false;
    entriesLeft -= count;
    types.push_back({Load<uint32_t>(stored), {}});
    if (!ReadEntries(typeList + Load<uint16_t>(stored + 6), count, nameList, types.back())) return false;
  }
  return true;
}

bool ResourceMap::ReadEntries(uint64_t place, uint64_t count, uint64_t nameList, ResourceType& type) {
  if (place + count * kEntrySize > map.size()) return false;
  type.entries.reserve(count);
  for (const uint8_t* stored = map.data() + place; count > 0; --count, stored += kEntrySize) {
    const uint8_t* name = nullptr;
    if (const auto namePlace = LoadBigEndian<uint16_t>(stored + 2); namePlace != 0xFFFF) {
      const uint64_t start = nameList + namePlace;
      if (start >= map.size() || start + 1 + map[start] > map.size()) return false;
      name = map.data() + start;
    }
    type.entries.push_back({.id = LoadBigEndian<int16_t>(stored),
                            .name = name,
                            .isPreloaded = (stored[4] & 0x04) != 0,
                            .dataPlace = LoadBigEndian<uint32_t>(stored + 4) & 0xFFFFFF});
  }
  return true;
}

int32_t ResourceMap::DataLength(const ResourceEntry& entry) const {
  uint8_t stored[4];
  const int64_t start = dataStart + entry.dataPlace;
  if (!ReadAt(start, stored, sizeof stored)) return 0;
  const auto length = LoadBigEndian<uint32_t>(stored);
  return length > kLongestResource || length > fileLength - start - 4 ? 0 : int32_t(length);
}

bool ResourceMap::ReadData(const ResourceEntry& entry, uint8_t* bytes, int32_t length) const {
  return ReadAt(dataStart + entry.dataPlace + 4, bytes, size_t(length));
}

ResourceType* ResourceMap::FindType(uint32_t code) {
  const auto found = std::ranges::find(types, code, &ResourceType::code);
  return found == types.end() ? nullptr : &*found;
}
