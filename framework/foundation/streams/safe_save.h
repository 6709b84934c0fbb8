#pragma once

#include <memory>

#include "framework/foundation/streams/file_stream.h"
#include "platform/safe_replacement.h"

// Saves a file whole or not at all: it replaces the old one only when the new one is complete on the disk.
class FWSafeSave {
 public:
  FWSafeSave(FWByteOrder byteOrder, const FWFilePath& target, int32_t backups);

  FWFileStream* GetStream() const { return stream.get(); }  // null once committed
  void Commit();  // throws an FWStreamException and leaves the old file when it fails

  void GetBackupPath(int32_t number, FWFilePath* out) const;  // the target for 0

  // The target itself when it does not exist, else a path beside it that does not.
  static void MakeTempPath(const FWFilePath& target, FWFilePath* out);

 private:
  const FWFilePath target;
  platform::SafeReplacement replacement;
  std::unique_ptr<FWFileStream> stream;  // closed before an abandoned file is removed
};
