#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "common/byte_reader.h"

// A file that a control file names. Its commands say only a number, the file's place in one table.
struct FileReference {
  enum Flag : uint32_t {
    kFolder = 2,
    kTemporary = 4,       // in the job's temporary folder
    kPlugin = 0x10,       // a library of "Zq Sockets"
    kShader = 0x20,       // one of "Zq Shaders"
    kExtraOutput = 0x40,  // written beside the pictures
  };
  using Names = std::vector<std::string>;  // an empty first one makes the path absolute

  uint32_t flags = 0;
  uint32_t word = 0;  // kept as it is
  uint32_t type = 0;  // four characters
  uint16_t year = 0;
  uint8_t month = 0, day = 0, hour = 0, minute = 0, second = 0;
  Names shownPath = {};  // under which people know the file
  Names localPath = {};  // where it lies on this machine; when empty, it is the one above

  const Names& Path() const { return localPath.empty() ? shownPath : localPath; }
  bool NamesNothing() const { return std::ranges::all_of(Path(), &std::string::empty); }
};

// Where a control file's header tells the table's size and its offset.
constexpr uint32_t kReferencesSizeAt = 16, kReferencesOffsetAt = 20;

// Nothing when the table is of another version, or does not hold what it says.
std::optional<FileReference> ReadFileReference(Bytes table, uint32_t index);
std::optional<std::vector<FileReference>> ReadFileReferences(Bytes table);

// The table as it stands at that offset of its control file.
std::string WriteFileReferences(std::span<const FileReference> files, uint32_t offset);
