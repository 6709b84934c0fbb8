#pragma once

#include <cstdint>

#include "common/byte_reader.h"
#include "engine/runtime/file_spec.h"

namespace engine {

// The start of a file, or all of it, in memory of the engine heap. Empty when it could not be read, which has
// been reported.
class FileBytes {
 public:
  explicit FileBytes(FileSpec* file, uint64_t most = UINT64_MAX);
  ~FileBytes();
  FileBytes(const FileBytes&) = delete;

  operator Bytes() const { return {bytes, size}; }

 private:
  uint8_t* bytes = nullptr;
  uint64_t size = 0;
};

}  // namespace engine
