#pragma once

#include "engine/runtime/file_spec.h"

namespace engine {

// A file for the engine's own use, which lives as long as its owner. No other program that shares the folder
// has one of the same name.
class TemporaryFile {
 public:
  explicit TemporaryFile(const char* purpose);  // in the temporary folder

  // Beside an old file, whose place it can take once it is whole. The run stops at once where the old one
  // refuses that.
  TemporaryFile(const char* purpose, FileSpec* old);

  ~TemporaryFile();
  TemporaryFile(const TemporaryFile&) = delete;
  TemporaryFile& operator=(const TemporaryFile&) = delete;

  operator FileSpec*() const { return file; }
  void Replace(const FileSpec* old);  // unless the run stops

 private:
  FileSpec* file = nullptr;
  bool isMoved = false;
};

}  // namespace engine
