#include "examples/master/job.h"

#include <algorithm>
#include <functional>
#include <stdexcept>

#include "platform/files.h"
#include "slave/folders/folder_tools.h"
#include "slave/master/job_names.h"
#include "slave/master/job_ticket.h"
#include "slave/master/jobs.h"
#include "slave/strips/strip_stitching.h"
#include "zavuv/file_stream.h"

using namespace Zavuv;

static FS_Path FolderOf(FS_Path file) {
  file.RemoveLastName();
  return file;
}

// ---- Its start and end ----

// With what is left of frames that failed. What can't be deleted stays.
static void Delete(const std::string& job) {
  try {
    FS_DeleteSubFolders(Jf_GetOutputFolder(job));
  } catch (const FS_Exception&) {
  }
  Jf_DeleteJob(job);
}

void Job::Begin(const FS_Path& firstOutput) {
  folder = FolderOf(firstOutput);
  Jf_DeleteTempJob(baseName);  // somebody may have killed this program
  std::ranges::for_each(Jf_ListJobs(), Delete);
  Jf_CreateTempTicket({.name = baseName, .output = firstOutput, .numberExtraOutputs = isOfStrips});
}

// Slaves take a file with the size and date of the last one for the same, and control files of one animation
// often share both. So the date stands for the content.
static FS_DateTime DateFor(const std::string& content) {
  size_t number = std::hash<std::string>()(content);
  const auto take = [&number](size_t count) {
    const auto part = uint8_t(number % count);
    number /= count;
    return part;
  };
  return {.year = 1970 + take(64),
          .month = take(12),
          .day = take(28),
          .hour = take(24),
          .minute = take(60),
          .second = take(60)};
}

void Job::AddFrame(uint32_t number, const std::string& controlFile) {
  Frame frame = {.number = number, .controlFile = controlFile};
  const std::string content = ReadControlFile(frame);
  const FS_Path& output = frame.output.here;
  if (!FS_DirectoryExists(FolderOf(output))) throw std::runtime_error("there is no folder for its output");

  if (frames.empty()) Begin(output);
  const FS_Path copy = Jf_GetTempControlPath(number, baseName);
  Strm_FileStream(copy, Strm_Mode::write, false).Write(content.data(), content.size());
  FS_SetFileDate(copy, DateFor(content));
  frames.push_back(std::move(frame));
}

void Job::Start() { name = Jf_CommitTempJob(baseName); }

Job::~Job() {
  try {
    name.empty() ? Jf_DeleteTempJob(baseName) : Delete(name);
  } catch (const FS_Exception&) {
  }
}

// ---- Its outputs ----

static void Move(const FS_Path& from, const FS_Path& to) {
  if (!platform::MoveFile(from.FileText().c_str(), to.FileText().c_str())) {
    FS_ThrowError(FS_ErrorFromLastError());
  }
}

void Job::Deliver(const Frame& frame, const FS_Path& picture) {
  const std::lock_guard lock(mutex);
  std::vector<FS_Path> files;
  TarvUtils_II::VectorFilesAction collect(&files);
  FS_ForEachFile(FolderOf(picture) / "ExtraOut", collect);
  Move(picture, frame.output.here);
  if (!files.empty()) FS_CreateDirectoryPath(folder / "ExtraOut");
  for (const FS_Path& file : files) {
    extraOutputs.push_back(folder / "ExtraOut" / file.GetLastName());
    Move(file, extraOutputs.back());
  }
}

std::string Job::JoinStrips() {
  std::vector<uint8_t> buffer(1 << 20);
  StitchTarget target;
  target.folder = folder;
  target.copyBuffer = buffer;
  return TarvUtils_II::StitchStrips(extraOutputs, target) ? "" : target.message.GetText();
}
