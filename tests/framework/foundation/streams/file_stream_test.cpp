#include "framework/foundation/streams/file_stream.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <memory>
#include <string>

#include "tests/support/file_size_limit.h"
#include "tests/support/temporary_folder.h"

namespace {

using test_support::FileSizeLimit;
using test_support::TemporaryFolder;

class FileStream : public testing::Test {
 protected:
  const TemporaryFolder folder;
  const FWFilePath path = (folder / "file").c_str();
};

TEST_F(FileStream, ReadsWhatThereIs) {
  EXPECT_THROW(FWFileStream(FWAccess::read, FWByteOrder::big, path), FWOpenFailedException);
  folder.Write("file", "12345678");
  FWFileStream stream(FWAccess::read, FWByteOrder::big, path);
  EXPECT_THROW(stream.WriteChar('!'), FWWriteAccessException);
  stream.SetPosition(4);
  char bytes[9] = "--------";
  EXPECT_EQ(stream.Read(bytes, 8), 4);
  EXPECT_STREQ(bytes, "5678----");
  stream.SetPosition(6);
  EXPECT_THROW(stream.ReadLong(), FWReadFailedException);
  EXPECT_THROW(stream.SetPosition(-1), FWSetPositionFailedException);
}

TEST_F(FileStream, TurnsBetweenReadingAndWriting) {
  folder.Write("file", "old content");
  FWFileStream stream(FWAccess::readWrite, FWByteOrder::big, path);
  EXPECT_EQ(stream.GetStreamSize(), 0);
  stream.Write("0123456789", 10);
  EXPECT_EQ(stream.GetStreamSize(), 10);
  stream.SetPosition(2);
  EXPECT_EQ(stream.ReadChar(), '2');
  stream.Write("ab", 2);
  EXPECT_EQ(stream.ReadChar(), '5');
  stream.Write("c", 1);
  EXPECT_EQ(stream.GetPosition(), 7);
  EXPECT_EQ(stream.GetStreamSize(), 10);
  stream.Close();
  EXPECT_EQ(folder.Read("file"), "012ab5c789");
}

TEST_F(FileStream, OpensAgainWithAllThatIsInIt) {
  FWFileStream stream(FWAccess::write, FWByteOrder::big, path);
  stream.WriteLong(0x31323334);
  stream.Close();
  EXPECT_EQ(stream.GetStreamSize(), 4);
  EXPECT_EQ(stream.GetPosition(), 0);
  stream.WriteChar('!');
  EXPECT_THROW(stream.ReadChar(), FWReadAccessException);
  stream.Close();
  EXPECT_EQ(folder.Read("file"), "!234");
}

TEST_F(FileStream, HasPositionsBeyond32Bits) {
  constexpr int64_t kFar = 5'000'000'000;
  FWFileStream stream(FWAccess::readWrite, FWByteOrder::big, path);
  stream.SetPosition(kFar);
  EXPECT_EQ(stream.GetStreamSize(), 0);
  stream.WriteChar('!');
  EXPECT_EQ(stream.GetStreamSize(), kFar + 1);
  stream.SetPosition(kFar);
  EXPECT_EQ(stream.ReadChar(), '!');
}

// Most of what is written waits in the buffer, so that a full disk may show only when the file is closed.
TEST_F(FileStream, TellsThatTheDiskIsFull) {
  const std::string bytes(1'000'000, 'b');
  FWFileStream large(FWAccess::write, FWByteOrder::big, path);
  FWFileStream small(FWAccess::write, FWByteOrder::big, (folder / "small").c_str());
  const FileSizeLimit limit(1000);
  EXPECT_THROW(large.Write(bytes.data(), 1'000'000), FWDiskFullException);
  EXPECT_THROW(large.Close(), FWStreamException);  // the file still lacks what was written
  small.Write(bytes.data(), 2000);
  EXPECT_THROW(small.Close(), FWDiskFullException);
}

TEST(TemporaryFileStream, GoesWithItsFile) {
  auto one = std::make_unique<FWTempFileStream>(FWAccess::readWrite, FWByteOrder::big);
  auto two = std::make_unique<FWTempFileStream>(FWAccess::write, FWByteOrder::big);
  const FWFilePath first = one->GetPath(), second = two->GetPath();
  EXPECT_FALSE(first == second);
  struct stat status;
  ASSERT_EQ(stat(first.GetText(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0600u);
  one->WriteLong(77);
  one->SetPosition(0);
  EXPECT_EQ(one->ReadLong(), 77);
  one.reset();
  two.reset();
  EXPECT_FALSE(first.Exists());
  EXPECT_FALSE(second.Exists());
  EXPECT_THROW(FWTempFileStream(FWAccess::read, FWByteOrder::big), FWOpenFailedException);
}

TEST(TemporaryFileStream, LeavesFilesAloneThatHaveItsName) {
  const TemporaryFolder folder;
  const std::string before = getenv("TMPDIR") ? getenv("TMPDIR") : "";
  setenv("TMPDIR", folder.Path().c_str(), 1);
  FWStr<255> name;
  FWTempFileStream(FWAccess::write, FWByteOrder::big).GetPath().GetFileName(name);
  const int next = std::stoi(name.GetText()) + 1;
  folder.Write(std::to_string(next) + ".tmp", "a person's");
  std::filesystem::create_symlink(folder / "elsewhere", folder / (std::to_string(next + 1) + ".tmp"));
  {
    FWTempFileStream stream(FWAccess::write, FWByteOrder::big);
    EXPECT_TRUE(stream.GetPath() == (folder / (std::to_string(next + 2) + ".tmp")).c_str());
  }
  EXPECT_EQ(folder.Read(std::to_string(next) + ".tmp"), "a person's");
  EXPECT_FALSE(folder.Has("elsewhere"));
  before.empty() ? unsetenv("TMPDIR") : setenv("TMPDIR", before.c_str(), 1);
}

}  // namespace
