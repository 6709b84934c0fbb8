#include "pellix/host/calls.h"
#include "pellix/host/files/file_ref.h"
#include "zavuv/file_stream.h"
#include "zavuv/typed_stream.h"

using Zavuv::Strm_FileStream, Zavuv::Strm_Mode;

static_assert(kZqRead == int32_t(Strm_Mode::read) && kZqWrite == int32_t(Strm_Mode::write) &&
              kZqReadWrite == int32_t(Strm_Mode::readWrite));

ZqStream* Zq_OpenFileStream(ZqFile* file, int32_t mode) {
  if (mode < kZqRead || mode > kZqReadWrite) return nullptr;
  return With<ZqFile, ZqStream*>(file, nullptr, [=](const Zq_FileRef& reference) {
    return HandleOf<ZqStream>(new Strm_FileStream(reference.GetPath(), Strm_Mode(mode), false));
  });
}

void Zq_CloseStream(ZqStream* stream) {
  With(stream, [](Strm_FileStream& fileStream) { delete &fileStream; });
}

// ---- Positions ----

static int32_t NumberOut(uint64_t number) { return number <= INT32_MAX ? int32_t(number) : -1; }

int32_t Zq_SetStreamPosition(ZqStream* stream, int32_t position) {
  if (position < 0) return -1;
  return With(stream, -1, [=](Strm_FileStream& fileStream) {
    fileStream.SetPosition(uint64_t(position));
    return 0;
  });
}

int32_t Zq_GetStreamPosition(ZqStream* stream) {
  return With(stream, -1, [](Strm_FileStream& fileStream) { return NumberOut(fileStream.GetPosition()); });
}

int32_t Zq_GetStreamSize(ZqStream* stream) {
  return With(stream, -1, [](Strm_FileStream& fileStream) { return NumberOut(fileStream.GetSize()); });
}

// ---- Bytes ----

template <class Bytes, class Transfer>
static int32_t TransferBytes(ZqStream* stream, Bytes* bytes, int32_t* count, Transfer transfer) {
  if (!count) return -1;
  const auto transferAll = [=](Strm_FileStream& fileStream) {
    (fileStream.*transfer)(bytes, uint64_t(*count));
    return 0;
  };
  const int32_t result = bytes && *count >= 0 ? With(stream, -1, transferAll) : -1;
  if (result != 0) *count = 0;
  return result;
}

int32_t Zq_ReadStream(ZqStream* stream, void* buffer, int32_t* count) {
  return TransferBytes(stream, buffer, count, &Strm_FileStream::Read);
}

int32_t Zq_WriteStream(ZqStream* stream, const void* data, int32_t* count) {
  return TransferBytes(stream, data, count, &Strm_FileStream::Write);
}

// ---- Numbers ----

template <Number T>
static int32_t WriteNumber(ZqStream* stream, T value) {
  return With(stream, -1, [=](Strm_FileStream& fileStream) {
    Strm_WriteNumber(fileStream, value);
    return 0;
  });
}

int32_t Zq_WriteUInt8(ZqStream* stream, uint32_t value) { return WriteNumber(stream, uint8_t(value)); }
int32_t Zq_WriteSInt16(ZqStream* stream, int32_t value) { return WriteNumber(stream, int16_t(value)); }
int32_t Zq_WriteUInt16(ZqStream* stream, uint32_t value) { return WriteNumber(stream, uint16_t(value)); }
int32_t Zq_WriteSInt32(ZqStream* stream, int32_t value) { return WriteNumber(stream, value); }
int32_t Zq_WriteUInt32(ZqStream* stream, uint32_t value) { return WriteNumber(stream, value); }
int32_t Zq_WriteFloat32(ZqStream* stream, float value) { return WriteNumber(stream, value); }
int32_t Zq_WriteFloat64(ZqStream* stream, double value) { return WriteNumber(stream, value); }

template <Number T>
static int32_t ReadNumber(ZqStream* stream, T* out) {
  if (!out) return -1;
  return With(stream, -1, [=](Strm_FileStream& fileStream) {
    *out = Zavuv::Strm_ReadNumber<T>(fileStream);
    return 0;
  });
}

int32_t Zq_ReadUInt8(ZqStream* stream, uint8_t* out) { return ReadNumber(stream, out); }
int32_t Zq_ReadSInt16(ZqStream* stream, int16_t* out) { return ReadNumber(stream, out); }
int32_t Zq_ReadUInt16(ZqStream* stream, uint16_t* out) { return ReadNumber(stream, out); }
int32_t Zq_ReadSInt32(ZqStream* stream, int32_t* out) { return ReadNumber(stream, out); }
int32_t Zq_ReadUInt32(ZqStream* stream, uint32_t* out) { return ReadNumber(stream, out); }
int32_t Zq_ReadFloat32(ZqStream* stream, float* out) { return ReadNumber(stream, out); }
int32_t Zq_ReadFloat64(ZqStream* stream, double* out) { return ReadNumber(stream, out); }
