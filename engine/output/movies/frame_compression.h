#pragma once

#include <optional>

#include "engine/runtime/temporary_file.h"

namespace engine {

// Where a frame is written. A movie's frame waits in a file of its own for the compressor that the job chose.
class FrameFile {
 public:
  explicit FrameFile(FileSpec* output);
  operator FileSpec*() const { return waiting ? *waiting : output; }
  void Compress() const;  // once it is written, if it has to be

 private:
  FileSpec* output;
  std::optional<TemporaryFile> waiting;
};

}  // namespace engine
