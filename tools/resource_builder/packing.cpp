#include "tools/resource_builder/packing.h"

#include <algorithm>
#include <stdexcept>

#include "common/byte_writer.h"

namespace resource_builder {

static constexpr uint32_t kDataPlace = 256;  // what lies before it belongs to the system that made the format
static constexpr uint32_t kTypeListPlace = 28;
static constexpr uint32_t kDate = 0xB492F400;  // the first second of 2000, in seconds since 1904

template <class Place>
static Place Narrowed(size_t place, size_t limit, const char* what) {
  if (place >= limit) throw std::length_error(std::string("the ") + what + " are too long for one file");
  return Place(place);
}

static std::vector<uint32_t> TypesOf(const std::vector<ResourceRecord>& resources) {
  std::vector<uint32_t> types;
  for (const ResourceRecord& resource : resources) {
    if (std::ranges::find(types, resource.type) == types.end()) types.push_back(resource.type);
  }
  return types;
}

std::string PackResourceFork(const std::vector<ResourceRecord>& resources) {
  const std::vector<uint32_t> types = TypesOf(resources);
  const size_t entriesPlace = 2 + 8 * types.size();
  ByteWriter data, typeList, entries, names;
  typeList.Add(uint16_t(types.size() - 1));
  for (const uint32_t type : types) {
    const auto place = Narrowed<uint16_t>(entriesPlace + entries.Size(), 0x10000, "lists of resources");
    uint16_t count = 0;
    for (const ResourceRecord& resource : resources) {
      if (resource.type != type) continue;
      ++count;
      entries.Add(resource.id);
      if (resource.name.empty()) {
        entries.Add(uint16_t(0xFFFF));
      } else {
        entries.Add(Narrowed<uint16_t>(names.Size(), 0xFFFF, "names"));
        names.Add(Narrowed<uint8_t>(resource.name.size(), 0x100, "characters of a name"));
        names.AddText(resource.name);
      }
      const auto dataPlace = Narrowed<uint32_t>(data.Size(), 0x1000000, "resources");
      entries.Add(uint32_t(resource.isPreloaded ? 0x04 : 0) << 24 | dataPlace, 0);
      data.Add(uint32_t(resource.bytes.size()));
      data.AddText(resource.bytes);
    }
    typeList.Add(type, uint16_t(count - 1), place);
  }
  const auto namesPlace =
      Narrowed<uint16_t>(kTypeListPlace + typeList.Size() + entries.Size(), 0x10000, "lists of resources");
  ByteWriter header;
  header.Add(kDataPlace, kDataPlace + data.Size(), data.Size(), namesPlace + names.Size());
  ByteWriter fork;
  fork.AddText(header.Content());
  fork.AddText(std::string(kDataPlace - header.Size(), '\0'));
  fork.AddText(data.Content());
  fork.AddText(header.Content());
  fork.Add(0, 0, uint16_t(kTypeListPlace), namesPlace);
  for (const ByteWriter* part : {&typeList, &entries, &names}) fork.AddText(part->Content());
  return fork.Content();
}

// CRC-16 of the polynomial 0x1021, as XMODEM has it.
static uint16_t Checksum(std::string_view bytes) {
  uint32_t sum = 0;
  for (const char byte : bytes) {
    sum ^= uint32_t(uint8_t(byte)) << 8;
    for (int bit = 0; bit < 8; ++bit) sum = sum << 1 ^ (sum & 0x8000 ? 0x1021 : 0);
  }
  return uint16_t(sum);
}

static void AddBlocks(ByteWriter& file, std::string_view fork) {
  file.AddText(fork);
  file.AddText(std::string(-fork.size() % 128, '\0'));
}

std::string PackMacBinary(std::string_view fileName, std::string_view resourceFork,
                          std::string_view dataFork) {
  const std::string_view name = fileName.substr(0, 63);
  ByteWriter file;
  file.Add(uint8_t(0), uint8_t(name.size()));
  file.AddText(name);
  file.AddText(std::string(63 - name.size(), '\0'));
  file.AddText("rsrc????");             // type and creator
  file.AddText(std::string(10, '\0'));  // flags, place in a window
  file.Add(uint32_t(dataFork.size()), uint32_t(resourceFork.size()), kDate, kDate);
  file.AddText(std::string(23, '\0'));   // comment, further headers
  file.Add(uint8_t(129), uint8_t(129));  // version II
  file.Add(Checksum(file.Content()), uint16_t(0));
  AddBlocks(file, dataFork);
  AddBlocks(file, resourceFork);
  return file.Content();
}

}  // namespace resource_builder
