#include "engine/output/layers/packed_rows.h"

#include "common/four_char_code.h"
#include "common/packed_row.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/heaps.h"

namespace engine {

PackedRows::PackedRows(FileSpec* file, int32_t width, int64_t count)
    : file(file), start(BfioWriteLength(file)), width(width), count(count) {
  const uint64_t tableSize = uint64_t(count) * sizeof *lengths;
  lengths = static_cast<uint16_t*>(EngineAlloc(tableSize + uint64_t(width + PackedRowLimit(width))));
  if (!lengths) {
    ReportOutOfMemory(FourCC("LAYR"), 1, 0);
    this->count = 0;
    return;
  }
  row = reinterpret_cast<uint8_t*>(lengths + count);
  packed = row + width;
  BfioWriteZeros(file, tableSize);
}

PackedRows::~PackedRows() {
  BfioWriteAt(file, lengths, uint64_t(added) * sizeof *lengths, start);
  EngineFree(lengths);
}

void PackedRows::AddRow() {
  const auto length = uint64_t(PackRow(row, width, packed) - packed);
  lengths[added++] = SwappedWord(uint16_t(length));
  BfioWriteBytes(file, packed, length);
}

}  // namespace engine
