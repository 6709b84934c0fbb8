#include "engine/media/file_bytes.h"

#include <algorithm>

#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

namespace engine {

FileBytes::FileBytes(FileSpec* file, uint64_t most) {
  if (errors.AbortFlag || !AnioOpenRead(file)) return;
  const uint64_t length = std::min<uint64_t>(AnioGetFileLength(file), most);
  if (length > 0) bytes = static_cast<uint8_t*>(EngineAlloc(length));
  if (bytes) {
    AnioRead(file, bytes, length);
  } else if (length > 0) {
    ReportOutOfMemory(0, 12, length, file);
  }
  AnioClose(file);
  if (!errors.AbortFlag) size = length;
}

FileBytes::~FileBytes() { EngineFree(bytes); }

}  // namespace engine
