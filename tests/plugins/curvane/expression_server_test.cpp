#include "tests/plugins/curvane/modeller.h"

using namespace plugin_protocol;
using test_support::RecordingServer;
using test_support::StandInHost;

// A host lets plug-ins enter themselves, and then look for each other.
TEST(CurvaneExpressionServer, IsFoundInTheChainOfServices) {
  StandInHost host(plugins::PluginServeCall);
  RecordingServer server;
  ASSERT_EQ(host.Call("INIT"), kDone);

  ServiceRecord other{
      .owner = Code("OTHR"), .role = kExpressionServerRole, .interface = kExpressionInterface};
  FindServicesRecord record;
  record.services = &other;
  for (int i = 0; i < 2; ++i) {
    ASSERT_EQ(host.Call("PINF", record), kDone);
    ASSERT_NE(other.next, nullptr);
    EXPECT_EQ(other.next->owner, Code("SURF"));
    EXPECT_EQ(other.next->role, kExpressionClientRole);
    EXPECT_EQ(other.next->next, nullptr);
    EXPECT_EQ(host.Count("PIRQ"), i + 1);
  }

  record.areComplete = 1;
  const auto isOpenWith = [&](const ServiceRecord& changed) {
    ServiceRecord found = changed;
    other.next->next = &found;
    EXPECT_EQ(host.Call("PINF", record), kDone);
    other.next->next = nullptr;
    return server.connections > 0;
  };
  ServiceRecord changed = server.record;
  changed.size = kLeastServerSize - 1;
  EXPECT_FALSE(isOpenWith(changed));
  changed = server.record;
  changed.interface = Code("x9DL");
  EXPECT_FALSE(isOpenWith(changed));
  changed = server.record;
  changed.entry = nullptr;
  EXPECT_FALSE(isOpenWith(changed));
  changed.entry = [](int32_t function, uint32_t* word) {
    return function == 9 ? nullptr : plugin_host::ExpressionServerRecord().entry(function, word);
  };
  EXPECT_FALSE(isOpenWith(changed));
  const int32_t error = host.Generate();
  EXPECT_EQ(error, plugins::kPluginMessage);
  DescribeRecord description;
  description.errorCode = error;
  ASSERT_EQ(host.Call("DESC", description), kDone);
  EXPECT_STREQ(description.answer.characters, "There is no expression server.");

  for (const bool throws : {false, true}) {
    server.failingCall = server.calls.size();
    server.throws = throws;
    EXPECT_FALSE(isOpenWith(server.record));
  }
  EXPECT_TRUE(isOpenWith(server.record));
  EXPECT_TRUE(isOpenWith(server.record));
  EXPECT_EQ(server.connections, 1);
  server.failingCall = server.calls.size();  // it closes with an exception
  EXPECT_EQ(host.Call("FINI"), kDone);
  EXPECT_EQ(server.connections, 0);
}
