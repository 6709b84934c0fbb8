#include "framework/foundation/streams/file_stream.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <string>
#include <utility>

#include "framework/foundation/text/text.h"
#include "platform/file_error.h"
#include "platform/files.h"

using platform::FileAccess, platform::FileError;

void FWThrowWriteError() {
  if (platform::LastFileError() == FileError::diskFull) throw FWDiskFullException();
  throw FWWriteFailedException();
}

// ---- Opening and closing ----

[[noreturn]] static void ThrowOpenError() {
  if (platform::LastFileError() == FileError::diskFull) throw FWDiskFullException();
  throw FWOpenFailedException();
}

static int OpenOrThrow(const FWFilePath& path, FileAccess access) {
  errno = 0;
  const int file = platform::OpenFile(path.GetText(), access);
  if (file == platform::kNoFile) ThrowOpenError();
  return file;
}

static FileAccess FirstAccess(FWAccess access) {
  switch (access) {
    case FWAccess::read:
      return FileAccess::read;
    case FWAccess::write:
      return FileAccess::createWrite;
    case FWAccess::readWrite:
      return FileAccess::createReadWrite;
  }
  throw FWOpenFailedException();
}

FWFileStream::FWFileStream(FWAccess access, FWByteOrder byteOrder, const FWFilePath& path)
    : FWFileStream(access, byteOrder, {path, OpenOrThrow(path, FirstAccess(access))}) {}

FWFileStream::FWFileStream(FWAccess access, FWByteOrder byteOrder, const OpenedFile& opened)
    : FWStream(access, byteOrder), path(opened.path), buffer(256 << 10) {
  Attach(opened.file);
}

void FWFileStream::Reopen() {
  Attach(OpenOrThrow(path, GetAccessMode() == FWAccess::read    ? FileAccess::read
                           : GetAccessMode() == FWAccess::write ? FileAccess::write
                                                                : FileAccess::readWrite));
}

void FWFileStream::Attach(int opened) {
  const bool reads = GetAccessMode() != FWAccess::write, writes = GetAccessMode() != FWAccess::read;
  file = fdopen(opened, !writes ? "rb" : reads ? "rb+" : "wb");
  if (!file) {
    platform::CloseFile(opened);
    throw FWOpenFailedException();
  }
  std::setvbuf(file, buffer.data(), _IOFBF, buffer.size());
  last = Transfer::none;
  position = 0;
  size = platform::FileLength(opened);
}

FWFileStream::~FWFileStream() {
  if (file) std::fclose(file);
}

void FWFileStream::Close() {
  if (!file) return;
  std::FILE* const closing = std::exchange(file, nullptr);
  errno = 0;
  const bool written =
      GetAccessMode() == FWAccess::read || (std::fflush(closing) == 0 && !std::ferror(closing));
  const int reason = errno;
  if (std::fclose(closing) == 0 && written) return;
  if (!written) errno = reason;
  FWThrowWriteError();
}

void FWFileStream::FlushToDisk() {
  EnsureOpen();
  errno = 0;
  if (std::fflush(file) != 0 || !platform::FlushFile(fileno(file))) FWThrowWriteError();
}

// ---- Reading and writing ----

// The C library wants a change of position between reading and writing.
void FWFileStream::TurnTo(Transfer next) {
  if (last != next && last != Transfer::none) SetPosition(position);
  last = next;
}

int64_t FWFileStream::Read(void* data, int64_t count) {
  CheckReadAccess();
  if (count < 0) throw FWReadFailedException();
  EnsureOpen();
  TurnTo(Transfer::read);
  const auto done = int64_t(std::fread(data, 1, size_t(count), file));
  position += done;
  if (done != count && std::ferror(file)) throw FWReadFailedException();
  return done;
}

void FWFileStream::Write(const void* data, int64_t count) {
  CheckWriteAccess();
  if (count < 0) throw FWWriteFailedException();
  if (count == 0) return;
  EnsureOpen();
  TurnTo(Transfer::write);
  errno = 0;
  const auto done = int64_t(std::fwrite(data, 1, size_t(count), file));
  position += done;
  size = std::max(size, position);
  if (done != count) FWThrowWriteError();
}

// ---- Positions ----

int64_t FWFileStream::GetPosition() {
  EnsureOpen();
  return position;
}

int64_t FWFileStream::GetStreamSize() {
  EnsureOpen();
  if (size < 0) throw FWGetSizeFailedException();
  return size;
}

void FWFileStream::SetPosition(int64_t newPosition) {
  EnsureOpen();
  errno = 0;
  if (newPosition < 0 || fseeko(file, newPosition, SEEK_SET) != 0) {
    if (platform::LastFileError() == FileError::diskFull) throw FWDiskFullException();
    throw FWSetPositionFailedException();
  }
  position = newPosition;
  last = Transfer::none;
}

// ---- Temporary files ----

FWTempFileStream::FWTempFileStream(FWAccess access, FWByteOrder byteOrder)
    : FWFileStream(access, byteOrder, Create(access)) {}

FWFileStream::OpenedFile FWTempFileStream::Create(FWAccess access) {
  static std::atomic<int64_t> number = FWTickCount();
  if (access == FWAccess::read) throw FWOpenFailedException();
  FWFilePath folder;
  FWGetTempPath(folder);
  for (;;) {
    FWFilePath path = folder;
    path.AppendName((std::to_string(number++) + ".tmp").c_str());
    errno = 0;
    const int file = platform::OpenNewFile(path.GetText(), 0600);
    if (file != platform::kNoFile) return {path, file};
    const FileError error = platform::LastFileError();
    if (error != FileError::exists && error != FileError::inUse) ThrowOpenError();
  }
}

FWTempFileStream::~FWTempFileStream() { std::remove(GetPath().GetText()); }
