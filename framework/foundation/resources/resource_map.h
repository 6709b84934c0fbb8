#pragma once

#include <cstdint>
#include <memory>
#include <vector>

// What a resource file holds, as its map lists it. A file comes in one of two containers:
//
//   MacBinary II   a header of 128 bytes, the data fork, the resource fork; all numbers big-endian
//   AppleSingle    a table of entries, then the forks; little-endian but for reference entries and the
//                  lengths of resources
//
// The resource fork begins with 32-bit places and lengths: data place, map place, data length, map length.
// Each resource is a 32-bit length and its bytes. The map:
//
//   24  type list's place in the map (16 bits)
//   26  name list's place in the map (16 bits)
//
//   type list: number of types - 1 (16), then for each its code (32), number of resources - 1 (16), place of
//     its reference entries in the type list (16)
//   reference entry: id (16), place in the name list or -1 (16), attributes (8), place in the data (24),
//     unused (32)

struct ResourceEntry {
  int16_t id;
  const uint8_t* name;  // a length byte and the characters, or null
  bool isPreloaded;
  uint32_t dataPlace;
  uint8_t** handle = nullptr;  // once loaded
  int64_t userCount = 0;       // who got that and have not released it
};

struct ResourceType {
  uint32_t code;
  std::vector<ResourceEntry> entries;
};

class ResourceMap {
 public:
  // Null when the file is missing, of neither container, or damaged in its map.
  static std::unique_ptr<ResourceMap> Open(const char* path);
  ~ResourceMap();
  ResourceMap(const ResourceMap&) = delete;

  // 0 for a resource that cannot be loaded: an empty one, one above 8 MB, or one that reaches beyond the
  // file.
  int32_t DataLength(const ResourceEntry& entry) const;
  bool ReadData(const ResourceEntry& entry, uint8_t* bytes, int32_t length) const;

  int64_t GetFileLength() const { return fileLength; }
  int64_t GetStamp() const { return stamp; }  // no two files that were opened have the same
  ResourceType* FindType(uint32_t code);

  std::vector<ResourceType> types;

 private:
  explicit ResourceMap(int openedFile);
  bool FindFork();
  bool ReadMap();
  bool ReadTypes(uint64_t typeList, uint64_t nameList);
  bool ReadEntries(uint64_t place, uint64_t count, uint64_t nameList, ResourceType& type);
  bool ReadAt(int64_t position, void* bytes, size_t count) const;

  template <class T>
  T Load(const uint8_t* bytes) const;

  static inline int64_t lastStamp = 0;
  const int64_t stamp = ++lastStamp;
  int file;
  int64_t fileLength;
  bool isLittleEndian = false;
  int64_t forkStart = 0, dataStart = 0;
  std::vector<uint8_t> map;
};
