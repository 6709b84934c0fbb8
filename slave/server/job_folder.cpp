#include "slave/server/job_folder.h"

#include <algorithm>

#include "pellix/link/host_names.h"
#include "zavuv/files.h"
#include "zavuv/folder_walks.h"
#include "zavuv/special_folders.h"

using namespace Zavuv;

void MakeFolderInJob(const FS_Path& folder) {
  if (FS_FileExists(folder)) FS_DeleteFile(folder);
  if (!FS_DirectoryExists(folder)) FS_CreateDirectoryPath(folder);
}

FS_Path RCP_GetJobFolder(const RCP_Holder& holder) {
  std::string address = Net_FormatAddress(holder.address);
  std::ranges::replace(address, '.', '_');
  const FS_Path folder = FS_GetSpecialFolder(kFS_ProgramFolder) / address;
  MakeFolderInJob(folder);
  if (holder.jobName.empty()) return folder;
  MakeFolderInJob(folder / holder.jobName);
  return folder / holder.jobName;
}
