#pragma once

#include <memory>

#include "framework/foundation/streams/file_path.h"
#include "framework/foundation/streams/stream.h"

// Reads and writes the records of the framework: numbers, texts that end with a 0, and whole structures that
// a short format describes.
class FWIOStream {
 public:
  using Progress = int (*)(int64_t position, int64_t size);

  // Mode 0 reads, 1 writes, 2 and 3 do both. Layouts are numbered as FWGetLayoutRow() has them.
  FWIOStream(const FWFilePath* path, int32_t mode, int32_t layout);
  FWIOStream(const void* data, int64_t length, int32_t layout);  // both, on a copy in memory
  virtual ~FWIOStream();
  FWIOStream(const FWIOStream&) = delete;

  uint8_t ReadByte();
  int16_t ReadShort();
  int32_t ReadLong();
  float ReadFloat();
  double ReadDouble();
  double ReadExtended();
  int64_t Read(void* buffer, int64_t count);  // the bytes read: fewer at the end of a file
  void Skip(int64_t count);

  void WriteByte(int32_t value);
  void WriteShort(int16_t value);
  void WriteLong(int32_t value);
  void WriteFloat(float value);
  void WriteDouble(double value);
  void WriteExtended(double value);
  void Write(const void* data, int64_t count);

  bool AtEnd() { return GetPosition() == GetSize(); }
  int64_t GetPosition() { return stream->GetPosition(); }
  int64_t GetSize() { return stream->GetStreamSize(); }
  void SetPosition(int64_t position) { stream->SetPosition(position); }
  void SeekToEnd() { SetPosition(GetSize()); }
  void Close() { stream->Close(); }  // throws when the file could not be written to its end

  int64_t ReserveLong() { return FWStream::ReserveLong(*stream); }
  void PatchLong(int64_t position, int32_t value) { FWStream::PatchLong(*stream, position, value); }
  void PatchSize(int64_t position);      // of what follows the number there
  void PatchPosition(int64_t position);  // the current one

  // The last byte of the stream always ends the text and is not part of it.
  void ReadCString(FWString& out);
  int64_t ReadCStringBuffer(char* buffer, int32_t most);  // answers the bytes that it takes in the stream
  void SkipCString();
  void WriteCString(const char* text, int32_t most);
  void WriteString(const FWDynamicString& text);

  // Formats are counts and letters, such as "4s2sl":
  //   b, c  8 bits     f  float         X  a double, in the stream an extended number of 12 bytes
  //   s    16 bits     d  double        C  three of them
  //   l    32 bits                      M  sixteen
  // Fields lie in the record as the compiler places them, and in the stream as its layout does.
  int64_t ReadFormat(void* record, const char* format, int64_t recordSize);  // bytes read
  int64_t WriteFormat(const void* record, const char* format);               // bytes of the record

  const uint8_t* GetMemoryData() const;  // null for a file
  void SetProgress(Progress callback) { progress = callback; }
  FWStream& GetStream() { return *stream; }

 private:
  void ReportProgress();
  template <class T>
  T Reported(T value);
  void PatchOffset(int64_t position, int64_t offset);
  template <class Take>
  int64_t ReadText(Take take);

  std::unique_ptr<FWStream> stream;
  int32_t layout;
  Progress progress = nullptr;
  int64_t nextReport = 0;  // ticks
};

// Remembers a position.
class FWIOStreamMark {
 public:
  explicit FWIOStreamMark(FWIOStream& stream) : stream(stream), position(stream.GetPosition()) {}
  void Restore() { stream.SetPosition(position); }

 private:
  FWIOStream& stream;
  const int64_t position;
};
