#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "common/byte_writer.h"
#include "common/file_references.h"

namespace scene_writer {

// A file that a job names. The renderer takes relative names in its program folder.
struct FileName {
  enum Kind : uint32_t {
    file = 0,
    folder = FileReference::kFolder,
    temporary = FileReference::kTemporary,
    plugin = FileReference::kPlugin,
    shader = FileReference::kShader,
    extraOutput = FileReference::kExtraOutput,
  };

  std::string path;  // with '/'
  Kind kind = file;

  FileName(std::string path, Kind kind = file) : path(std::move(path)), kind(kind) {}
  FileName(const char* path, Kind kind = file) : path(path), kind(kind) {}
  auto operator<=>(const FileName&) const = default;
};

// What a control file stores once, however often its commands and frames use it.
class SharedParts {
 public:
  uint32_t Reference(const FileName& file);  // the file's place in the table of references
  uint32_t Pool(const std::string& record);  // the record's offset in the data pool
  std::string ReferenceTable(uint32_t offset = 0, const std::string& folder = "") const;
  const std::string& DataPool() const { return pool.Content(); }

 private:
  std::vector<FileName> files;
  std::map<std::string, uint32_t> records;
  ByteWriter pool;
};

}  // namespace scene_writer
