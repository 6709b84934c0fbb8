#pragma once

#include <cstdint>

#include "common/byte_order.h"
#include "framework/foundation/text/exceptions.h"

struct FWRect;

enum class FWAccess : int32_t { read = 0, write = 1, readWrite = 2 };
enum class FWByteOrder : int32_t { big = 0, little = 1, native = 2 };

// Bytes that are read and written at any position. Whoever knows where bytes lie supplies the five
// primitives; numbers of all types follow from them, in the stream's byte order.
class FWStream {
 public:
  FWStream(FWAccess access, FWByteOrder byteOrder) : access(access), byteOrder(byteOrder) {}
  virtual ~FWStream() = default;
  FWStream(const FWStream&) = delete;

  virtual int64_t Read(void* buffer, int64_t count) = 0;  // the bytes read: fewer at the end of a file
  virtual void Write(const void* data, int64_t count) = 0;
  virtual int64_t GetPosition() = 0;
  virtual void SetPosition(int64_t position) = 0;
  virtual int64_t GetStreamSize() = 0;

  // Writes what is pending, and throws when that fails; a destructor could not tell.
  virtual void Close() {}

  FWAccess GetAccessMode() const { return access; }
  FWByteOrder GetByteOrder() const { return byteOrder; }
  static bool NeedsSwap(FWByteOrder order);

  void WriteBool(bool value) { WriteNumber(uint8_t(value)); }
  void WriteChar(char value) { WriteNumber(value); }
  void WriteSChar(int8_t value) { WriteNumber(value); }
  void WriteUChar(uint8_t value) { WriteNumber(value); }
  void WriteShort(int16_t value) { WriteNumber(value); }
  void WriteUShort(uint16_t value) { WriteNumber(value); }
  void WriteLong(int32_t value) { WriteNumber(value); }
  void WriteULong(uint32_t value) { WriteNumber(value); }
  void WriteFloat(float value) { WriteNumber(value); }
  void WriteDouble(double value) { WriteNumber(value); }
  void WriteLongDouble(double value) { WriteNumber(value); }

  // FWReadFailedException when the stream ends within the number.
  bool ReadBool() { return ReadNumber<uint8_t>() != 0; }
  char ReadChar() { return ReadNumber<char>(); }
  int8_t ReadSChar() { return ReadNumber<int8_t>(); }
  uint8_t ReadUChar() { return ReadNumber<uint8_t>(); }
  int16_t ReadShort() { return ReadNumber<int16_t>(); }
  uint16_t ReadUShort() { return ReadNumber<uint16_t>(); }
  int32_t ReadLong() { return ReadNumber<int32_t>(); }
  uint32_t ReadULong() { return ReadNumber<uint32_t>(); }
  float ReadFloat() { return ReadNumber<float>(); }
  double ReadDouble() { return ReadNumber<double>(); }
  double ReadLongDouble() { return ReadNumber<double>(); }

  // Exactly so many bytes, or FWReadFailedException.
  void ReadBytes(void* buffer, int64_t count);

  // ---- Tools for any stream ----

  static void Skip(FWStream& stream, int64_t count);  // forwards only

  // Leave room for a number that is known later; they answer its position.
  static int64_t ReserveLong(FWStream& stream);
  static int64_t ReserveShort(FWStream& stream);
  static int64_t ReserveChar(FWStream& stream);
  static void PatchLong(FWStream& stream, int64_t position, int32_t value);
  static void PatchShort(FWStream& stream, int64_t position, int16_t value);
  static void PatchChar(FWStream& stream, int64_t position, char value);

  static void CopyBytes(FWStream& source, int64_t count, FWStream& destination);
  static int64_t CopyStream(FWStream& source, FWStream& destination);  // all of it; answers its size
  static void AlignStream(FWStream& stream, int32_t boundary);

  // Top, left, bottom, right. Defined with the rectangles, so that streams need no pictures.
  static void WriteRect(FWStream& stream, const FWRect& rect);
  static void ReadRect(FWStream& stream, FWRect& rect);

 protected:
  // For the start of Read() and Write().
  void CheckReadAccess() const;
  void CheckWriteAccess() const;

 private:
  template <Number T>
  void WriteNumber(T value) {
    uint8_t bytes[sizeof value];
    NeedsSwap(byteOrder) ? StoreBigEndian(bytes, value) : StoreLittleEndian(bytes, value);
    Write(bytes, sizeof bytes);
  }
  template <Number T>
  T ReadNumber() {
    uint8_t bytes[sizeof(T)];
    ReadBytes(bytes, sizeof bytes);
    return NeedsSwap(byteOrder) ? LoadBigEndian<T>(bytes) : LoadLittleEndian<T>(bytes);
  }

  const FWAccess access;
  const FWByteOrder byteOrder;
};

FWByteOrder FWGetHostByteOrder();

// Reverse bytes in place.
void ReverseBytes(void* bytes, int32_t count);
void FWSwapBytes2(void* bytes);
void FWSwapBytes4(void* bytes);
void FWSwapBytes8(void* bytes);

// Remembers where a stream is. Only what has succeeded takes it back there: a failure leaves the stream where
// it happened.
class FWStreamPositionSaver {
 public:
  explicit FWStreamPositionSaver(FWStream& stream) : stream(stream), position(stream.GetPosition()) {}
  void Restore() { stream.SetPosition(position); }

 private:
  FWStream& stream;
  const int64_t position;
};

// ---- Exceptions ----

struct FWStreamException : FWException {
  using FWException::FWException;
};

struct FWOpenFailedException : FWStreamException {
  FWOpenFailedException() : FWStreamException("an error occurred opening a stream") {}
};
struct FWReadFailedException : FWStreamException {
  FWReadFailedException() : FWStreamException("an error occurred reading from a stream") {}
};
struct FWWriteFailedException : FWStreamException {
  FWWriteFailedException() : FWStreamException("an error occurred writing to a stream") {}
};
struct FWGetSizeFailedException : FWStreamException {
  FWGetSizeFailedException() : FWStreamException("an error occurred during a \"GetStreamSize\" operation") {}
};
struct FWSetPositionFailedException : FWStreamException {
  FWSetPositionFailedException()
      : FWStreamException("an error occurred while trying to set a stream's position") {}
};
struct FWGetPositionFailedException : FWStreamException {
  FWGetPositionFailedException()
      : FWStreamException("an error occurred while trying to get a stream's position") {}
};
struct FWDiskFullException : FWStreamException {
  FWDiskFullException() : FWStreamException("The disk is full") {}
};
struct FWReadAccessException : FWStreamException {
  FWReadAccessException() : FWStreamException("there was an attempt to read from a write-only stream") {}
};
struct FWWriteAccessException : FWStreamException {
  FWWriteAccessException() : FWStreamException("there was an attempt to write to a read-only stream") {}
};
