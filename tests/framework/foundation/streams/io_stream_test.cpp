#include "framework/foundation/streams/io_stream.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <string>
#include <vector>

#include "framework/foundation/streams/record_layout.h"
#include "tests/support/file_size_limit.h"
#include "tests/support/recorded_alerts.h"
#include "tests/support/temporary_folder.h"

namespace {

using namespace std::string_literals;

FWIOStream Holding(const std::string& bytes, int32_t layout = 0) {
  return FWIOStream(bytes.data(), int64_t(bytes.size()), layout);
}

std::string Content(FWIOStream& stream) {
  return std::string(reinterpret_cast<const char*>(stream.GetMemoryData()), size_t(stream.GetSize()));
}

TEST(RecordLayout, KnowsTheHostAndReportsWhatIsUnknown) {
  EXPECT_EQ(FWGetHostLayout(), 4);
  const test_support::RecordedAlerts alerts;
  FWGetLayoutRow(5);
  EXPECT_EQ(alerts.Count(), 0u);
  EXPECT_EQ(FWGetLayoutRow(6), FWGetLayoutRow(0));
  EXPECT_TRUE(alerts.LastIsFrom("FWIOStream", 57));
}

struct Mixed {
  char letter;
  int16_t numbers[2];
  double large;
  int32_t count;
  float small;
  double extended[4];
};
constexpr char kMixed[] = "c2s dlfXC";

TEST(StructuredStream, RecordsComeBackFromEveryLayout) {
  const Mixed record = {'a', {-2, 3}, 1e100, -70'000, 0.5f, {1, -2.5, 1e-300, 7}};
  const int64_t sizes[] = {1 + 4 + 8 + 4 + 4 + 48, 70, 72, 70, 76, 76};
  for (int32_t layout = 0; layout < 6; ++layout) {
    FWIOStream stream = Holding("", layout);
    EXPECT_EQ(stream.WriteFormat(&record, kMixed), int64_t(sizeof record));
    EXPECT_EQ(stream.GetSize(), sizes[layout]) << layout;
    stream.SetPosition(0);
    Mixed read = {};
    EXPECT_EQ(stream.ReadFormat(&read, kMixed, sizeof read), sizes[layout]);
    EXPECT_EQ(read.letter, 'a');
    EXPECT_EQ(read.numbers[0], -2);
    EXPECT_EQ(read.numbers[1], 3);
    EXPECT_EQ(read.large, 1e100);
    EXPECT_EQ(read.count, -70'000);
    EXPECT_EQ(read.small, 0.5f);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(read.extended[i], record.extended[i]);
  }
}

// The layout of the host itself has the bytes of the record as they are.
TEST(StructuredStream, TheHostsLayoutIsTheRecord) {
  const struct {
    int16_t a = 1;
    int32_t b = 2;
    char c = 3;
    double d = 4;
  } record;
  FWIOStream stream = Holding("", FWGetHostLayout());
  stream.WriteFormat(&record, "slcd");
  const std::string stored = Content(stream);
  ASSERT_EQ(stored.size(), sizeof record);
  const auto bytes = reinterpret_cast<const char*>(&record);
  for (const auto& [offset, size] : {std::pair(0, 2), {4, 4}, {8, 1}, {16, 8}}) {
    EXPECT_EQ(stored.substr(size_t(offset), size_t(size)), std::string(bytes + offset, size_t(size)));
  }
}

TEST(StructuredStream, ReadsButDoesNotStoreWhatLiesBeyondTheRecord) {
  FWIOStream stream = Holding("\0\0\0\1\0\0\0\2\0\0\0\3\0\0\0\4"s);
  int32_t record[4] = {-1, -1, -1, -1};
  EXPECT_EQ(stream.ReadFormat(record, "3lcb", 11), 14);
  EXPECT_EQ(std::vector(record, record + 4), std::vector({1, 2, -1, -1}));
  EXPECT_EQ(stream.ReadFormat(record, "0s3x", 16), 0);
  EXPECT_THROW(stream.ReadFormat(record, "l", 16), FWReadFailedException);
}

TEST(StructuredStream, TextsEndWithAZeroOrTheStream) {
  FWIOStream stream = Holding("ab\0cde"s);
  FWDynamicString text;
  stream.ReadCString(text);
  EXPECT_TRUE(text == "ab");
  EXPECT_EQ(stream.GetPosition(), 3);
  stream.ReadCString(text);
  EXPECT_TRUE(text == "cd");
  EXPECT_THROW(stream.ReadCString(text), FWReadFailedException);
  stream.SkipCString();
  stream.SetPosition(0);
  stream.SkipCString();
  EXPECT_EQ(stream.GetPosition(), 3);
}

TEST(StructuredStream, TextsAreCutToTheBuffer) {
  const struct {
    std::string bytes;
    int32_t most;
    std::string stored;
    int64_t taken;
  } cases[] = {
      {"hello\0!"s, 3, "he\0---"s, 6}, {"hello\0!"s, 6, "hello\0"s, 6}, {"hello", 6, "hell\0-"s, 5},
      {"hello\0!"s, 0, "------", 6},   {"", 6, "\0-----"s, 0},
  };
  for (const auto& [bytes, most, stored, taken] : cases) {
    FWIOStream stream = Holding(bytes);
    std::string buffer = "------";
    EXPECT_EQ(stream.ReadCStringBuffer(buffer.data(), most), taken);
    EXPECT_EQ(buffer, stored);
    EXPECT_EQ(stream.GetPosition(), taken);
  }
  EXPECT_EQ(Holding("hello\0!"s).ReadCStringBuffer(nullptr, 6), 6);
}

TEST(StructuredStream, WritesTextsAndSizes) {
  FWIOStream stream = Holding("");
  const int64_t size = stream.ReserveLong(), end = stream.ReserveLong();
  stream.WriteCString("abc", 2);
  stream.WriteCString("abc", 9);
  stream.WriteCString(nullptr, 9);
  stream.WriteString("d");
  stream.PatchSize(size);
  stream.PatchPosition(end);
  EXPECT_EQ(Content(stream),
            "\0\0\0\x0E\0\0\0\x12"
            "ab\0abc\0\0d\0"s);
}

TEST(StructuredStream, FilesHaveTheModesOfTheirOpening) {
  const test_support::TemporaryFolder folder;
  const FWFilePath path = (folder / "file").c_str();
  FWIOStream out(&path, 1, 4);
  out.WriteShort(0x1234);
  EXPECT_THROW(out.ReadByte(), FWReadAccessException);
  EXPECT_EQ(out.GetMemoryData(), nullptr);
  out.Close();
  EXPECT_EQ(folder.Read("file"), "\x34\x12");
  FWIOStream in(&path, 0, 0);
  EXPECT_EQ(in.ReadShort(), 0x3412);
  EXPECT_TRUE(in.AtEnd());
  EXPECT_THROW(in.WriteByte(0), FWWriteAccessException);
  in.Close();
  FWIOStream both(&path, 3, 0);
  EXPECT_EQ(both.GetSize(), 0);
  both.WriteByte(300);
  both.SetPosition(0);
  EXPECT_EQ(both.ReadByte(), 44);
}

std::vector<std::pair<int64_t, int64_t>> reports;

TEST(StructuredStream, ReportsProgressAtOnceThenSeldom) {
  reports.clear();
  {
    FWIOStream stream = Holding("12345");
    stream.SetProgress([](int64_t position, int64_t size) {
      reports.emplace_back(position, size);
      return 0;
    });
    stream.ReadShort();
    stream.ReadShort();
    stream.ReadByte();
  }
  EXPECT_EQ(reports, (std::vector<std::pair<int64_t, int64_t>>{{2, 5}, {100, 100}}));
}

}  // namespace
