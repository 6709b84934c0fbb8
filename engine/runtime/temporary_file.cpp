#include "engine/runtime/temporary_file.h"

#include "engine/runtime/error_state.h"

namespace engine {

TemporaryFile::TemporaryFile(const char* purpose) {
  AnioDeleteByName(nullptr, AnioTemporaryName(purpose).c_str(), &file);
}

TemporaryFile::TemporaryFile(const char* purpose, FileSpec* old) {
  if (AnioOpenReadWrite(old)) AnioClose(old);
  AnioDeleteByName(old, AnioTemporaryName(purpose).c_str(), &file);
}

TemporaryFile::~TemporaryFile() {
  if (!isMoved) AnioDelete(file);
  AnioFreeFileSpec(file);
}

void TemporaryFile::Replace(const FileSpec* old) {
  if (!errors.AbortFlag) AnioRename(file, old);
  isMoved = !errors.AbortFlag;
}

}  // namespace engine
