#include "colorpicker/swatch_files.h"

#include <gtest/gtest.h>

#include "tests/support/file_size_limit.h"
#include "tests/support/temporary_folder.h"

using namespace std::string_literals;
using test_support::TemporaryFolder;

namespace {

// A swatch named Test, with white and black.
const std::string kTestBlock = "swch\0\0\0\x18\1strg\0\0\0\5\1Test\0\0\0\2\xFF\xFF\xFF\0\0\0"s;
const std::string kTestFile = "sgtr\0\0\0\4SWCHvers\0\0\0\4\1\0\0\xC1"s + kTestBlock;

CSwatch TestSwatch(const char* name = "Test") { return {name, {{255, 255, 255}, {0, 0, 0}}}; }

template <class Act>
std::string MessageOf(Act act) {
  try {
    act();
  } catch (const FWException& exception) {
    return exception.GetMessage();
  }
  return "";
}

}  // namespace

TEST(SwatchFiles, ASwatchIsStoredAsOthersReadIt) {
  const TemporaryFolder folder;
  const FWFilePath path((folder / "a.swa").c_str());
  WriteSwatchFile(path, TestSwatch());
  EXPECT_EQ(folder.Read("a.swa"), kTestFile);

  CSwatch read;
  ReadSwatchFile(path, read);
  EXPECT_EQ(read.name, "Test");
  EXPECT_EQ(read.colors, TestSwatch().colors);
}

TEST(SwatchFiles, WhatIsCutAnywhereAddsNothing) {
  const TemporaryFolder folder;
  CSwatchList list;
  for (const char* const name : {"One", "Two"}) list.Append(std::make_unique<CSwatch>(TestSwatch(name)));
  const FWFilePath path((folder / "all").c_str());
  WriteSwatchCollection(path, list);
  const std::string whole = folder.Read("all");
  ReadSwatchCollection(path, list);
  ASSERT_EQ(list.Count(), 4);
  EXPECT_EQ(list.Get(3)->name, "Two");

  for (size_t length = 0; length < whole.size(); ++length) {
    folder.Write("all", whole.substr(0, length));
    EXPECT_THROW(ReadSwatchCollection(path, list), FWException) << length;
    EXPECT_EQ(list.Count(), 4) << length;
  }
}

TEST(SwatchFiles, TellsWhatIsWrong) {
  const struct {
    size_t place;
    std::string bytes;
    const char* message;
  } cases[] = {
      {11, "C", "the signature of the swatch file was wrong"},
      {23, "\xC0", "the version of the swatches file was unknown"},
      {24, "swcc", "an unexpected IFF type was encountered"},
      {32, "\0"s, "an unknown IFF block version was encountered"},
      {31, "\x19", "a IFF block size mismatch occurred"},
      {46, "\0\0\0\1"s, "a IFF block size mismatch occurred"},
      {46, "\xFF\xFF\xFF\xFF", "a IFF block size mismatch occurred"},
      {46, "\x55\x55\x55\x57", "a IFF block size mismatch occurred"},  // three times this is 5 in 32 bits
  };
  const TemporaryFolder folder;
  for (const auto& [place, bytes, message] : cases) {
    std::string damaged = kTestFile;
    const FWFilePath path(folder.Write("a.swa", damaged.replace(place, bytes.size(), bytes)).c_str());
    CSwatch swatch = TestSwatch("Old");
    EXPECT_EQ(MessageOf([&] { ReadSwatchFile(path, swatch); }), message) << place;
    EXPECT_EQ(swatch.name, "Old") << place;
  }
}

TEST(SwatchFiles, AFullDiskLeavesTheOldFile) {
  const TemporaryFolder folder;
  const FWFilePath path(folder.Write("a.swa", "old").c_str());
  {
    const test_support::FileSizeLimit limit(40);
    EXPECT_THROW(WriteSwatchFile(path, TestSwatch()), FWException);
  }
  EXPECT_EQ(folder.Files(), (std::map<std::string, std::string>{{"a.swa", "old"}}));
}

TEST(SwatchFiles, AColorTableHas256Colors) {
  const TemporaryFolder folder;
  std::string bytes;
  for (int i = 0; i < 768; ++i) bytes += char(i);
  CSwatch swatch = TestSwatch();
  ReadColorTable(folder.Write("a.clu", bytes + "more").c_str(), swatch);
  ASSERT_EQ(swatch.colors.size(), 256u);
  EXPECT_EQ(swatch.colors[85], (FWRGBTriple{255, 0, 1}));

  EXPECT_THROW(ReadColorTable(folder.Write("b.clu", bytes.substr(1)).c_str(), swatch), FWException);
  EXPECT_EQ(swatch.colors.size(), 256u);
}
