#include "slave/folders/folder_tools.h"

#include <gtest/gtest.h>

#include "tests/support/temporary_folder.h"
#include "zavuv/files.h"
#include "zavuv/startup.h"

namespace {

using Zavuv::FS_Path;
using Files = std::map<std::string, std::string>;

class FolderTools : public testing::Test {
 protected:
  FS_Path At(const std::string& name) const {
    FS_Path path;
    path.SetFromString((folder / name).c_str());
    return path;
  }

  const Zavuv::FS_StartupGuard fileSystem;
  const test_support::TemporaryFolder folder;
};

TEST_F(FolderTools, EmptyAFolderOfItsFiles) {
  folder.Write("job/a.img", "a");
  folder.Write("job/below/b.img", "b");
  EnsureEmptyFolder(At("job"));
  EnsureEmptyFolder(At("new/one"));
  EXPECT_TRUE(Zavuv::FS_DirectoryExists(At("new/one")));
  EXPECT_EQ(folder.Files(), (Files{{"job/below/b.img", "b"}}));
  TarvUtils_II::RemoveFolder(At("job/below"));
  TarvUtils_II::RemoveFolder(At("job/below"));
  EXPECT_FALSE(Zavuv::FS_DirectoryExists(At("job/below")));
}

TEST_F(FolderTools, FindTheNthFile) {
  for (const char* name : {"b", "a", "below/x", "c"}) folder.Write(name, "");
  const auto find = [this](uint32_t index) {
    FS_Path found;
    TarvUtils_II::FileLookupByIndex lookup(&found, index);
    FS_ForEachFile(At(""), lookup);
    EXPECT_EQ(lookup.IsFound(), found.CountNames() > 0);
    return lookup.IsFound() ? std::string(found.GetLastName()) : "none";
  };
  EXPECT_EQ(find(0) + find(1) + find(2) + find(3) + find(UINT32_MAX), "abcnonenone");
}

TEST_F(FolderTools, ALibraryLiesWhereItLayAtItsMaster) {
  folder.Write("Zq Sockets/Trees/Oaks/x", "");
  const std::pair<const char*, const char*> cases[] = {
      {"C:/Prog/Zq Sockets/oak.plm", "Zq Sockets"},
      {"C:/Prog/Zq Sockets/Trees/oak.plm", "Zq Sockets/Trees"},
      {"C:/Prog/Zq Sockets/Trees/Oaks/oak.plm", "Zq Sockets/Trees/Oaks"},
      {"C:/Zq Sockets/Trees/Zq Sockets/oak.plm", "Zq Sockets"},
      {"C:/Prog/Zq Sockets/Birches/oak.plm", "Zq Sockets"},
      {"C:/Trees/oak.plm", "Zq Sockets"},
      {"oak.plm", "Zq Sockets"},
  };
  for (const auto& [master, local] : cases) {
    FS_Path path;
    path.SetFromString(master);
    ResolveJobFilePath(At("Zq Sockets"), path);
    EXPECT_EQ(path, At(local)) << master;
  }
  FS_Path outside;
  for (const char* name : {"Zq Sockets", "..", "job", "oak.plm"}) outside.AppendName(name);
  folder.Write("job/x", "");
  ResolveJobFilePath(At("Zq Sockets"), outside);
  EXPECT_EQ(outside, At("Zq Sockets"));
}

TEST_F(FolderTools, ExtraOutputsGetTheNumberOfTheirFrame) {
  const std::pair<const char*, const char*> suffixes[] = {{"Frame0000012", "_12"}, {"Frame0000000", "_0"},
                                                          {"Frame", ""},           {"12.img", ""},
                                                          {"007", "_7"},           {"", ""}};
  for (const auto& [name, suffix] : suffixes) {
    std::string text;
    TarvUtils_II::AppendFrameSuffix(name, text);
    EXPECT_EQ(text, suffix) << name;
  }
  folder.Write("Output/ExtraLoc/pass.tga", "new");
  folder.Write("Output/ExtraLoc/a.b.c", "x");
  folder.Write("Output/ExtraOut/pass_12.tga", "old");
  TarvUtils_II::CollectExtraOutputs(At("Output/Frame0000012"));
  EXPECT_EQ(folder.Files(),
            (Files{{"Output/ExtraOut/a.b_12.c", "x"}, {"Output/ExtraOut/pass_12.tga", "new"}}));
}

}  // namespace
