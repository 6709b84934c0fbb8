#pragma once

#include <filesystem>

#include "slave/master/job_names.h"
#include "tests/support/temporary_folder.h"
#include "zavuv/special_folders.h"

namespace test_support {

// The jobs of a master, in a folder of its own.
class JobStore {
 public:
  JobStore() {
    Zavuv::FS_Path program;
    program.SetFromString(folder.Path().c_str());
    Zavuv::FS_RemoveSpecialFolder(Zavuv::kFS_ProgramFolder);
    Zavuv::FS_SetSpecialFolder(Zavuv::kFS_ProgramFolder, program);
  }

  void Write(const Zavuv::FS_Path& path, std::string_view bytes) const {
    folder.Write(std::filesystem::relative(path.FileText(), folder.Path()).string(), bytes);
  }
  // With the folder "Tarvona Jobs" left out.
  std::map<std::string, std::string> Files() const {
    std::map<std::string, std::string> files;
    for (const auto& [name, bytes] : folder.Files()) files[name.substr(name.find('/') + 1)] = bytes;
    return files;
  }

  const TemporaryFolder folder;

 private:
  const Jf_StartupGuard started;
};

}  // namespace test_support
