#pragma once

#include <filesystem>

#include "tests/support/environment.h"
#include "tests/support/temporary_folder.h"
#include "zavuv/special_folders.h"

inline Zavuv::FS_Path PathOf(const std::string& text) {
  Zavuv::FS_Path path;
  path.SetFromString(text.c_str());
  return path;
}

// A machine of its own for Pellix and its slave: the program folder of this process, and the places where
// programs meet and make themselves known.
struct ProgramFolder : test_support::TemporaryFolder {
  ProgramFolder() {
    std::filesystem::create_directory(*this / "Preferences");
    FS_SetSpecialFolder(Zavuv::kFS_ProgramFile, PathOf(*this / "Pellix"));
    FS_SetSpecialFolder(Zavuv::kFS_ProgramFolder, PathOf(Path()));
    FS_SetSpecialFolder(Zavuv::kFS_Preferences, PathOf(*this / "Preferences"));
    FS_SetSpecialFolder(Zavuv::kFS_SlaveLinkPreferences, PathOf(*this / "Preferences"));
  }
  ~ProgramFolder() { Zavuv::FS_ResetSpecialFolders(); }

  const test_support::TemporaryFolder runtime, data;
  const test_support::Variable runtimeVariable{"XDG_RUNTIME_DIR", runtime.Path()};
  const test_support::Variable dataVariable{"XDG_DATA_HOME", data.Path()};
};
