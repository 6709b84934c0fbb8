#include "zavuv/path.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "common/four_char_code.h"
#include "zavuv/exceptions.h"
#include "zavuv/file_types.h"

using namespace Zavuv;

namespace {

constexpr uint32_t kText = FourCC("TEXT"), kScene = FourCC("SCEN"), kMaker = FourCC("MAKE");

class Paths : public testing::Test {
 protected:
  Paths() {
    FS_RegisterFileType(kText, "TXT", kMaker);
    FS_RegisterFileType(kText, "text", kMaker);
  }
  ~Paths() override { FS_ResetFileTypes(); }
};

FS_Path PathOf(const char* text) {
  FS_Path path;
  path.SetFromString(text);
  return path;
}

std::string Names(const FS_Path& path) {
  std::string names;
  for (size_t i = 0; i < path.CountNames(); ++i) names += "[" + std::string(path.GetName(i).View()) + "]";
  return names;
}

TEST_F(Paths, ComeFromTextAndGoBack) {
  constexpr struct {
    const char *text, *names, *asFile, *asFolder;
    uint32_t type;
  } kCases[] = {
      {"/a/b/", "[][a][b]", "/a/b", "/a/b/", 0},
      {"C:\\work\\scene.TXT", "[C:][work][scene.TXT]", "C:/work/scene.TXT", "C:/work/scene.TXT/", kText},
      {"/v1.txt/scene", "[][v1.txt][scene]", "/v1.txt/scene", "/v1.txt/scene/", 0},
      {"folder.txt/", "[folder.txt]", "folder.txt", "folder.txt/", 0},
      {"\\\\host//x", "[][][host][][x]", "//host//x", "//host//x/", 0},
      {"/", "[]", "", "/", 0},
      {"", "", "", "", 0},
  };
  for (const auto& [text, names, asFile, asFolder, type] : kCases) {
    const FS_Path path = PathOf(text);
    EXPECT_EQ(Names(path), names);
    EXPECT_EQ(path.FileText(), asFile);
    EXPECT_EQ(path.FolderText(), asFolder);
    EXPECT_EQ(path.GetFileType(), type) << text;
  }
  EXPECT_EQ(FS_Path().FileText() + FS_Path().FolderText(), "");
  EXPECT_THROW(FS_Path().GetLastName(), std::out_of_range);
}

TEST_F(Paths, CompleteTheNameOfAFile) {
  constexpr struct {
    const char *name, *complete, *extension, *base;
  } kCases[] = {
      {"render", "render.txt", "", "render"},
      {"render.TEXT", "render.TEXT", "TEXT", "render"},
      {"a.b.old", "a.b.old.txt", "old", "a_b"},
      {".hidden", ".hidden.txt", "hidden", ""},
  };
  for (const auto& [name, complete, extension, base] : kCases) {
    FS_Path path = PathOf(name);
    path.SetFileType(kText);
    FWDynamicString part;
    path.GetFileName(part);
    EXPECT_EQ(part.View(), complete);
    path.GetExtension(part);
    EXPECT_EQ(part.View(), extension);
    path.GetBaseName(part);
    EXPECT_EQ(part.View(), base);
  }
}

TEST_F(Paths, LeadFromOneToAnother) {
  constexpr struct {
    const char *base, *target, *relative;
  } kCases[] = {
      {"C:/a/b", "C:/x", "[][][x]"},
      {"/a", "/a/b/c", "[b][c]"},
      {"/a/b", "/a/b", ""},
      {"/a/b", "/a", "[]"},
  };
  for (const auto& [base, target, relative] : kCases) {
    FS_Path path;
    FS_Path::MakeRelative(PathOf(base), PathOf(target), path);
    EXPECT_EQ(Names(path), relative);
    FS_Path there = PathOf(base);
    FS_Path::SetRelative(there, path, there);
    EXPECT_EQ(there, PathOf(target));
  }
  FS_Path out;
  EXPECT_THROW(FS_Path::SetRelative(PathOf("C:/a"), PathOf("///x"), out), FS_BadPathNameX);
}

TEST_F(Paths, LoseTheirTypeWithItsRegistration) {
  FS_RegisterFileType(kScene, "scn", kMaker);
  FS_RegisterFileType(kScene, "scn", kMaker);
  EXPECT_EQ(FS_GetTypeForCreator(kMaker), kScene);
  std::vector<FWStr<31>> extensions;
  FS_GetExtensionsForType(kScene, extensions);
  EXPECT_EQ(extensions.size(), 2u);
  FS_UnregisterFileType(kScene, "txt");  // another type's
  FS_UnregisterFileType(kScene, "scn");
  EXPECT_TRUE(FS_IsRegisteredType(kScene));
  EXPECT_EQ(FS_GetTypeForExtension("scn"), 0u);
  FS_UnregisterFileType(kScene, "scn");
  EXPECT_FALSE(FS_IsRegisteredType(kScene));
  EXPECT_EQ(FS_GetTypeForCreator(kMaker), 0u);
  EXPECT_EQ(FS_GetCreatorForType(kText), kMaker);
  EXPECT_EQ(PathOf("a.txt").GetFileType(), kText);
}

}  // namespace
