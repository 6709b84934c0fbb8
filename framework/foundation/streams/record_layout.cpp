#include "framework/foundation/streams/record_layout.h"

#include <algorithm>
#include <iterator>

#include "framework/foundation/text/exceptions.h"

constexpr FWLayoutRow kLayouts[] = {
    {FWByteOrder::big, {1, 2, 4, 4, 4, 8}, {1, 1, 1, 1, 1, 1}},  // packed
    {FWByteOrder::big, {1, 2, 4, 4, 4, 8}, {1, 2, 2, 2, 2, 2}},
    {FWByteOrder::big, {1, 2, 4, 4, 4, 8}, {1, 2, 4, 4, 4, 4}},
    {FWByteOrder::big, {1, 2, 4, 4, 4, 8}, {1, 2, 2, 2, 2, 2}},
    {FWByteOrder::little, {1, 2, 4, 4, 4, 8}, {1, 2, 4, 4, 4, 8}},
    {FWByteOrder::big, {1, 2, 4, 4, 4, 8}, {1, 2, 4, 4, 4, 8}},
};

const FWLayoutRow& FWGetLayoutRow(int32_t layout) {
  if (layout >= 0 && layout < int32_t(std::size(kLayouts))) return kLayouts[layout];
  FWReportAssertion("", "FWIOStream", 57);
  return kLayouts[0];
}

// A long has 32 bits in all records.
constexpr FWLayoutRow kHost = {
    FWByteOrder::little,  // as common/byte_order.h makes sure
    {sizeof(char), sizeof(int16_t), sizeof(int), sizeof(int32_t), sizeof(float), sizeof(double)},
    {alignof(char), alignof(int16_t), alignof(int), alignof(int32_t), alignof(float), alignof(double)}};
constexpr auto kHostLayout = int32_t(std::ranges::find(kLayouts, kHost) - kLayouts);
static_assert(kHostLayout < int32_t(std::size(kLayouts)),
              "no layout has records as this compiler makes them");

int32_t FWGetHostLayout() { return kHostLayout; }
