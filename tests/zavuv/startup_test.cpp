#include "zavuv/startup.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

#include "common/four_char_code.h"
#include "platform/system.h"
#include "tests/support/temporary_folder.h"
#include "zavuv/file_types.h"
#include "zavuv/home_directory.h"
#include "zavuv/special_folders.h"

using namespace Zavuv;

namespace {

std::string FolderAt(int32_t id) {
  FS_Path path;
  FS_GetSpecialFolder(id, path);
  return path.FolderText();
}

TEST(Startup, LastsUntilTheLastUserLeaves) {
  FS_Startup();
  {
    const Strm_StartupGuard streams;
    FS_RegisterFileType(FourCC("TEXT"), "txt", 0);
    FS_Shutdown();
    EXPECT_NE(FolderAt(kFS_Temp), "");
    EXPECT_EQ(FS_GetTypeForExtension("txt"), FourCC("TEXT"));
  }
  EXPECT_EQ(FolderAt(kFS_Temp), "");
  EXPECT_EQ(FS_GetTypeForExtension("txt"), 0u);
}

TEST(Startup, IsTriedAgainAfterAFailure) {
  InitCounter users;
  int attempts = 0;
  const auto setUp = [&] {
    if (++attempts == 1) throw std::runtime_error("no memory");
  };
  EXPECT_THROW(users.Start(setUp), std::runtime_error);
  users.Start(setUp);
  users.Start(setUp);
  EXPECT_EQ(attempts, 2);
}

TEST(Startup, TakesTheOrderOfTextsFromThePersonsLanguage) {
  const char* const all = std::getenv("LC_ALL");
  const std::string before = all ? all : "";
  setenv("LC_ALL", "C.UTF-8", 1);
  {
    const Env_StartupGuard environment;
    EXPECT_STREQ(std::setlocale(LC_COLLATE, nullptr), "C.UTF-8");
    EXPECT_STREQ(std::setlocale(LC_NUMERIC, nullptr), "C");
  }
  all ? setenv("LC_ALL", before.c_str(), 1) : unsetenv("LC_ALL");
}

TEST(SpecialFolders, KeepTheirFirstDefinition) {
  FS_Path own, relative;
  own.SetFromString("/own/place");
  relative.SetFromString("/plugins");  // one level up, then down
  FS_SetSpecialFolder(kFS_Temp, own);
  const FS_StartupGuard files;
  EXPECT_EQ(FolderAt(kFS_Temp), "/own/place/");
  EXPECT_EQ(FolderAt(kFS_Preferences), FolderAt(kFS_SlaveLinkPreferences));
  FS_SetRelativeSpecialFolder(7, relative, kFS_Temp);
  EXPECT_EQ(FolderAt(7), "/own/plugins/");
  FS_RemoveSpecialFolder(kFS_Temp);
  EXPECT_EQ(FolderAt(7), "");
}

// Runs once more from a copy of this program, whose folder has a dot and a backslash in its name.
TEST(SpecialFolders, LieBesideTheProgram) {
  const FS_StartupGuard files;
  const std::filesystem::path program = platform::ProgramPath();
  const std::string place = program.parent_path().string() + "/";
  FS_Path path;
  FS_GetSpecialFolder(kFS_ProgramFile, path);
  EXPECT_EQ(path.FileText(), program);
  EXPECT_EQ(FolderAt(kFS_ProgramFolder), place);
  EXPECT_EQ(FolderAt(kFS_Preferences), place + "Preferences/");
  EXPECT_EQ(FolderAt(kFS_Temp), place + "Temp/");
  EXPECT_TRUE(std::filesystem::is_directory(place + "Preferences"));
  EXPECT_TRUE(std::filesystem::is_directory(place + "Temp"));
  if (program.filename() == "copy") return;

  const test_support::TemporaryFolder folder;
  const std::string copy = folder.Write("version 1.2\\x/copy", "");
  std::filesystem::copy_file(program, copy, std::filesystem::copy_options::overwrite_existing);
  std::filesystem::permissions(copy, std::filesystem::perms::owner_all);
  const std::string filter = " --gtest_filter=SpecialFolders.LieBesideTheProgram --gtest_output= > ";
  EXPECT_EQ(std::system(("'" + copy + "'" + filter + "'" + folder / "output" + "'").c_str()), 0)
      << folder.Read("output");
  EXPECT_NE(folder.Read("output").find("[  PASSED  ] 1 test"), std::string::npos);
}

TEST(HomeDirectory, EndsWithItsObject) {
  HomeDirectory home{FS_Path()};
  {
    HomeDirectory other{FS_Path()};
    SetHomeDirectory(&home);
  }
  EXPECT_EQ(GetHomeDirectory(), &home);
  {
    HomeDirectory current{FS_Path()};
    SetHomeDirectory(&current);
  }
  EXPECT_EQ(GetHomeDirectory(), nullptr);
}

}  // namespace
