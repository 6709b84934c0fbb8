#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "platform/file_error.h"

namespace platform {

// Moves a whole new file to the place of an old one, if there is one, and gives it the old one's rights.
// Refuses while somebody else uses the old one, or when it may not be written.
bool ReplaceFile(const char* newFile, const char* target);

// Puts a whole new file in the place of a person's file, and keeps old ones as numbered backups. At any
// moment there is a whole file at the target, the old one or the new one. A target that does not exist yet is
// written in place.
class SafeReplacement {
 public:
  using BackupPath = std::function<std::string(int32_t number)>;  // number 0 is the target
  using NextPath = std::function<std::string()>;  // another one in the target's folder each time

  SafeReplacement(BackupPath pathOf, int32_t backups, const NextPath& nextTemporary);
  ~SafeReplacement();  // removes the new file unless it has taken its place
  SafeReplacement(const SafeReplacement&) = delete;

  const std::string& NewFile() const { return newFile; }  // to be written under this path

  // Once the new file is closed and has reached the disk. A failure leaves the target as it was.
  FileError Commit();

 private:
  void MakeNewFile(const NextPath& nextTemporary);
  bool Exists(int32_t number) const;
  bool KeepOldFiles(int heldTarget) const;

  const BackupPath pathOf;
  const int32_t backups;
  const std::string target;
  std::string newFile;
  bool ownsNewFile = false;  // made here, and not in its place yet
};

}  // namespace platform
