#include "engine/scene/sized_records.h"

#include "engine/runtime/control_input.h"
#include "engine/runtime/heaps.h"

namespace engine {

RecordReader OpenSizedRecord() {
  const int32_t length = BfioReadNumber<int32_t>(control.file);
  if (length < 0) return OpenPooledRecord(uint64_t(-int64_t(length)));

  const int64_t position = BfioTell(control.file);
  if (length > BfioGetLength(control.file) - position) {
    // The same as a bulk read past the end, but before anybody makes room for the bytes.
    ReportInternalError(FourCC("BFIO"), 3, int32_t(position), control.file);
    return RecordReader();
  }
  return RecordReader(control.file, uint64_t(length));
}

RecordReader OpenPooledRecord(uint64_t offset) {
  if (errors.AbortFlag) return RecordReader();
  if (offset >= control.poolSize) {
    ReportInternalError(FourCC("GRPR"), 1, int32_t(offset));
    return RecordReader();
  }

  const uint64_t place = offset + sizeof(int32_t);
  const int64_t filePlace = control.poolOffset + int64_t(place);
  int32_t length = -1;
  if (place <= control.poolSize) {
    uint8_t word[4];
    if (control.pool) {
      std::memcpy(word, control.pool + offset, sizeof word);
    } else {
      BfioReadAt(control.file, word, sizeof word, filePlace - 4);
    }
    length = LoadBigEndian<int32_t>(word);
  }
  if (length < 0 || place + uint64_t(length) > control.poolSize) {
    ReportInternalError(FourCC("GRPR"), control.pool ? 2 : 3, length);
    return RecordReader();
  }
  if (control.pool) return RecordReader(control.pool + place, uint64_t(length));
  return RecordReader(control.file, uint64_t(length), filePlace);
}

DataBlock GrprReadDataBlock(uint32_t tag, int32_t errorNumber) {
  RecordReader in = OpenSizedRecord();
  const DataBlock block = {static_cast<uint8_t*>(EngineAlloc(in.Length())), in.Length()};
  if (block.bytes) {
    in.ReadBytes(block.bytes, block.size);
  } else if (block.size > 0) {
    ReportOutOfMemory(tag, errorNumber, block.size);
  }
  return block;
}

MorphList GrprReadMorphList(uint32_t tag, int32_t errorNumber) {
  RecordReader in = OpenSizedRecord();
  const uint64_t count = in.Length() / sizeof(MorphTargetRec);
  auto* targets = static_cast<MorphTargetRec*>(EngineAlloc(count * sizeof(MorphTargetRec)));
  if (!targets) {
    if (in.Length() > 0) ReportOutOfMemory(tag, errorNumber, 0);
    return {};
  }
  for (uint64_t i = 0; i < count; ++i) {
    MorphTargetRec& target = targets[i];
    in.Fields(target.positionWeight, target.motionWeight, target.fileReference, target.coordinateOffset,
              target.normalOffset);
  }
  return {targets, int32_t(count)};
}

}  // namespace engine
