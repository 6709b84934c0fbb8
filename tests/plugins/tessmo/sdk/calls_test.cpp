#include "plugins/sdk/calls.h"

#include <gtest/gtest.h>

#include <functional>
#include <sstream>
#include <stdexcept>

#include "plugins/sdk/host.h"
#include "plugins/sdk/progress.h"
#include "tests/plugins/tessmo/tessmo_host.h"

// How any geometry plug-in serves its host; Tessmo stands for all of them.
using namespace plugin_protocol;
using namespace test_support;

TEST(PluginCalls, RefuseRecordsThatAreTooSmall) {
  const struct {
    uint32_t selector, leastSize;
  } kCases[] = {
      {Code("ABOU"), 0},  {Code("CHEK"), 4},
      {Code("GBLR"), 8},  {Code("UCHN"), 24},
      {Code("LCHN"), 32}, {Code("GENM"), sizeof(GenerateRecord) - sizeof(PluginRecordHeader)},
  };
  struct : SetMatricesRecord {
    uint8_t rest[2000] = {};
  } record;
  record.header.callback = [](uint32_t, uint32_t, void*) -> int32_t { return kUnsupported; };
  for (const auto& test : kCases) {
    const auto least = uint32_t(sizeof(PluginRecordHeader)) + test.leastSize;
    EXPECT_EQ(plugins::PluginServeCall(test.selector, least - 1, &record), kBadRecord);
    EXPECT_EQ(plugins::PluginServeCall(test.selector, 0x80000000, &record), kBadRecord);
    if (test.selector != Code("GENM") && test.selector != Code("LCHN")) {
      EXPECT_EQ(plugins::PluginServeCall(test.selector, least, &record), kDone);
    }
  }
  EXPECT_EQ(plugins::PluginServeCall(Code("ZZZZ"), sizeof record, &record), kBadRecord);
}

TEST(PluginCalls, DescribeThePluginAndItsErrors) {
  TessmoHost host;
  InfoRecord info;
  ASSERT_EQ(host.Call("INFO", info), kDone);
  EXPECT_STREQ(info.name.characters, "Tessmo");
  EXPECT_STREQ(info.description.characters, "Adaptive Triangulator");
  EXPECT_EQ(info.flags, 0x4000000F);
  for (const auto& [code, text] : {std::pair{4, "The user canceled the plug-in operation"},
                                   {9, "unknown error (9)"},
                                   {-1, "unknown error (-1)"},
                                   {300, ""}}) {
    DescribeRecord record;
    record.errorCode = code;
    ASSERT_EQ(host.Call("DESC", record), kDone);
    EXPECT_STREQ(record.answer.characters, text);
    EXPECT_EQ(record.answer.length, std::string(text).size());
  }
}

// Hosts call from their answers, as when a dialog shows. None does so while geometry is made.
TEST(PluginCalls, AreServedWithinOthersTenDeep) {
  TessmoHost host;
  int depth = 0, deepest = 0;
  host.services[Code("RSET")] = [&](void*) {
    deepest = std::max(deepest, ++depth);
    EXPECT_EQ(host.SetMatrices(), kDone);
    --depth;
    return kDone;
  };
  EXPECT_EQ(host.SetMatrices(), kDone);
  EXPECT_EQ(deepest, 10);

  host.groups = {Quad(1, 1)};
  DescribeRecord during;
  host.services[Code("DELG")] = [&](void*) {
    EXPECT_EQ(host.Call("DESC", during), kDone);
    return kDone;
  };
  EXPECT_EQ(host.Generate(), kDone);
  EXPECT_EQ(during.answer.length, 0);
  EXPECT_EQ(host.Call("DESC", during), kDone);
  EXPECT_GT(during.answer.length, 0);
  EXPECT_EQ(host.Call("FINI"), kDone);
}

TEST(PluginCalls, SurviveAnExceptionOfTheHost) {
  TessmoHost host;
  host.services[Code("RSET")] = [](void*) -> int32_t { throw std::runtime_error("of the host"); };
  for (int i = 0; i < 20; ++i) EXPECT_EQ(host.SetMatrices(), kNoMemory);
  host.services.clear();
  EXPECT_EQ(host.Run(), kDone);
}

TEST(PluginCalls, NeedTheResourceFileWhereThereAreWindows) {
  StandInHost host(plugins::PluginServeCall, "/nowhere");
  EXPECT_EQ(host.Call("INIT"), kNoResource);
  EXPECT_EQ(host.Call("INFO"), kDone);
}

TEST(PluginCalls, AskAHostForItsVersionUnlessItRenders) {
  const struct {
    uint32_t creator;
    int32_t major, minor, answer;
    size_t requests;
  } kCases[] = {{Code("DEMO"), 7, 5, kDone, 1},
                {Code("DEMO"), 8, 9, kDone, 1},
                {Code("DEMO"), 0, 0, kUnsupported, 1},
                {kEngineCreator, 1, 0, kDone, 0}};
  for (const auto& test : kCases) {
    TessmoHost host;
    host.creator = test.creator;
    host.services[Code("VERS")] = [&](void* block) {
      static_cast<HostVersionBlock*>(block)->major = test.major;
      static_cast<HostVersionBlock*>(block)->minor = test.minor;
      return test.answer;
    };
    EXPECT_EQ(host.Run(), kDone) << test.major << '.' << test.minor;
    EXPECT_EQ(host.Count("VERS"), test.requests);
  }
}

TEST(PluginProgress, TellsWhatWasDoneAtTheReportBefore) {
  using namespace plugins;
  TessmoHost host;
  std::ostringstream reports;
  host.services[Code("STAT")] = [&](void* block) {
    auto& status = *static_cast<StatusBlock*>(block);
    reports << status.title.characters << ", " << status.item.characters << ": " << status.fraction << ' '
            << status.numbers[2] << '/' << status.numbers[1] << ' ' << status.started << "; ";
    status.started = 1;
    return kDone;
  };
  host.services[Code("RSET")] = [&](void*) {  // during a call
    const PluginProgress outer;
    PluginProgressStart("Work", 10, "Title");
    EXPECT_TRUE(PluginProgressStep(3));  // too soon for a report
    EXPECT_TRUE(PluginProgressStep(0));
    EXPECT_TRUE(PluginProgressStep(4));
    EXPECT_TRUE(PluginProgressStep(0));
    {
      const PluginProgress inner;
      PluginProgressStart("Part", 0);
      EXPECT_TRUE(PluginProgressStep(0));
    }
    host.services[Code("STAT")] = [](void*) { return kCanceled; };
    EXPECT_FALSE(PluginProgressStep(0));
    return kDone;
  };
  host.SetMatrices();
  EXPECT_EQ(reports.str(), "Title, Work: 0 0/10 0; Title, Work: 0.3 3/10 1; Title, Part: 0 0/0 0; ");
}
