#include "slave/server/job_file_list.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "slave/protocol/rcp_results.h"
#include "tests/slave/server/slave_folder.h"
#include "zavuv/memory_stream.h"

namespace {

using namespace std::string_literals;
using Names = FileReference::Names;

// A header of which only the table's place counts, the table, and what follows.
std::string ControlFile(const std::vector<FileReference>& files, const std::string& rest = "") {
  const std::string table = WriteFileReferences(files, 56);
  ByteWriter file;
  file.Add(0, 0, 0, 0, uint32_t(table.size()), 56);
  file.AddText(std::string(32, 'h') + table + rest);
  return file.Content();
}

std::string Localized(std::string file) {
  Zavuv::Strm_MemoryStream stream(file.data(), file.size());
  JobFileList files(stream);
  Zavuv::FS_Path job;
  for (const char* name : {"", "job"}) job.AppendName(name);
  files.Localize(job);
  files.Write(stream);
  return {reinterpret_cast<const char*>(stream.GetData()), stream.GetSize()};
}

std::vector<FileReference> FilesIn(const std::string& file) {
  const Bytes bytes = BytesOf(file);
  const auto size = LoadBigEndian<uint32_t>(&bytes[kReferencesSizeAt]);
  const auto files =
      ReadFileReferences(bytes.subspan(LoadBigEndian<uint32_t>(&bytes[kReferencesOffsetAt]), size));
  return files.value_or(std::vector<FileReference>());
}

std::string Joined(const Names& names) {
  std::string text;
  for (const std::string& name : names) text += (text.empty() && &name != &names[0] ? "/" : "") + name + '/';
  return text;
}

TEST(JobFileList, SaysWhereTheFilesLieHere) {
  const SlaveFolder folder;
  folder.Write("Zq Sockets/Trees/x", "");
  const struct {
    uint32_t flags;
    Names shown, local;
    std::string path;
    uint32_t flagsAfter;
  } cases[] = {
      {0, {"C:", "maps", "wood.tif"}, {}, "/job/wood.tif/", 0},
      {0, {"C:", "maps", "wood.tif"}, {"", "mnt", "stone.tif"}, "/job/stone.tif/", 0},
      {2, {"", "tmp"}, {}, "/job/tmp/", 2},
      {4, {"blur.img"}, {}, "/job/Temp/blur.img/", 0},
      {0x41, {"depth.img"}, {}, "/job/ExtraOut/depth.img/", 1},
      {0x14, {"C:", "Zq Sockets", "Trees", "oak.plm"}, {}, folder / "Zq Sockets/Trees/oak.plm/", 0x14},
      {0x20, {"C:", "Zq Sockets", "Trees", "oak.shd"}, {}, folder / "Zq Shaders/oak.shd/", 0x20},
      {0x10, {"C:", "Zq Sockets", "..", "job", "oak.plm"}, {}, folder / "Zq Sockets/oak.plm/", 0x10},
      {0, {}, {}, "", 0},
  };
  std::vector<FileReference> files;
  for (const auto& test : cases) {
    files.push_back({.flags = test.flags,
                     .word = 7,
                     .type = 8,
                     .year = 2026,
                     .month = 11,
                     .day = 26,
                     .hour = 23,
                     .minute = 59,
                     .second = 58,
                     .shownPath = test.shown,
                     .localPath = test.local});
  }
  const std::vector<FileReference> localized = FilesIn(Localized(ControlFile(files)));
  ASSERT_EQ(localized.size(), std::size(cases));
  for (size_t i = 0; i < localized.size(); ++i) {
    EXPECT_EQ(Joined(localized[i].localPath), cases[i].path) << i;
    EXPECT_EQ(localized[i].flags, cases[i].flagsAfter) << i;
    EXPECT_EQ(localized[i].shownPath, cases[i].shown) << i;
    EXPECT_EQ(localized[i].second, 58);
  }
}

TEST(JobFileList, LeavesTheRestOfTheFile) {
  const SlaveFolder folder;
  const std::vector<FileReference> files = {{.shownPath = {"a"}}};
  const std::string last = ControlFile(files), inside = ControlFile(files, "commands");
  EXPECT_EQ(LoadBigEndian<uint32_t>(&Localized(last)[kReferencesOffsetAt]), 56u);
  const std::string moved = Localized(inside);
  EXPECT_EQ(LoadBigEndian<uint32_t>(&moved[kReferencesOffsetAt]), inside.size());
  EXPECT_EQ(moved.substr(24, inside.size() - 24), inside.substr(24));
  EXPECT_EQ(FilesIn(moved)[0].localPath, (Names{"", "job", "a"}));
}

TEST(JobFileList, RefusesDamagedTablesAndNamesThatLeadElsewhere) {
  const SlaveFolder folder;
  for (const std::string& name : {".."s, "a/b"s, "a\\b"s, "a\0b"s, "a\nb"s}) {
    EXPECT_THROW(Localized(ControlFile({{.shownPath = {"maps", name}}})), RCP_BadFileNameX);
  }
  const std::string file = ControlFile({{.shownPath = {"maps", "a"}}, {.shownPath = {"b"}}}, "rest");
  const auto withWord = [&](size_t place, uint32_t word) {
    std::string damaged = file;
    StoreBigEndian(&damaged[place], word);
    return damaged;
  };
  for (const std::string& damaged :
       {withWord(16, 1000), withWord(20, 0), withWord(20, 55), withWord(56, 1001), withWord(60, 3),
        withWord(60, UINT32_MAX), withWord(64, 1 << 30)}) {
    EXPECT_THROW(Localized(damaged), RCP_ExceptionX);
  }

  // A million entries may not be the same one, which is long.
  ByteWriter copies;
  copies.Add(1002u, 10000u);
  for (int i = 0; i < 10000; ++i) copies.Add(8u);
  EXPECT_FALSE(ReadFileReferences(BytesOf(copies.Content())));

  std::mt19937 random(1);
  for (int i = 0; i < 20000; ++i) {
    std::string damaged = file;
    for (int change = 0; change < 3; ++change)
      damaged[random() % damaged.size()] = char(random() % 4 ? random() % 64 : 255);
    try {
      Localized(damaged);
    } catch (const Zavuv::Env_ExceptionX&) {
    }
  }
}

}  // namespace
