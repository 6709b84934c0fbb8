#pragma once

#include <memory>
#include <vector>

#include "zavuv/stream.h"

namespace Zavuv {

// Bytes in memory, in a buffer of its own or in a caller's that outlives the stream. A caller's buffer is
// overwritten in place, unless it is constant; what needs more room moves to an own one.
class Strm_MemoryStream : public Strm_Stream {
 public:
  Strm_MemoryStream() = default;
  Strm_MemoryStream(void* data, uint64_t size)
      : data(static_cast<uint8_t*>(data)), writable(static_cast<uint8_t*>(data)), size(size) {}
  Strm_MemoryStream(const void* data, uint64_t size) : data(static_cast<const uint8_t*>(data)), size(size) {}

  void Read(void* buffer, uint64_t length) override;
  void Write(const void* bytes, uint64_t length) override;
  void SetPosition(uint64_t offset) override;
  uint64_t GetPosition() override { return position; }
  uint64_t GetSize() override { return size; }
  void Reserve(uint64_t capacity) override;

  void SetData(const void* bytes, uint64_t length);  // a copy
  const uint8_t* GetData() const { return data; }
  std::unique_ptr<uint8_t[]> CopyData() const;  // null when memory runs out

 private:
  void UseOwnBuffer(uint64_t newSize);

  std::vector<uint8_t> own;
  const uint8_t* data = nullptr;
  uint8_t* writable = nullptr;  // the same, or null for constant bytes
  uint64_t size = 0;
  uint64_t position = 0;
};

}  // namespace Zavuv
