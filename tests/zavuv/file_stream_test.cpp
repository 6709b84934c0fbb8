#include "zavuv/file_stream.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/support/file_size_limit.h"
#include "tests/support/temporary_folder.h"

using namespace Zavuv;
using test_support::TemporaryFolder;

namespace {

FS_Path PathOf(const std::string& text) {
  FS_Path path;
  path.SetFromString(text.c_str());
  return path;
}

class ZavuvFileStream : public testing::TestWithParam<bool> {
 protected:
  Strm_FileStream Open(const char* name, Strm_Mode mode) { return {PathOf(folder / name), mode, GetParam()}; }

  const TemporaryFolder folder;
};

INSTANTIATE_TEST_SUITE_P(UnbufferedAndBuffered, ZavuvFileStream, testing::Bool());

TEST_P(ZavuvFileStream, ModesOpenFiles) {
  EXPECT_THROW(Open("file", Strm_Mode::read), FS_FileNotFoundX);
  EXPECT_THROW(Open("missing/file", Strm_Mode::write), FS_FileNotOpenX);
  EXPECT_THROW(Open("file", Strm_Mode(3)), FS_FileNotOpenX);
  Open("file", Strm_Mode::readWrite).Write("content", 7);
  {
    Strm_FileStream stream = Open("file", Strm_Mode::readWrite);
    EXPECT_THROW(Open("file", Strm_Mode::write), FS_FileNotOpenX);
    EXPECT_EQ(stream.GetSize(), 7u);
    stream.Write("C", 1);
    char rest[7] = {};
    stream.Read(rest, 6);
    EXPECT_STREQ(rest, "ontent");
  }
  EXPECT_EQ(folder.Read("file"), "Content");
  Open("file", Strm_Mode::write).Write("c", 1);
  EXPECT_EQ(folder.Read("file"), "c");
}

TEST_P(ZavuvFileStream, ReadsAndPositionsEnd) {
  folder.Write("file", "0123456789");
  Strm_FileStream stream = Open("file", Strm_Mode::read);
  char bytes[11] = {};
  stream.SetPosition(6);
  EXPECT_THROW(stream.Read(bytes, 10), FS_EndOfDataX);
  EXPECT_STREQ(bytes, "6789");
  EXPECT_EQ(stream.GetPosition(), 10u);
  EXPECT_THROW(stream.SetPosition(UINT64_MAX), FS_EndOfDataX);
  stream.SetPosition(20);
  EXPECT_THROW(stream.Read(bytes, 1), FS_EndOfDataX);
  EXPECT_THROW(Open("other", Strm_Mode::write).Read(bytes, 1), FS_ReadErrorX);
}

TEST_P(ZavuvFileStream, AFullDiskIsReported) {
  const std::string bytes = "0123456789";
  Strm_FileStream stream = Open("file", Strm_Mode::write);
  const auto write = [&] {
    stream.Write(bytes.data(), bytes.size());
    stream.Close();
  };
  const test_support::FileSizeLimit limit(6);
  EXPECT_THROW(write(), FS_DiskFullX);
  EXPECT_EQ(folder.Read("file"), "012345");
}

TEST(ZavuvFileStreamBuffer, CollectsSmallWrites) {
  const TemporaryFolder folder;
  Strm_FileStream stream(PathOf(folder / "file"), Strm_Mode::write, true);
  const uint64_t size = stream.GetBufferSize();
  EXPECT_EQ(size, 2'000'000u);
  const std::string most(size - 1, 'm');
  stream.Write(most.data(), most.size());
  EXPECT_EQ(std::filesystem::file_size(folder / "file"), 0u);
  EXPECT_EQ(stream.GetPosition(), size - 1);
  stream.Write("xy", 2);
  EXPECT_TRUE(folder.Read("file") == most + "xy");
  EXPECT_EQ(stream.GetPosition(), size + 1);
}

TEST(ZavuvFileStreamBuffer, WhatADiskHadNoRoomForCanBeWrittenLater) {
  const TemporaryFolder folder;
  {
    Strm_FileStream stream(PathOf(folder / "file"), Strm_Mode::write, true);
    stream.Write("0123456789", 10);
    {
      const test_support::FileSizeLimit limit(6);
      EXPECT_THROW(stream.Flush(), FS_DiskFullX);
      EXPECT_EQ(stream.GetPosition(), 10u);
    }
  }
  EXPECT_EQ(folder.Read("file"), "0123456789");
}

TEST(ZavuvTempFileStream, TakesItsFileAlong) {
  const TemporaryFolder folder;
  {
    Strm_TempFileStream stream(PathOf(folder / "file"), Strm_Mode::readWrite);
    stream.Write("content", 7);
    EXPECT_EQ(folder.Read("file"), "content");
  }
  EXPECT_FALSE(folder.Has("file"));
}

}  // namespace
