#pragma once

#include <memory>
#include <vector>

#include "zavuv/files.h"
#include "zavuv/stream.h"

namespace Zavuv {

enum class Strm_Mode : int32_t {
  read = 0,       // an existing file, as long as it is now
  write = 1,      // created or emptied
  readWrite = 2,  // created, or as it is
};

// The file behind a stream. It writes at once, or collects small writes.
class Strm_FileStreamImp {
 public:
  Strm_FileStreamImp(const FS_Path& path, Strm_Mode mode);
  virtual ~Strm_FileStreamImp();
  Strm_FileStreamImp(const Strm_FileStreamImp&) = delete;

  virtual void Read(void* buffer, uint64_t length);
  virtual void Write(const void* data, uint64_t length);
  virtual void SetPosition(uint64_t offset);
  virtual uint64_t GetPosition() { return position; }
  virtual uint64_t GetSize();
  virtual void Flush() = 0;
  virtual uint64_t GetBufferSize() = 0;
  virtual void SetBufferSize(uint64_t size) = 0;
  void Close();

 protected:
  uint64_t Put(const void* data, uint64_t length);  // the number of bytes written

  uint64_t position = 0;

 private:
  const Strm_Mode mode;
  int file;
  uint64_t sizeAtOpen = 0;
};

class Strm_FileStreamNoBuf final : public Strm_FileStreamImp {
 public:
  using Strm_FileStreamImp::Strm_FileStreamImp;
  void Flush() override {}
  uint64_t GetBufferSize() override { return 0; }
  void SetBufferSize(uint64_t) override {}
};

class Strm_FileStreamBuf final : public Strm_FileStreamImp {
 public:
  using Strm_FileStreamImp::Strm_FileStreamImp;
  ~Strm_FileStreamBuf() override;

  void Read(void* buffer, uint64_t length) override;
  void Write(const void* data, uint64_t length) override;
  void SetPosition(uint64_t offset) override;
  uint64_t GetPosition() override { return position + pending.size(); }
  uint64_t GetSize() override;
  void Flush() override;
  uint64_t GetBufferSize() override { return bufferSize; }
  void SetBufferSize(uint64_t size) override;

 private:
  uint64_t bufferSize = 2'000'000;
  std::vector<uint8_t> pending;  // belongs at `position`
};

// A file that is open as long as the stream lives.
class Strm_FileStream : public Strm_Stream {
 public:
  Strm_FileStream(const FS_Path& path, Strm_Mode mode, bool buffered);

  void Read(void* buffer, uint64_t length) override { file->Read(buffer, length); }
  void Write(const void* data, uint64_t length) override { file->Write(data, length); }
  void SetPosition(uint64_t offset) override { file->SetPosition(offset); }
  uint64_t GetPosition() override { return file->GetPosition(); }
  uint64_t GetSize() override { return file->GetSize(); }
  void Reserve(uint64_t) override {}

  void Flush() { file->Flush(); }  // to the system
  uint64_t GetBufferSize() { return file->GetBufferSize(); }
  void SetBufferSize(uint64_t size) { file->SetBufferSize(size); }

  // For who must know that all is well: everything has reached the disk when this returns. It is the last
  // use.
  void Close() { file->Close(); }

 protected:
  std::unique_ptr<Strm_FileStreamImp> file;
};

// Its file goes with it.
class Strm_TempFileStream : public Strm_FileStream {
 public:
  Strm_TempFileStream(const FS_Path& path, Strm_Mode mode) : Strm_FileStream(path, mode, false), path(path) {}
  ~Strm_TempFileStream() override;

 private:
  const FS_Path path;
};

}  // namespace Zavuv
