#pragma once

#include <cstdio>
#include <vector>

#include "framework/foundation/streams/file_path.h"
#include "framework/foundation/streams/stream.h"

// A file, read and written through a large buffer. To open one for writing creates or empties it.
class FWFileStream : public FWStream {
 public:
  FWFileStream(FWAccess access, FWByteOrder byteOrder, const FWFilePath& path);
  ~FWFileStream() override;

  int64_t Read(void* buffer, int64_t count) override;
  void Write(const void* data, int64_t count) override;
  int64_t GetPosition() override;
  void SetPosition(int64_t newPosition) override;
  int64_t GetStreamSize() override;

  void Close() override;  // the next operation opens the file again, at its start and with all that is in it
  void FlushToDisk();     // for a file that will replace another: it outlives a loss of power
  const FWFilePath& GetPath() const { return path; }

 protected:
  // On a file that the platform has opened already.
  struct OpenedFile {
    FWFilePath path;
    int file;
  };
  FWFileStream(FWAccess access, FWByteOrder byteOrder, const OpenedFile& opened);

 private:
  enum class Transfer { none, read, write };

  void Attach(int opened);
  void Reopen();
  void EnsureOpen() {
    if (!file) Reopen();
  }
  void TurnTo(Transfer next);

  FWFilePath path;
  std::FILE* file = nullptr;
  Transfer last = Transfer::none;  // since the position was set
  // Our lock keeps others from changing the size. To ask the system each time would make small reads slow.
  int64_t position = 0;
  int64_t size = 0;
  std::vector<char> buffer;
};

// For a write that has just failed: says whether the disk is full.
[[noreturn]] void FWThrowWriteError();

// A new file in the system's temporary folder that goes with the stream.
class FWTempFileStream : public FWFileStream {
 public:
  FWTempFileStream(FWAccess access, FWByteOrder byteOrder);
  ~FWTempFileStream() override;

 private:
  static OpenedFile Create(FWAccess access);
};
