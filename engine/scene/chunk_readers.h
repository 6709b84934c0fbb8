#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/runtime/buffered_file.h"
#include "engine/runtime/control_input.h"

// Chunks of the control file have a four-character id and, by that id, their own form; nothing tells their
// length. So each kind of list has a table of the chunks that it may hold.
namespace engine {

template <class Target>
struct ChunkReader {
  uint32_t id;
  void (*read)(Target&);
};

// False, and nothing read, when the next chunk is not in the table or the run stops.
template <class Target, size_t count>
bool ReadNextChunk(const ChunkReader<Target> (&readers)[count], Target& target) {
  if (errors.AbortFlag) return false;
  const uint32_t id = BfioPeekLong(control.file);
  for (const ChunkReader<Target>& reader : readers) {
    if (reader.id != id) continue;
    BfioSkip(control.file, sizeof id);
    reader.read(target);
    return true;
  }
  return false;
}

}  // namespace engine
