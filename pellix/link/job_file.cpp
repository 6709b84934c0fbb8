#include "pellix/link/job_file.h"

#include <filesystem>

#include "platform/files.h"
#include "zavuv/file_stream.h"
#include "zavuv/special_folders.h"

using namespace Zavuv;

FS_Path GetControlFilePath() { return FS_GetSpecialFolder(kFS_ProgramFolder) / GetControlFileName(); }
bool ControlFileExists() { return FS_FileExists(GetControlFilePath()); }
FS_Path GetJobFilePath() { return FS_GetSpecialFolder(kFS_ProgramFolder) / "Pellix.job"; }

static constexpr FS_DateTime kJobDate = {
    .year = 1990, .month = 3, .day = 1, .hour = 4, .minute = 5, .second = 6};

void WriteJobFile(const FS_Path& jobFolder) {
  const std::string text = jobFolder.FolderText();
  FS_Path temporary;
  FS_MakeTempPath(FS_GetSpecialFolder(kFS_ProgramFolder), temporary);
  Strm_TempFileStream file(temporary, Strm_Mode::write);
  file.Write(text.data(), text.size());
  file.Close();
  FS_SetFileDate(temporary, kJobDate);
  if (!platform::MoveFile(temporary.FileText().c_str(), GetJobFilePath().FileText().c_str())) {
    FS_ThrowError(FS_ErrorFromLastError());
  }
}

void MoveJobToItsPlace(const FS_Path& controlFile) {
  FS_SetFileDate(controlFile, kJobDate);
  FS_MoveFile(controlFile, GetControlFilePath());
}

// Whatever has this name.
bool HasJobFile() {
  std::error_code error;
  const auto kind = std::filesystem::symlink_status(GetJobFilePath().FileText(), error).type();
  return kind != std::filesystem::file_type::not_found;
}

// In a folder that was copied all dates may be new, and a job must never run as a person's own. So the
// control file's counts only where "Pellix.job" has kept its date.
bool IsControlFileOfJob() {
  const auto hasDate = [](const FS_Path& path, bool isOfJob) {
    FS_DateTime date;
    return FS_GetFileDateImp(path, date) == kFS_Success && (date == kJobDate) == isOfJob;
  };
  const bool isOther = hasDate(GetJobFilePath(), true) && hasDate(GetControlFilePath(), false);
  return HasJobFile() && ControlFileExists() && !isOther;
}

std::optional<std::string> ReadJobFile() try {
  if (!HasJobFile()) return {};

  constexpr uint64_t kLongestPath = 4096;
  Strm_FileStream file(GetJobFilePath(), Strm_Mode::read, false);
  const uint64_t size = file.GetSize();
  if (size > kLongestPath) throw Rs_JobFileX();
  std::string folder(size, 0);
  file.Read(folder.data(), size);
  if (!folder.starts_with('/') || folder.find('\0') != folder.npos) throw Rs_JobFileX();
  return folder;
} catch (const FS_Exception&) {
  throw Rs_JobFileX();
}

void DeleteJob() {
  if (IsControlFileOfJob()) FS_DeleteFileImp(GetControlFilePath());
  if (!IsControlFileOfJob()) FS_DeleteFileImp(GetJobFilePath());
}
