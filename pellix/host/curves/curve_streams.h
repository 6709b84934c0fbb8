#pragma once

#include <cstdint>

// Counts the bytes that a writer would produce. Once there is an error, nothing more happens.
class CStream {
 public:
  virtual void SetPosition(int32_t newPosition) { position = newPosition; }  // of the counter alone
  virtual int32_t BytesLeft() const { return 0; }
  virtual int32_t GetPosition() const { return position; }

  // Numbers: their bytes stand in the stream in the opposite order.
  virtual void Read(void* /*number*/, int32_t size) { Count(size); }
  virtual void Write(const void* /*number*/, int32_t size) { Count(size); }
  virtual bool Match4(uint32_t /*value*/) { return false; }

  virtual void ReadRaw(void* /*bytes*/, int32_t size) { Count(size); }
  virtual void WriteRaw(const void* /*bytes*/, int32_t size) { Count(size); }

  virtual ~CStream() = default;

  enum Error : int32_t { kNoError = 0, kTooLong = -1, kNothingLeft = -2, kNoRoom = -3 };
  int32_t GetError() const { return error; }

 protected:
  bool Count(int32_t size);  // false when there is an error

  int32_t position = 0;
  int32_t error = kNoError;
};

// Reads and writes the caller's memory.
class CMemStream : public CStream {
 public:
  CMemStream(void* buffer, int32_t size);

  int32_t BytesLeft() const override { return int32_t(end - cursor); }
  void Read(void* number, int32_t size) override;
  void Write(const void* number, int32_t size) override;
  // Whether this number comes next. Another one is left to be read, though the position counts it.
  bool Match4(uint32_t value) override;
  void ReadRaw(void* bytes, int32_t size) override;
  void WriteRaw(const void* bytes, int32_t size) override;

 private:
  uint8_t* Take(int32_t size, Error errorIfShort);

  uint8_t* cursor;
  uint8_t* end;
};
