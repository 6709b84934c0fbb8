#pragma once

#include <cstdint>

#include "common/byte_order.h"
#include "zavuv/exceptions.h"

namespace Zavuv {

// Moves exactly as many bytes as asked, or throws.
class Strm_Stream {
 public:
  Strm_Stream() = default;
  virtual ~Strm_Stream() = default;
  Strm_Stream(const Strm_Stream&) = delete;

  virtual void Read(void* buffer, uint64_t length) = 0;
  virtual void Write(const void* data, uint64_t length) = 0;
  virtual void SetPosition(uint64_t offset) = 0;
  virtual uint64_t GetPosition() = 0;
  virtual uint64_t GetSize() = 0;
  virtual void Reserve(uint64_t size) = 0;  // room for so many bytes; the size stays
};

}  // namespace Zavuv
