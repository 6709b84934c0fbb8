#include <gtest/gtest.h>

#include "common/four_char_code.h"
#include "pellix/host/files/file_ref.h"
#include "tests/pellix/host/files/plugin_folder.h"
#include "tests/pellix/host/texts.h"
#include "tests/pellix/program_folder.h"
#include "zavuv/file_types.h"
#include "zavuv/home_directory.h"

namespace {

constexpr uint32_t kTarga = FourCC("TGA "), kPhoto = FourCC("JPEG");

std::string PathOf(ZqFile* file) { return TextOf(file, Zq_GetFilePathNameSize, Zq_GetFilePathName); }
std::string PathOf(ZqDirectory* directory) {
  return TextOf(directory, Zq_GetDirectoryPathNameSize, Zq_GetDirectoryPathName);
}

struct FileRefs : testing::Test {
  FileRefs() {
    Zavuv::FS_RegisterFileType(kTarga, "tga", 0);
    Zavuv::FS_RegisterFileType(kPhoto, "jpg", 0);
    Zavuv::FS_RegisterFileType(kPhoto, "jpeg", 0);
  }
  ~FileRefs() override { Zavuv::FS_ResetFileTypes(); }

  const PluginFolder folder;
};

TEST_F(FileRefs, GoFromNameToNameThroughFolders) {
  ZqDirectory* const directory = Zq_MakeDirectoryRef();
  EXPECT_EQ(PathOf(directory), "");
  for (const char* name : {"", "home",
                           "Gr\xC3\xBC\xC3\x9F"
                           "e"})
    EXPECT_EQ(Zq_AppendDirectoryName(directory, name), 0);
  EXPECT_EQ(PathOf(directory),
            "/home/Gr\xC3\xBC\xC3\x9F"
            "e/");
  EXPECT_EQ(Zq_GetNumDirectoryNames(directory), 3);
  const auto nameAt = [=](int32_t index) {
    return TextOf(directory, Zq_GetDirectoryNameSize, Zq_GetDirectoryName, index);
  };
  EXPECT_EQ(nameAt(1), "home");
  EXPECT_EQ(nameAt(3), "none");
  EXPECT_EQ(nameAt(-1), "none");
  char name[8] = {};
  int32_t size = sizeof name;
  Zq_GetDirectoryName(directory, 3, name, &size);  // beyond the end it is the last one
  EXPECT_EQ(std::string(name),
            "Gr\xC3\xBC\xC3\x9F"
            "e");
  Zq_RemoveLastDirectoryName(directory);
  EXPECT_EQ(PathOf(directory), "/home/");
  Zq_DestroyDirectoryRef(directory);
}

TEST_F(FileRefs, GetTheirExtensionWhereTheirNameLacksIt) {
  const struct {
    const char* name;
    uint32_t type;
    const char *extension, *completed;
  } kCases[] = {
      {"plate", kTarga, "TGA", "plate.TGA"},
      {"plate.Tga", kTarga, "tga", "plate.Tga"},
      {"plate.jpeg", kPhoto, "jpg", "plate.jpeg"},
      {"plate.jpeg", kTarga, "tga", "plate.jpeg.tga"},
      {"plate.v2", 0, "tar.gz", "plate.v2.tar.gz"},
      {"a.tar.gz", 0, "tar.gz", "a.tar.gz"},
      {"tga", kTarga, "tga", "tga.tga"},
      {"plate", kTarga, "", "plate"},
  };
  for (const auto& [name, type, extension, completed] : kCases) {
    ZqFile* const file = folder.File(name, type, extension);
    EXPECT_EQ(PathOf(file), folder / completed);
    Zq_DestroyFileRef(file);
  }
  std::vector<FWStr<31>> extensions;
  Zavuv::FS_GetExtensionsForType(kTarga, extensions);
  EXPECT_EQ(extensions.size(), 1u);  // others' files keep theirs
}

TEST_F(FileRefs, OfAChosenFileLeadBackToIt) {
  const struct {
    const char *chosen, *name, *extension;
    uint32_t type;
  } kCases[] = {
      {"plate.xyz", "plate", "xyz", 0},    {"a.b.c", "a.b", "c", 0},   {"plain", "plain", "", 0},
      {".hidden", "", "hidden", 0},        {"a.b.b", "a.b.b", "b", 0}, {"ends.", "ends.", "", 0},
      {"a.JPEG", "a.JPEG", "jpg", kPhoto},
  };
  for (const auto& [chosen, name, extension, type] : kCases) {
    SCOPED_TRACE(chosen);
    Zavuv::FS_Path path = ::PathOf("/home/ada");
    path.AppendName(chosen);
    path.SetFileType(path.GetImpliedFileType());
    Zq_FileRef file = Zq_FileRef::Of(path);
    EXPECT_EQ(file.name, name);
    EXPECT_EQ(file.extension, extension);
    EXPECT_EQ(file.type, type);
    EXPECT_EQ(file.directory.FolderText(), "/home/ada/");
    EXPECT_EQ(file.GetPath().FileText(), "/home/ada/" + std::string(chosen));
  }
}

TEST_F(FileRefs, AreMadeOfPartsThatCanBeChanged) {
  ZqFile* const file = Zq_MakeEmptyFileRef();
  ZqDirectory* const own = Zq_GetFileDirectory(file);
  EXPECT_EQ(Zq_SetFileDirectory(file, folder.directory), 0);
  EXPECT_EQ(Zq_SetFileName(file, "shot"), 0);
  EXPECT_EQ(Zq_SetFileRefType(file, kTarga), 0);
  EXPECT_EQ(Zq_SetFileRefExtension(file, "tga"), 0);
  EXPECT_EQ(Zq_GetFileDirectory(file), own);
  EXPECT_EQ(Zq_GetFileRefType(file), kTarga);
  EXPECT_EQ(TextOf(file, Zq_GetFileNameSize, Zq_GetFileName), "shot");
  EXPECT_EQ(TextOf(file, Zq_GetFileRefExtensionSize, Zq_GetFileRefExtension), "tga");
  EXPECT_EQ(PathOf(file), folder / "shot.tga");
  Zq_AppendDirectoryName(own, "takes");
  EXPECT_EQ(PathOf(file), folder / "takes/shot.tga");
  EXPECT_EQ(PathOf(folder.directory), folder.Path() + "/");
  Zq_DestroyFileRef(file);
}

TEST_F(FileRefs, MakeFoldersAndDeleteFiles) {
  ZqFile* const file = folder.File("old.txt");
  ZqDirectory* const deep = Zq_GetFileDirectory(file);
  Zq_AppendDirectoryName(deep, "a");
  Zq_AppendDirectoryName(deep, "b");
  EXPECT_EQ(Zq_CreateDirectory(deep), 0);
  EXPECT_EQ(Zq_CreateDirectory(deep), 0);  // it is there
  folder.Write("a/b/old.txt", "x");
  EXPECT_EQ(Zq_DeleteFile(file), 0);
  EXPECT_FALSE(folder.Has("a/b/old.txt"));
  EXPECT_EQ(Zq_DeleteFile(file), -2);

  folder.Write("a/b/file", "x");
  Zq_AppendDirectoryName(deep, "file");
  Zq_AppendDirectoryName(deep, "c");
  EXPECT_EQ(Zq_CreateDirectory(deep), -2);
  Zq_DestroyFileRef(file);
}

TEST_F(FileRefs, KnowTheProgramsFolders) {
  const ProgramFolder program;
  ZqDirectory* const preferences = Zq_GetPreferencesDirectory();
  EXPECT_EQ(PathOf(preferences), program / "Preferences/");
  Zq_DestroyDirectoryRef(preferences);

  EXPECT_EQ(Zq_GetHomeDirectory(), nullptr);
  HomeDirectory home(::PathOf("/opt/sockets"));
  SetHomeDirectory(&home);
  ZqDirectory* const copy = Zq_GetHomeDirectory();
  Zq_RemoveLastDirectoryName(copy);
  EXPECT_EQ(PathOf(copy), "/opt/");
  EXPECT_EQ(home.FolderText(), "/opt/sockets/");
  Zq_DestroyDirectoryRef(copy);
}

TEST_F(FileRefs, TakeNullForNothing) {
  ZqDirectory* const directory = folder.directory;
  ZqFile* const file = folder.File("a");
  char text[4] = "abc";
  int32_t size = sizeof text;
  Zq_DestroyDirectoryRef(nullptr);
  EXPECT_EQ(Zq_AppendDirectoryName(nullptr, "a"), -1);
  EXPECT_EQ(Zq_AppendDirectoryName(directory, nullptr), -1);
  Zq_RemoveLastDirectoryName(nullptr);
  EXPECT_EQ(Zq_GetNumDirectoryNames(nullptr), 0);
  EXPECT_EQ(Zq_GetDirectoryNameSize(nullptr, 0), 0);
  Zq_GetDirectoryName(nullptr, 0, text, &size);
  Zq_GetDirectoryName(directory, 0, nullptr, &size);
  Zq_GetDirectoryName(directory, 0, text, nullptr);
  EXPECT_EQ(Zq_GetDirectoryPathNameSize(nullptr), 0);
  Zq_GetDirectoryPathName(nullptr, text, &size);
  Zq_GetDirectoryPathName(directory, nullptr, &size);
  Zq_GetDirectoryPathName(directory, text, nullptr);
  EXPECT_EQ(Zq_CreateDirectory(nullptr), -1);

  EXPECT_EQ(Zq_MakeFileRef(nullptr, "a", 0, ""), nullptr);
  EXPECT_EQ(Zq_MakeFileRef(directory, nullptr, 0, ""), nullptr);
  EXPECT_EQ(Zq_MakeFileRef(directory, "a", 0, nullptr), nullptr);
  Zq_DestroyFileRef(nullptr);
  EXPECT_EQ(Zq_GetFileDirectory(nullptr), nullptr);
  EXPECT_EQ(Zq_SetFileDirectory(nullptr, directory), -1);
  EXPECT_EQ(Zq_SetFileDirectory(file, nullptr), -1);
  EXPECT_EQ(Zq_SetFileRefType(nullptr, 1), -1);
  EXPECT_EQ(Zq_GetFileRefType(nullptr), 0u);
  for (const auto set : {Zq_SetFileName, Zq_SetFileRefExtension}) {
    EXPECT_EQ(set(nullptr, "a"), -1);
    EXPECT_EQ(set(file, nullptr), -1);
  }
  for (const auto getSize : {Zq_GetFileNameSize, Zq_GetFileRefExtensionSize, Zq_GetFilePathNameSize}) {
    EXPECT_EQ(getSize(nullptr), 0);
  }
  for (const auto get : {Zq_GetFileName, Zq_GetFileRefExtension, Zq_GetFilePathName}) {
    get(nullptr, text, &size);
    get(file, nullptr, &size);
    get(file, text, nullptr);
  }
  EXPECT_EQ(Zq_DeleteFile(nullptr), -1);
  EXPECT_STREQ(text, "abc");
  EXPECT_EQ(size, 4);
  Zq_DestroyFileRef(file);
}

}  // namespace
