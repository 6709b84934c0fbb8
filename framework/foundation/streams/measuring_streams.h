#pragma once

#include "framework/foundation/streams/stream.h"

// Passes everything on to another stream, and adds up the bytes that go through.
class FWChecksumStream : public FWStream {
 public:
  explicit FWChecksumStream(FWStream& inner)  // which outlives it
      : FWStream(inner.GetAccessMode(), inner.GetByteOrder()), inner(inner) {}

  int64_t Read(void* buffer, int64_t count) override;
  void Write(const void* data, int64_t count) override;
  int64_t GetPosition() override { return inner.GetPosition(); }
  void SetPosition(int64_t position) override { inner.SetPosition(position); }
  int64_t GetStreamSize() override { return inner.GetStreamSize(); }
  void Close() override { inner.Close(); }

  uint32_t GetSum() const { return sum; }
  void ResetSum() { sum = 0; }

 private:
  void Add(const void* bytes, int64_t count);

  FWStream& inner;
  uint32_t sum = 0;
};

// Keeps nothing of what is written, and tells how much it would be.
class FWCountingStream : public FWStream {
 public:
  FWCountingStream() : FWStream(FWAccess::write, FWByteOrder::native) {}

  int64_t Read(void* /*buffer*/, int64_t /*count*/) override { return 0; }
  void Write(const void* data, int64_t count) override;
  int64_t GetPosition() override { return position; }
  void SetPosition(int64_t newPosition) override;
  int64_t GetStreamSize() override { return size; }

 private:
  int64_t size = 0;  // the highest position that was written up to
  int64_t position = 0;
};
