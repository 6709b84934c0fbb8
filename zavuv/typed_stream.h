#pragma once

#include "zavuv/stream.h"

// Numbers of fixed width in any stream.
namespace Zavuv {

enum class Strm_ByteOrder : uint32_t { big = 0, host = 1 };

template <Number T>
void Strm_WriteNumber(Strm_Stream& stream, T value, Strm_ByteOrder order = Strm_ByteOrder::big) {
  uint8_t bytes[sizeof value];
  order == Strm_ByteOrder::big ? StoreBigEndian(bytes, value) : StoreLittleEndian(bytes, value);
  stream.Write(bytes, sizeof bytes);
}

template <Number T>
T Strm_ReadNumber(Strm_Stream& stream, Strm_ByteOrder order = Strm_ByteOrder::big) {
  uint8_t bytes[sizeof(T)];
  stream.Read(bytes, sizeof bytes);
  return order == Strm_ByteOrder::big ? LoadBigEndian<T>(bytes) : LoadLittleEndian<T>(bytes);
}

inline void Strm_WriteUInt8(Strm_Stream& stream, uint8_t value) { Strm_WriteNumber(stream, value); }
inline void Strm_WriteSInt8(Strm_Stream& stream, int8_t value) { Strm_WriteNumber(stream, value); }
inline void Strm_WriteUInt16(Strm_Stream& stream, uint16_t value) { Strm_WriteNumber(stream, value); }
inline void Strm_WriteSInt16(Strm_Stream& stream, int16_t value) { Strm_WriteNumber(stream, value); }
inline void Strm_WriteUInt32(Strm_Stream& stream, uint32_t value) { Strm_WriteNumber(stream, value); }
inline void Strm_WriteSInt32(Strm_Stream& stream, int32_t value) { Strm_WriteNumber(stream, value); }
inline void Strm_WriteUInt64(Strm_Stream& stream, uint64_t value) { Strm_WriteNumber(stream, value); }
inline void Strm_WriteSInt64(Strm_Stream& stream, int64_t value) { Strm_WriteNumber(stream, value); }
inline void Strm_WriteFloat32(Strm_Stream& stream, float value) { Strm_WriteNumber(stream, value); }
inline void Strm_WriteFloat64(Strm_Stream& stream, double value) { Strm_WriteNumber(stream, value); }

inline uint8_t Strm_ReadUInt8(Strm_Stream& stream) { return Strm_ReadNumber<uint8_t>(stream); }
inline int8_t Strm_ReadSInt8(Strm_Stream& stream) { return Strm_ReadNumber<int8_t>(stream); }
inline uint16_t Strm_ReadUInt16(Strm_Stream& stream) { return Strm_ReadNumber<uint16_t>(stream); }
inline int16_t Strm_ReadSInt16(Strm_Stream& stream) { return Strm_ReadNumber<int16_t>(stream); }
inline uint32_t Strm_ReadUInt32(Strm_Stream& stream) { return Strm_ReadNumber<uint32_t>(stream); }
inline int32_t Strm_ReadSInt32(Strm_Stream& stream) { return Strm_ReadNumber<int32_t>(stream); }
inline uint64_t Strm_ReadUInt64(Strm_Stream& stream) { return Strm_ReadNumber<uint64_t>(stream); }
inline int64_t Strm_ReadSInt64(Strm_Stream& stream) { return Strm_ReadNumber<int64_t>(stream); }
inline float Strm_ReadFloat32(Strm_Stream& stream) { return Strm_ReadNumber<float>(stream); }
inline double Strm_ReadFloat64(Strm_Stream& stream) { return Strm_ReadNumber<double>(stream); }

// A stream together with the byte order of its numbers.
class Strm_TypedStream {
 public:
  Strm_TypedStream(Strm_Stream& stream, Strm_ByteOrder order) : stream(stream), order(order) {}
  Strm_Stream& GetStream() const { return stream; }

  void WriteUInt8(uint8_t value) { Strm_WriteNumber(stream, value, order); }
  void WriteSInt8(int8_t value) { Strm_WriteNumber(stream, value, order); }
  void WriteUInt16(uint16_t value) { Strm_WriteNumber(stream, value, order); }
  void WriteSInt16(int16_t value) { Strm_WriteNumber(stream, value, order); }
  void WriteUInt32(uint32_t value) { Strm_WriteNumber(stream, value, order); }
  void WriteSInt32(int32_t value) { Strm_WriteNumber(stream, value, order); }
  void WriteUInt64(uint64_t value) { Strm_WriteNumber(stream, value, order); }
  void WriteSInt64(int64_t value) { Strm_WriteNumber(stream, value, order); }
  void WriteFloat32(float value) { Strm_WriteNumber(stream, value, order); }
  void WriteFloat64(double value) { Strm_WriteNumber(stream, value, order); }

  uint8_t ReadUInt8() { return Strm_ReadNumber<uint8_t>(stream, order); }
  int8_t ReadSInt8() { return Strm_ReadNumber<int8_t>(stream, order); }
  uint16_t ReadUInt16() { return Strm_ReadNumber<uint16_t>(stream, order); }
  int16_t ReadSInt16() { return Strm_ReadNumber<int16_t>(stream, order); }
  uint32_t ReadUInt32() { return Strm_ReadNumber<uint32_t>(stream, order); }
  int32_t ReadSInt32() { return Strm_ReadNumber<int32_t>(stream, order); }
  uint64_t ReadUInt64() { return Strm_ReadNumber<uint64_t>(stream, order); }
  int64_t ReadSInt64() { return Strm_ReadNumber<int64_t>(stream, order); }
  float ReadFloat32() { return Strm_ReadNumber<float>(stream, order); }
  double ReadFloat64() { return Strm_ReadNumber<double>(stream, order); }

 private:
  Strm_Stream& stream;
  const Strm_ByteOrder order;
};

}  // namespace Zavuv
