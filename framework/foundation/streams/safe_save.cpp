#include "framework/foundation/streams/safe_save.h"

#include <atomic>
#include <string>

#include "framework/foundation/text/backup_name.h"
#include "framework/foundation/text/text.h"

namespace {

size_t NameStart(const FWFilePath& path) { return path.View().rfind(path.GetSeparator()) + 1; }

void SetSibling(const FWFilePath& path, const std::string& name, FWFilePath* out) {
  const std::string sibling = std::string(path.View().substr(0, NameStart(path))) + name;
  *out = FWFilePath(sibling.c_str());
}

}  // namespace

FWSafeSave::FWSafeSave(FWByteOrder byteOrder, const FWFilePath& target, int32_t backups)
    : target(target),
      replacement(
          [this](int32_t number) {
            FWFilePath path;
            GetBackupPath(number, &path);
            return std::string(path.View());
          },
          backups,
          [this] {
            FWFilePath path;
            MakeTempPath(this->target, &path);
            return std::string(path.View());
          }),
      stream(std::make_unique<FWFileStream>(FWAccess::write, byteOrder, replacement.NewFile().c_str())) {}

void FWSafeSave::Commit() {
  stream->FlushToDisk();
  stream->Close();
  stream.reset();
  const platform::FileError error = replacement.Commit();
  if (error == platform::FileError::diskFull) throw FWDiskFullException();
  if (error != platform::FileError::none) throw FWWriteFailedException();
}

void FWSafeSave::GetBackupPath(int32_t number, FWFilePath* out) const {
  if (number <= 0) {
    *out = target;
  } else {
    SetSibling(target, FWBackupName(target.View().substr(NameStart(target)), number), out);
  }
}

void FWSafeSave::MakeTempPath(const FWFilePath& target, FWFilePath* out) {
  static std::atomic<int64_t> number = FWTickCount();
  *out = target;
  if (!target.Exists()) return;
  do SetSibling(target, std::to_string(number++), out);
  while (out->Exists());
}
