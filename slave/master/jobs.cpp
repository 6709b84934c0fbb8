#include "slave/master/jobs.h"

#include <ctime>

#include "platform/system.h"
#include "slave/folders/folder_tools.h"
#include "slave/master/job_names.h"
#include "zavuv/files.h"

using namespace Zavuv;

static void ListFiles(const FS_Path& folder, std::vector<FS_Path>& files) {
  TarvUtils_II::VectorFilesAction collect(&files);
  FS_ForEachFile(folder, collect);
}

std::string Jf_CommitTempJob(std::string_view name) {
  char timeStamp[15];
  const std::tm now = platform::LocalCalendar(platform::CalendarTime());
  std::strftime(timeStamp, sizeof timeStamp, "%Y%m%d%H%M%S", &now);
  const std::string job = std::string(name) + timeStamp;
  FS_MoveDirectory(Jf_GetTempJobFolder(name), Jf_GetJobFolder(job));
  FS_CreateDirectoryPath(Jf_GetOutputFolder(job));
  return job;
}

void Jf_DeleteTempJob(std::string_view name) {
  const FS_Path folder = Jf_GetTempJobFolder(name), controls = Jf_GetTempControlFolder(name);
  FS_Path output = folder;
  output.AppendName("Output");
  std::vector<FS_Path> files;
  for (const FS_Path& each : {folder, controls, output}) ListFiles(each, files);
  for (const FS_Path& file : files) FS_DeleteFile(file);
  for (const FS_Path& each : {output, controls, folder}) FS_DeleteDirectoryImp(each);
}

// The ticket goes last: what is left of a job is still one.
void Jf_DeleteJob(std::string_view job) {
  const FS_Path folder = Jf_GetJobFolder(job), controls = Jf_GetControlFolder(job);
  const FS_Path output = Jf_GetOutputFolder(job);
  std::vector<FS_Path> files;
  for (const FS_Path& each : {controls, output, folder}) ListFiles(each, files);
  for (const FS_Path& file : files)
    if (FS_DeleteFileImp(file) != kFS_Success) break;
  FS_DeleteDirectoryImp(controls);
  try {
    TarvUtils_II::RemoveFolder(Jf_GetExtraOutFolder(job));
    TarvUtils_II::RemoveFolder(Jf_GetExtraLocFolder(job));
  } catch (const FS_Exception&) {  // the output folder is not empty then
  }
  FS_DeleteDirectoryImp(output);
  FS_DeleteDirectoryImp(folder);
}

namespace {

struct ListJobsAction : FS_DirectoryAction {
  void Do(const FS_Path& folder) override {
    const std::string_view name = folder.GetLastName();
    if (Jf_IsJobName(name)) jobs.emplace_back(name);
  }
  std::vector<std::string> jobs;
};

}  // namespace

std::vector<std::string> Jf_ListJobs() {
  ListJobsAction list;
  FS_ForEachDirectory(Jf_GetJobsFolder(), list);
  return list.jobs;
}

void Jf_ListExtraOutputs(std::string_view job, std::vector<FS_Path>& files) {
  ListFiles(Jf_GetExtraOutFolder(job), files);
}
