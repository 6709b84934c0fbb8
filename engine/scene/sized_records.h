#pragma once

#include <cstdint>

#include "engine/scene/record_codecs.h"

// A sized record of the control file is a signed 32-bit length and that many bytes. A negative length stands
// alone: without its sign it is the place in the data pool where the record lies, with a length of its own.
namespace engine {

// Errors carry the tag 'GRPR', and give an empty record.
RecordReader OpenSizedRecord();
RecordReader OpenPooledRecord(uint64_t offset);

// Reads the next sized record of the control file over a record that holds the defaults. The answer is the
// stored length; bytes beyond the fields known today are skipped. Group and blur records have a compact form.
template <class Record, class... Compact>
int32_t GrprReadSizedRecord(Record& record, Compact... compact) {
  RecordReader in = OpenSizedRecord();
  Decode(in, record, compact...);
  return int32_t(in.Length());
}

// Records of any length, as new blocks of the general heap; null for an empty one. Without room for them they
// report the error under this number.
DataBlock GrprReadDataBlock(uint32_t tag, int32_t errorNumber);

struct MorphList {
  MorphTargetRec* targets = nullptr;
  int32_t count = 0;
};
MorphList GrprReadMorphList(uint32_t tag, int32_t errorNumber);

}  // namespace engine
