#pragma once

#include <bit>
#include <cstdint>
#include <span>

// Parameters on their way to and from a stored block. Numbers have their most significant byte first there.
namespace plugins {

void ReverseByteOrder(void* bytes, size_t count);

// Moves nothing: what is written to it is counted only.
class CStream {
 public:
  virtual ~CStream() = default;
  virtual void Read(void*, size_t size) { Count(size); }
  virtual void Write(const void*, size_t size) { Count(size); }
  virtual bool ExpectTag(uint32_t) { return false; }  // reads it, if it comes next
  virtual void ReadRaw(void*, size_t size) { Count(size); }
  virtual void WriteRaw(const void*, size_t size) { Count(size); }
  virtual size_t BytesLeft() const { return 0; }  // to read

  enum Error : int32_t { kNone = 0, kReadPastEnd = -2, kWrittenPastEnd = -3, kBadValue = -4 };
  Error error = kNone;  // after the first one no data moves
  size_t count = 0;     // of the bytes that passed

 protected:
  void Count(size_t size) { count += error ? 0 : size; }
};

class CMemStream : public CStream {
 public:
  explicit CMemStream(std::span<uint8_t> memory) : rest(memory) {}  // of the caller
  void Read(void* value, size_t size) override;
  void Write(const void* value, size_t size) override;
  bool ExpectTag(uint32_t tag) override;
  void ReadRaw(void* bytes, size_t size) override;
  void WriteRaw(const void* bytes, size_t size) override;
  size_t BytesLeft() const override { return rest.size(); }

 private:
  uint8_t* Take(size_t size, Error failure);

  std::span<uint8_t> rest;
};

// The two ways in which a list of fields passes. A record names its fields once, to either of them.
struct ReadFields {
  CStream& stream;
  template <class... Fields>
  void operator()(Fields&... fields) const {
    (stream.Read(&fields, sizeof fields), ...);
  }
};
struct WriteFields {
  CStream& stream;
  template <class... Fields>
  void operator()(const Fields&... fields) const {
    (stream.Write(&fields, sizeof fields), ...);
  }
};

}  // namespace plugins
