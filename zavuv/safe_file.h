#pragma once

#include <memory>

#include "platform/safe_replacement.h"
#include "zavuv/file_stream.h"

namespace Zavuv {

using Strm_StreamHolder = std::unique_ptr<Strm_FileStream>;

// Writes a new version of a file beside the old one, and replaces that only when all is well.
class Strm_SafeFile {
 public:
  Strm_SafeFile(const FS_Path& path, Strm_Mode mode, bool buffered)
      : Strm_SafeFile(path, mode, 0, buffered) {}
  Strm_SafeFile(const FS_Path& path, Strm_Mode mode, int32_t backups, bool buffered);

  Strm_Stream* GetStream() const { return stream.get(); }  // null once committed
  void Commit();                                           // leaves the old file when it throws

 private:
  FS_Path BackupPath(int32_t number) const;

  const FS_Path target;
  FS_Path temporary;
  platform::SafeReplacement replacement;
  Strm_StreamHolder stream;  // closed before an abandoned file is removed
};

}  // namespace Zavuv
