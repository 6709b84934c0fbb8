#include "slave/master/job_ticket.h"

#include <gtest/gtest.h>

#include "common/four_char_code.h"
#include "slave/master/jobs.h"
#include "tests/support/job_store.h"
#include "zavuv/memory_stream.h"

namespace {

using namespace std::string_literals;
using Zavuv::FS_Path;

JobTicket Read(const std::string& bytes) {
  Zavuv::Strm_MemoryStream stream(static_cast<const void*>(bytes.data()), bytes.size());
  JobTicket ticket = Jf_ReadTicket(stream);
  EXPECT_EQ(stream.GetPosition(), bytes.size());
  return ticket;
}

std::string Write(const JobTicket& ticket) {
  Zavuv::Strm_MemoryStream stream;
  Jf_WriteTicket(stream, ticket);
  return {reinterpret_cast<const char*>(stream.GetData()), stream.GetSize()};
}

std::string Head(char version) { return "TARVTEMP\0\0\0"s + version + "\0\5Shot1\0\0\0\7"s; }
const std::string kHalf = "\x3F\0\0\0"s, kPath = "\0\0\0\3\0\0\0\4home\0\1a"s;
const std::string kSettings = "\0\0\0\1"s + std::string(36, '\2');

TEST(JobTicket, IsReadInAllVersions) {
  struct Case {
    std::string bytes;
    float factor;
    uint32_t type;
    bool numbersExtraOutputs;
  } const cases[] = {
      {Head(0) + "\1" + kPath, 1, FourCC("ZqDI"), false},
      {Head(1) + "\1" + kPath, 1, FourCC("ZqDI"), false},
      {Head(2) + kHalf + "\1" + kPath, 0.5f, FourCC("ZqDI"), false},
      {Head(3) + kHalf + "\1MooV" + kSettings + kPath, 0.5f, FourCC("MooV"), false},
      {Head(4) + kHalf + "\1PNG " + kPath + "\1", 0.5f, FourCC("PNG "), true},
      {Head(4) + kHalf + "\1MooV" + kSettings + kPath + "\1", 0.5f, FourCC("MooV"), true},
  };
  for (const auto& [bytes, factor, type, numbersExtraOutputs] : cases) {
    const JobTicket ticket = Read(bytes);
    EXPECT_EQ(ticket.name, "Shot1");
    EXPECT_EQ(ticket.number, 7u);
    EXPECT_EQ(ticket.factor, factor);
    ASSERT_TRUE(ticket.output);
    EXPECT_EQ(ticket.output->FileText(), "/home/a");
    EXPECT_EQ(ticket.output->GetFileType(), type);
    EXPECT_EQ(ticket.movieSettings[0], type == FourCC("MooV") ? 1u : 0u);
    EXPECT_EQ(ticket.numberExtraOutputs, numbersExtraOutputs);
    if (bytes[11] == 4) {
      EXPECT_EQ(Write(ticket), bytes);
    }
    for (size_t length = 0; length < bytes.size(); ++length)
      EXPECT_THROW(Read(bytes.substr(0, length)), Zavuv::Env_ExceptionX) << length;
  }
  EXPECT_FALSE(Read(Head(4) + kHalf + "\0"s).output);
}

TEST(JobTicket, RefusesWhatIsNone) {
  const std::string start = Head(4) + kHalf + "\1PNG ";
  const auto names = [](char high, char low, int32_t count) {
    std::string bytes = {0, 0, high, low};
    for (int32_t i = 0; i < count; ++i) bytes += "\0\1a"s;
    return bytes;
  };
  EXPECT_EQ(Read(start + names(3, '\xE8', 1000) + "\0"s).output->CountNames(), 1000u);
  for (const std::string& bytes :
       {"TARVTEMQ" + Head(4).substr(8) + kHalf + "\0"s, Head(5) + kHalf + "\0"s,
        "TARVTEMP\0\0\0\4\0\0\0\0\0\7"s + kHalf + "\0"s, start + names(3, '\xE9', 1001) + "\0"s,
        start + "\0\0\0\1\0\2..\0"s, start + "\0\0\0\1\0\3a/b\0"s}) {
    EXPECT_THROW(Read(bytes), Jf_FormatErrorX);
  }
  EXPECT_THROW(Write({.name = ""}), Jf_FormatErrorX);
  EXPECT_THROW(Write({.name = std::string(65536, 'a')}), Jf_FormatErrorX);
}

TEST(JobTicket, BeginsAJobOnce) {
  const test_support::JobStore store;
  FS_Path output;
  output.SetFromString("/home/a");
  Jf_CreateTempMovieTicket({.name = "Shot1", .output = output, .numberExtraOutputs = true});
  const auto files = store.Files();
  EXPECT_EQ(files.size(), 1u);
  EXPECT_THROW(Jf_CreateTempTicket({.name = "Shot1"}), Zavuv::FS_DuplicateFileX);
  EXPECT_EQ(store.Files(), files);

  const std::string job = Jf_CommitTempJob("Shot1");
  EXPECT_EQ(Jf_GetJobOutput(job).output->GetFileType(), FourCC("MooV"));
  EXPECT_TRUE(Jf_GetNumberExtraOutputs(job));
  EXPECT_THROW(Jf_GetNumberExtraOutputs("Shot2"), Zavuv::FS_Exception);
}

TEST(JobTicket, WithoutAnOutputTheJobHasOne) {
  const test_support::JobStore store;
  Jf_CreateTempTicket({.name = "Shot1", .numberExtraOutputs = true});
  const std::string job = Jf_CommitTempJob("Shot1");
  EXPECT_EQ(Jf_GetJobOutput(job).output->FileText(),
            store.folder / ("Tarvona Jobs/" + job + "/Output/Shot1"));
  EXPECT_FALSE(Jf_GetNumberExtraOutputs(job));
}

}  // namespace
