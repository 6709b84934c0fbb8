#include "zavuv/file_stream.h"

#include <cerrno>

#include "platform/files.h"

namespace Zavuv {

// ---- The open file ----

static int Open(const FS_Path& path, Strm_Mode mode) {
  using platform::FileAccess;
  const std::string text = path.FileText();
  int file = platform::kNoFile;
  switch (mode) {
    case Strm_Mode::read:
      if (!FS_FileExists(path)) throw FS_FileNotFoundX();
      file = platform::OpenFile(text.c_str(), FileAccess::read);
      break;
    case Strm_Mode::write:
      file = platform::OpenFile(text.c_str(), FileAccess::createWrite);
      break;
    case Strm_Mode::readWrite:
      file = platform::OpenFile(text.c_str(), FileAccess::keepReadWrite);
      break;
  }
  if (file == platform::kNoFile) throw FS_FileNotOpenX();
  return file;
}

Strm_FileStreamImp::Strm_FileStreamImp(const FS_Path& path, Strm_Mode mode)
    : mode(mode), file(Open(path, mode)), sizeAtOpen(uint64_t(platform::FileLength(file))) {}

Strm_FileStreamImp::~Strm_FileStreamImp() {
  if (file != platform::kNoFile) platform::CloseFile(file);
}

void Strm_FileStreamImp::Close() {
  Flush();
  const bool flushed = platform::FlushFile(file);
  if (!flushed) FS_ThrowWriteError();
  const bool closed = platform::CloseFile(file);
  file = platform::kNoFile;
  if (!closed) FS_ThrowWriteError();
}

void Strm_FileStreamImp::Read(void* buffer, uint64_t length) {
  errno = 0;
  const uint64_t count = platform::ReadFileAt(file, buffer, length, int64_t(position));
  position += count;
  if (count == length) return;
  if (errno != 0) throw FS_ReadErrorX();
  throw FS_EndOfDataX();
}

uint64_t Strm_FileStreamImp::Put(const void* data, uint64_t length) {
  const uint64_t count = platform::WriteFileAt(file, data, length, int64_t(position));
  position += count;
  return count;
}

void Strm_FileStreamImp::Write(const void* data, uint64_t length) {
  if (Put(data, length) != length) FS_ThrowWriteError();
}

void Strm_FileStreamImp::SetPosition(uint64_t offset) {
  if (offset > uint64_t(INT64_MAX)) throw FS_EndOfDataX();
  position = offset;
}

uint64_t Strm_FileStreamImp::GetSize() {
  if (mode == Strm_Mode::read) return sizeAtOpen;
  const int64_t length = platform::FileLength(file);
  if (length < 0) FS_ThrowError(FS_ErrorFromLastError());
  return uint64_t(length);
}

// ---- Collected writes ----

Strm_FileStreamBuf::~Strm_FileStreamBuf() {
  try {
    Flush();
  } catch (const FS_Exception&) {  // who must know closes the stream
  }
}

void Strm_FileStreamBuf::Flush() {
  if (pending.empty()) return;
  const uint64_t written = Put(pending.data(), pending.size());
  pending.erase(pending.begin(), pending.begin() + ptrdiff_t(written));
  if (!pending.empty()) FS_ThrowWriteError();
}

void Strm_FileStreamBuf::Read(void* buffer, uint64_t length) {
  Flush();
  Strm_FileStreamImp::Read(buffer, length);
}

void Strm_FileStreamBuf::Write(const void* data, uint64_t length) {
  if (length > bufferSize - pending.size()) {
    Flush();
    Strm_FileStreamImp::Write(data, length);
  } else {
    const auto* const bytes = static_cast<const uint8_t*>(data);
    pending.reserve(bufferSize);
    pending.insert(pending.end(), bytes, bytes + length);
  }
}

void Strm_FileStreamBuf::SetPosition(uint64_t offset) {
  Flush();
  Strm_FileStreamImp::SetPosition(offset);
}

uint64_t Strm_FileStreamBuf::GetSize() {
  Flush();
  return Strm_FileStreamImp::GetSize();
}

void Strm_FileStreamBuf::SetBufferSize(uint64_t size) {
  Flush();
  pending = {};
  bufferSize = size;
}

// ---- Streams ----

static std::unique_ptr<Strm_FileStreamImp> MakeImp(const FS_Path& path, Strm_Mode mode, bool buffered) {
  if (buffered) return std::make_unique<Strm_FileStreamBuf>(path, mode);
  return std::make_unique<Strm_FileStreamNoBuf>(path, mode);
}

Strm_FileStream::Strm_FileStream(const FS_Path& path, Strm_Mode mode, bool buffered)
    : file(MakeImp(path, mode, buffered)) {}

Strm_TempFileStream::~Strm_TempFileStream() {
  file.reset();  // an open file isn't deleted
  FS_DeleteFileImp(path);
}

}  // namespace Zavuv
