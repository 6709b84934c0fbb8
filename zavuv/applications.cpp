#include "zavuv/applications.h"

#include "platform/processes.h"
#include "zavuv/files.h"
#include "zavuv/special_folders.h"

namespace Zavuv {

void IPC_LaunchApplication(const FS_Path& program, const std::string& variable) {
  if (!FS_FileExists(program)) throw IPC_ApplicationNotFoundX();
  const std::string folder = FS_GetSpecialFolder(kFS_ProgramFolder).FolderText();
  if (!platform::StartProgram(program.FileText(), folder, variable)) throw IPC_Exception();
}

bool IPC_IsApplicationRunning(const FS_Path& program) {
  return platform::IsProgramRunning(program.FileText());
}

}  // namespace Zavuv
