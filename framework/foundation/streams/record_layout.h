#pragma once

#include <cstdint>

#include "framework/foundation/streams/stream.h"

// How a compiler places the fields of a record. Sizes and alignments are in the order of FWFieldType.
enum FWFieldType : int32_t { kFWChar, kFWShort, kFWInt, kFWLong, kFWFloat, kFWDouble, kFWFieldTypes };

struct FWLayoutRow {
  FWByteOrder byteOrder;
  int32_t sizes[kFWFieldTypes];
  int32_t alignments[kFWFieldTypes];
  bool operator==(const FWLayoutRow&) const = default;
};

const FWLayoutRow& FWGetLayoutRow(int32_t layout);  // 0 to 5
int32_t FWGetHostLayout();                          // that of this program's own records
