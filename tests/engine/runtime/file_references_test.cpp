#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <random>
#include <vector>

#include "tests/engine/runtime/engine_files.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using namespace std::string_literals;
using test_support::StoredBytes;
using Names = std::vector<std::string>;

struct Entry {
  Names shown, local;
  uint32_t flags = 0;
};

std::string StoredEntry(const Entry& entry) {
  StoredBytes stored;
  stored.Put(0u, entry.flags).Repeat(15, uint8_t(0));
  for (const Names& names : {entry.shown, entry.local}) {
    stored.Put(uint32_t(names.size()));
    for (const std::string& name : names) stored.Put(uint16_t(name.size())).Raw(name);
  }
  return stored.bytes;
}

std::string StoredTable(const std::vector<Entry>& entries) {
  StoredBytes offsets, rest;
  offsets.Put(1002u, uint32_t(entries.size()));
  for (const Entry& entry : entries) {
    offsets.Put(uint32_t(8 + 4 * entries.size() + rest.bytes.size()));
    rest.Raw(StoredEntry(entry));
  }
  return offsets.bytes + rest.bytes;
}

class FileReferencesTest : public EngineFiles {
 protected:
  FileSpec* Control(const std::string& table) {
    FileSpec* controlFile = AnioNewFileSpec();
    controlFile->referenceTable = static_cast<uint8_t*>(EngineAlloc(table.size()));
    std::memcpy(controlFile->referenceTable, table.data(), table.size());
    return controlFile;
  }

  // The path of a reference, or the error.
  std::string Resolve(const FileSpec* controlFile, uint32_t index) {
    ResetErrorState();
    FileSpec* file;
    if (!AnioResolveReference(controlFile, index, &file)) return Error();
    return AnioGetPath(file);
  }
};

TEST_F(FileReferencesTest, NamesJoinToNativePaths) {
  FileSpec* temporary;
  AnioSpecFromPath("/temp/", &temporary);
  AnioSetTempFolder(temporary);
  const std::string engineFolder = AnioGetEngineFolder();
  const struct {
    Entry entry;
    std::string path, shown;
  } cases[] = {
      {{{"", "scenes", "sky.tif"}, {}}, "/scenes/sky.tif", "/scenes/sky.tif"},
      {{{"C:", "scenes", "sky.tif"}, {"", "job", "sky.tif"}}, "/job/sky.tif", "C:/scenes/sky.tif"},
      {{{"scenes", "", "sky.tif"}, {}}, "scenes/sky.tif", "scenes/sky.tif"},
      {{{"sky.tif"}, {}}, engineFolder + "sky.tif", "sky.tif"},
      {{{}, {"", "job", "sky.tif"}}, "/job/sky.tif", "/job/sky.tif"},
      {{{"C:", "..", "Floor 1/2"}, {"", "job", "floor.tif"}}, "/job/floor.tif", "C:/../Floor 1/2"},
      {{{"", "scenes", "maps"}, {}, 2}, "/scenes/maps/", "/scenes/maps/"},
      {{{"", "scenes", "blur.img"}, {}, 4}, "/temp/blur.img", "/scenes/blur.img"},
  };
  std::vector<Entry> entries;
  for (const auto& test : cases) entries.push_back(test.entry);
  const FileSpec* controlFile = Control(StoredTable(entries));
  for (size_t i = 0; i < entries.size(); ++i) {
    FileSpec* file;
    ASSERT_TRUE(AnioResolveReference(controlFile, uint32_t(i), &file)) << i;
    EXPECT_EQ(AnioGetPath(file), cases[i].path);
    EXPECT_EQ(AnioGetDisplayName(file).View(), cases[i].shown);
  }
}

TEST_F(FileReferencesTest, NamesThatLeadElsewhereDoNotResolve) {
  const std::string names[] = {"..", "a/b", "a\\b", "a\0b"s, ""};
  std::vector<Entry> entries;
  for (const std::string& name : names) entries.push_back({{"scenes"}, {"", "job", name, "sky.tif"}});
  entries.back() = {{}, {}};
  entries.push_back({{"scenes", "Floor 1/2"}, {}});
  const FileSpec* controlFile = Control(StoredTable(entries));
  for (uint32_t i = 0; i <= entries.size(); ++i) {
    EXPECT_EQ(Resolve(controlFile, i), "ANIO 26") << i;
    EXPECT_EQ(errors.message.View().find("  Error value: " + std::to_string(i)) != std::string::npos, true);
  }
  EXPECT_EQ(Resolve(Control("123"), 0), "ANIO 26");
  EXPECT_EQ(Resolve(AnioNewFileSpec(), 0), "ANIO 26");
}

// The address checks of a sanitized build make this strict.
TEST_F(FileReferencesTest, MangledTablesAreNeverReadBeyondTheirEnd) {
  const std::string table = StoredTable({{{"", "scenes", "sky.tif"}, {"", "job", "sky.tif"}}});
  for (size_t size = 1; size < table.size(); ++size) {
    const std::string path = Resolve(Control(table.substr(0, size)), 0);
    EXPECT_TRUE(path == "ANIO 26" || path == "/scenes/sky.tif") << path;
  }
  std::mt19937 random(1);
  for (int i = 0; i < 20000; ++i) {
    std::string mangled = table;
    for (int change = 0; change < 3; ++change) {
      mangled[4 + random() % (mangled.size() - 4)] = char(random() % 4 ? random() % 64 : 255);
    }
    FileSpec* controlFile = Control(mangled);
    Resolve(controlFile, random() % 3);
    AnioFreeFileSpec(controlFile);
  }
}

TEST_F(FileReferencesTest, DeletingAReferenceHandsItsFileOut) {
  const std::string path = folder.Write("old.img", "old");
  Names names{""};
  for (const auto& part : std::filesystem::path(path).relative_path()) names.push_back(part);
  const FileSpec* controlFile = Control(StoredTable({{names, {}}}));
  FileSpec* file;
  EXPECT_TRUE(AnioDeleteReference(controlFile, 0, &file));
  EXPECT_EQ(AnioGetPath(file), path);
  EXPECT_FALSE(folder.Has("old.img"));
  EXPECT_FALSE(AnioDeleteReference(controlFile, 1, nullptr));
  EXPECT_EQ(Error(), "");
}

TEST_F(FileReferencesTest, TheControlHeaderIsCheckedBeforeItsTableIsRead) {
  const std::string table = StoredTable({{{"", "scenes", "sky.tif"}, {}}});
  const auto controlFile = [&](uint32_t tableLength, uint32_t tableOffset, const char(&magic)[5]) {
    StoredBytes file;
    file.Repeat(4, 0u).Put(tableLength, tableOffset).Repeat(5, 0u).Raw(magic).Repeat(2, 0u).Raw(table);
    return file.bytes;
  };
  const auto length = uint32_t(table.size());
  const struct {
    std::string bytes, error;
  } cases[] = {
      {controlFile(length, 56, "ZqDC"), ""},
      {controlFile(0, 56, "ZqDC"), ""},
      {controlFile(length, 56, "ZqDX"), "ANIO 18"},
      {controlFile(length, 57, "ZqDC"), "ANIO 15"},
      {controlFile(0xFFFFFFFF, 0xFFFFFFFF, "ZqDC"), "ANIO 15"},
      {controlFile(length, 56, "ZqDC").substr(0, 55), "ANIO 15"},
  };
  for (const auto& test : cases) {
    ResetErrorState();
    folder.Write("job.pxq", test.bytes);
    FileSpec* job = Spec("job.pxq");
    EXPECT_EQ(AnioCheckControlHeader(job), test.error.empty());
    EXPECT_EQ(Error(), test.error);
    EXPECT_FALSE(job->open);
  }
  folder.Write("job.pxq", cases[0].bytes);
  ResetErrorState();
  FileSpec* job = Spec("job.pxq");
  ASSERT_TRUE(AnioCheckControlHeader(job));
  EXPECT_EQ(Resolve(job, 0), "/scenes/sky.tif");
}

}  // namespace
}  // namespace engine
