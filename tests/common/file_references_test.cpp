#include "common/file_references.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

static Bytes BytesOfText(const std::string& text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

static const std::string kTable =
    "\0\0\3\xEA\0\0\0\2\0\0\0\x10\0\0\0\x3F"
    "\0\0\1\x3F\0\0\0\x44\1\2\3\4TIFF\7\xE6\x0B\x1E\x17\x3B\x3A"
    "\0\0\0\2\0\2C:\0\3sky\0\0\0\2\0\0\0\3sky"
    "\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
    "\0\0\0\0\0\0\0\1\0\1a"s;

TEST(FileReferences, HaveTheBytesThatOtherProgramsExpect) {
  const std::vector<FileReference> files = {
      {.flags = FileReference::kExtraOutput | FileReference::kTemporary,
       .word = 0x01020304,
       .type = 0x54494646,
       .year = 2022,
       .month = 11,
       .day = 30,
       .hour = 23,
       .minute = 59,
       .second = 58,
       .shownPath = {"C:", "sky"},
       .localPath = {"", "sky"}},
      {.shownPath = {}, .localPath = {"a"}},
  };
  EXPECT_EQ(WriteFileReferences(files, 0x100), kTable);

  const auto read = ReadFileReferences(BytesOfText(kTable));
  ASSERT_TRUE(read);
  EXPECT_EQ(WriteFileReferences(*read, 0x100), kTable);
}

TEST(FileReferences, AreRefusedWhenTheTableLacksAnything) {
  for (size_t size = 0; size < kTable.size(); ++size) {
    const auto read = ReadFileReferences(BytesOfText(kTable.substr(0, size)));
    // The last path may be left out, since old tables have only one.
    EXPECT_EQ(read.has_value(), size >= kTable.size() - 7 && size < kTable.size() - 3) << size;
  }
  std::string twice = kTable.substr(0, 0x3F);
  twice[15] = 0x10;  // the first entry once more
  EXPECT_FALSE(ReadFileReferences(BytesOfText(twice)));
  std::string other = kTable;
  other[3] = 0;
  EXPECT_FALSE(ReadFileReferences(BytesOfText(other)));
}
