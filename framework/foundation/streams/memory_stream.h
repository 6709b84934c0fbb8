#pragma once

#include <cstdlib>
#include <memory>
#include <utility>

#include "framework/foundation/streams/stream.h"

// A block of memory that grows as it is written.
class FWMemoryStream : public FWStream {
 public:
  FWMemoryStream(FWAccess access, FWByteOrder byteOrder);
  FWMemoryStream(FWAccess access, FWByteOrder byteOrder, const void* data, int64_t length);  // of a copy

  int64_t Read(void* buffer, int64_t count) override;
  void Write(const void* data, int64_t count) override;
  int64_t GetPosition() override { return position; }
  void SetPosition(int64_t newPosition) override;
  int64_t GetStreamSize() override { return length; }

  // False when there is no memory for it. The caller fills the bytes that this adds.
  bool Resize(int64_t newLength);
  // Hides what lies behind the position, for as long as the stream is only read. Answers the end as it was,
  // which brings all back.
  int64_t SetEnd(int64_t end) { return std::exchange(length, end); }
  void SetGrowthBlock(int64_t size);  // blocks are multiples of it
  int64_t GetGrowthBlock() const { return growthBlock; }
  int64_t GetCapacity() const { return capacity; }
  const uint8_t* GetData() const { return data.get(); }

 private:
  struct Free {
    void operator()(uint8_t* block) const { std::free(block); }
  };
  std::unique_ptr<uint8_t[], Free> data;
  int64_t length = 0;
  int64_t capacity = 0;
  int64_t growthBlock = 1024;
  int64_t position = 0;
};
