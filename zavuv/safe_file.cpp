#include "zavuv/safe_file.h"

#include "framework/foundation/text/backup_name.h"

namespace Zavuv {

static const FS_Path& Writable(const FS_Path& path, Strm_Mode mode) {
  if (mode == Strm_Mode::read) throw FS_FileNotFoundX();  // a new file has nothing to read
  return path;
}

Strm_SafeFile::Strm_SafeFile(const FS_Path& path, Strm_Mode mode, int32_t backups, bool buffered)
    : target(Writable(path, mode)),
      temporary(path),
      replacement([this](int32_t number) { return BackupPath(number).FileText(); }, backups,
                  [this] {
                    FS_Path folder = target;
                    folder.RemoveLastName();
                    FS_MakeTempPath(folder, temporary);
                    return temporary.FileText();
                  }),
      stream(std::make_unique<Strm_FileStream>(temporary, mode, buffered)) {}

void Strm_SafeFile::Commit() {
  stream->Close();
  stream.reset();
  FS_ThrowError(FS_ErrorOf(replacement.Commit()));
}

FS_Path Strm_SafeFile::BackupPath(int32_t number) const {
  FS_Path path = target;
  if (number > 0) {
    path.RemoveLastName();
    path.AppendName(FWBackupName(target.GetLastName(), number));
  }
  return path;
}

}  // namespace Zavuv
