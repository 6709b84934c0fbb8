#include "slave/protocol/rcp_messages.h"

#include <gtest/gtest.h>

#include "tests/support/stored_bytes.h"

namespace {

using namespace std::string_literals;
using test_support::StoredBytes;

constexpr Zavuv::FS_DateTime kDate = {
    .year = 2026, .month = 11, .day = 26, .hour = 13, .minute = 5, .second = 59};

template <class Body>
std::string Written(void (*write)(ByteWriter&, const RCP_Sender&, const Body&), const Body& body) {
  ByteWriter out;
  write(out, {.address = 0x0A000007, .firstText = "", .jobName = "Shot1"}, body);
  return out.Content();
}

const std::string kHeader = "RCP Cmnd\1\x0A\0\0\7\0\0\0\0\0\0\0\5Shot1"s;

TEST(RCP, RequestsHaveTheirBytes) {
  ByteWriter acquire;
  RCP_WriteAcquire(acquire, {.address = 0x0A000007, .firstText = "", .jobName = "Shot1"});
  EXPECT_EQ(acquire.Content(), kHeader + "\1\1");
  const std::string date = "\x07\xEA\x0B\x1A\x0D\x05\x3B";
  EXPECT_EQ(Written(RCP_WriteQueryFile, {.name = "a.img", .type = 1, .size = 2, .date = kDate}),
            kHeader + "\3\1\0\0\0\5a.img\0\0\0\1\0\0\0\2"s + date);
  EXPECT_EQ(
      Written(RCP_WritePutBlock, {.name = "a", .type = 1, .date = kDate, .index = 3, .data = BytesOf("xyz")}),
      kHeader + "\4\1\0\0\0\1a\0\0\0\1"s + date + "\0\0\0\3\0\3\xF8\x90\0\0\0\3xyz"s);
  EXPECT_EQ(Written(RCP_WriteGetBlock, {.name = "a", .type = 1, .index = 3}),
            kHeader + "\5\1\0\0\0\1a\0\0\0\1\0\0\0\3\0\3\xF8\x90"s);
  EXPECT_EQ(Written(RCP_WriteExtraOutput, {.file = 2, .index = 3}),
            kHeader + "\x09\1\0\0\0\2\0\0\0\3\0\3\xF8\x90"s);
}

// Under the sanitizers no byte beyond the end is read.
TEST(RCP, CutRequestsAreBad) {
  const std::string whole =
      Written(RCP_WritePutBlock, {.name = "a", .type = 1, .date = kDate, .index = 3, .data = BytesOf("xyz")});
  const auto read = [](const std::string& request) {
    ByteReader in(BytesOf(request));
    RCP_ReadRequestHeader(in);
    RCP_PutBlock body;
    RCP_ReadBody(in, body);
    return body;
  };
  const RCP_PutBlock body = read(whole);
  EXPECT_TRUE(body.name == "a" && body.date == kDate && body.index == 3 && body.blockSize == 260240);
  for (size_t size = 0; size < whole.size(); ++size) {
    EXPECT_THROW(read(std::string(whole.data(), size)), RCP_BadRequestX) << size;
  }
  for (const size_t place : {0u, 8u, 26u, 27u}) {  // tag, version, type, version of the body
    std::string other = whole;
    other[place] = 9;
    EXPECT_THROW(read(other), RCP_BadRequestX) << place;
  }
}

std::string Result(uint16_t code, const std::string& data = "") {
  return StoredBytes().Raw("RCP Rslt\1").Put(code).Raw(data).bytes;
}

TEST(RCP, CodesAreExceptionsOnTheOtherSide) {
  const std::string classes[] = {"RCP_ExceptionX",       "RCP_BadRequestX",       "RCP_SlaveIsBusyX",
                                 "FS_FileNotFoundX",     "FS_DiskFullX",          "FS_EndOfDataX",
                                 "FS_ReadErrorX",        "FS_WriteErrorX",        "FS_InvalidPrivilegeX",
                                 "RCP_PellixNotFoundX",  "RCP_CantLaunchPellixX", "RCP_PellixErrorX",
                                 "RCP_PellixWasAbortedX"};
  uint16_t code = 1;
  for (const std::string& name : classes) {
    try {
      RCP_CheckResult(BytesOf(Result(code++)));
      ADD_FAILURE() << name;
    } catch (const Zavuv::Env_ExceptionX& exception) {
      EXPECT_EQ(exception.GetClassName(), name);
      EXPECT_EQ(Rs_ExceptionCode(exception), code == 3 ? 1 : code - 1);  // a bad request answers for itself
    }
  }
  EXPECT_THROW(RCP_CheckResult(BytesOf(Result(14))), RCP_ExceptionX);
  for (const std::string& bad : {""s, "RCP Rslt\1\0"s, "RCP Rslt\2\0\0"s, "RCP rslt\1\0\0"s}) {
    EXPECT_THROW(RCP_CheckResult(BytesOf(bad)), RCP_BadResponseX);
  }
}

TEST(RCP, ABusySlaveTellsWithWhom) {
  const auto holderIn = [](const std::string& data) {
    try {
      RCP_CheckResult(BytesOf(Result(3, data)));
    } catch (const RCP_SlaveIsBusyX& busy) {
      return std::to_string(busy.GetAddress()) + busy.GetName();
    } catch (const RCP_BadResponseX&) {
      return "bad"s;
    }
    return "none"s;
  };
  EXPECT_EQ(holderIn("\x0A\0\0\7\0\0\0\5Shot1"s), "167772167Shot1");
  EXPECT_EQ(holderIn(""), "0");
  EXPECT_EQ(holderIn("\x0A\0\0\7\0\0\0\5Shot"s), "bad");
}

TEST(RCP, TheStateOfARenderIsChecked) {
  const auto read = [](const std::string& data) {
    const std::string result = Result(0, data);
    ByteReader in = RCP_CheckResult(BytesOf(result));
    RCP_RenderState state;
    RCP_ReadData(in, state);
    return std::to_string(state.isRunning) + ' ' + std::to_string(state.progress);
  };
  EXPECT_EQ(read("\1\1\0\0"s), "1 0");
  EXPECT_EQ(read("\1\0\3\xE8"s), "0 1000");
  for (const std::string& bad : {"\2\1\0\0"s, "\1\2\0\0"s, "\1\1\0"s})
    EXPECT_THROW(read(bad), RCP_BadResponseX);
}

}  // namespace
