#include "slave/master/job_names.h"

#include <algorithm>
#include <charconv>

#include "common/four_char_code.h"
#include "slave/folders/folder_tools.h"
#include "zavuv/file_types.h"
#include "zavuv/files.h"
#include "zavuv/special_folders.h"

using namespace Zavuv;

static constexpr uint32_t kControlFile = FourCC("ZqDC"), kTicket = FourCC("TVTK"), kPicture = FourCC("ZqDI");
static constexpr std::string_view kControlPrefix = "PellixTemp", kFramePrefix = "Frame";
static constexpr size_t kFrameDigits = 7, kTimeStampDigits = 14;

static InitCounter users;

void Jf_StartUp() {
  users.Start([] {
    FS_StartupGuard fileSystem;
    FS_RegisterFileType(kControlFile, "pxq", FourCC("ZqAR"));
    FS_RegisterFileType(kTicket, "tvk", FourCC("TARV"));
    fileSystem.Dismiss();
  });
}

void Jf_ShutDown() {
  if (users.Decrement()) FS_Shutdown();
}

// ---- Folders ----

static FS_Path OfType(FS_Path file, uint32_t type) {
  file.SetFileType(type);
  return file;
}

FS_Path Jf_GetJobsFolder() { return FS_GetSpecialFolder(kFS_ProgramFolder) / "Tarvona Jobs"; }

static FS_Path FolderOfJob(std::string_view prefix, std::string_view name) {
  if (!IsPlainFileName(name)) throw FS_BadPathNameX();
  return Jf_GetJobsFolder() / std::string(prefix).append(name);
}

FS_Path Jf_GetJobFolder(std::string_view job) { return FolderOfJob("", job); }
FS_Path Jf_GetTicketPath(std::string_view job) {
  return OfType(Jf_GetJobFolder(job) / "Tarvona_temp", kTicket);
}
FS_Path Jf_GetControlFolder(std::string_view job) { return Jf_GetJobFolder(job) / "Control Files"; }
FS_Path Jf_GetControlPath(std::string_view job, uint32_t frame) {
  return OfType(Jf_GetControlFolder(job) / Jf_MakeControlName(frame), kControlFile);
}
FS_Path Jf_GetOutputFolder(std::string_view job) { return Jf_GetJobFolder(job) / "Output"; }
FS_Path Jf_GetFramePath(std::string_view job, uint32_t frame) {
  return OfType(Jf_GetOutputFolder(job) / Jf_MakeFrameName(frame), kPicture);
}
FS_Path Jf_GetExtraOutFolder(std::string_view job) { return Jf_GetOutputFolder(job) / "ExtraOut"; }
FS_Path Jf_GetExtraLocFolder(std::string_view job) { return Jf_GetOutputFolder(job) / "ExtraLoc"; }

FS_Path Jf_GetTempJobFolder(std::string_view name) { return FolderOfJob("Temp_", name); }
FS_Path Jf_GetTempTicketPath(std::string_view name) {
  return OfType(Jf_GetTempJobFolder(name) / "Tarvona_temp", kTicket);
}
FS_Path Jf_GetTempControlFolder(std::string_view name) { return Jf_GetTempJobFolder(name) / "Control Files"; }
FS_Path Jf_GetTempControlPath(uint32_t frame, std::string_view name) {
  return OfType(Jf_GetTempControlFolder(name) / Jf_MakeControlName(frame), kControlFile);
}

// ---- Names ----

static bool AreDigits(std::string_view text) {
  return std::ranges::all_of(text, [](char character) { return character >= '0' && character <= '9'; });
}

bool Jf_IsJobName(std::string_view name) {
  return name.size() >= kTimeStampDigits && AreDigits(Jf_GetJobTimeStamp(name)) && IsPlainFileName(name) &&
         FS_FileExists(Jf_GetTicketPath(name));
}

static size_t TimeStampStart(std::string_view job) {
  return std::max(job.size(), kTimeStampDigits) - kTimeStampDigits;
}
std::string Jf_GetJobBaseName(std::string_view job) {
  return std::string(job.substr(0, TimeStampStart(job)));
}
std::string Jf_GetJobTimeStamp(std::string_view job) { return std::string(job.substr(TimeStampStart(job))); }

static std::string MakeName(std::string_view prefix, uint32_t frame) {
  const std::string digits = std::to_string(frame);
  std::string name(prefix);
  name.append(kFrameDigits - std::min(digits.size(), kFrameDigits), '0');
  return name += digits;
}

static bool IsMadeName(std::string_view prefix, std::string_view name) {
  return name.size() == prefix.size() + kFrameDigits && name.starts_with(prefix) &&
         AreDigits(name.substr(prefix.size()));
}

std::string Jf_MakeControlName(uint32_t frame) { return MakeName(kControlPrefix, frame); }
std::string Jf_MakeFrameName(uint32_t frame) { return MakeName(kFramePrefix, frame); }
bool Jf_IsControlName(std::string_view name) {
  return IsMadeName(kControlPrefix, name.substr(0, name.rfind('.')));
}
bool Jf_IsFrameName(std::string_view name) { return IsMadeName(kFramePrefix, name); }

static uint32_t NumberIn(std::string_view prefix, std::string_view name) {
  const std::string_view digits = name.substr(prefix.size(), kFrameDigits);
  uint32_t frame = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), frame);
  return frame;
}

uint32_t Jf_GetControlFrame(std::string_view name) { return NumberIn(kControlPrefix, name); }
uint32_t Jf_GetFrameNumber(std::string_view name) { return NumberIn(kFramePrefix, name); }
