#include "tests/plugins/curvane/modeller.h"
#include "tests/plugins/plugin_dialogs.h"

// A host goes on with its calls while the settings of an object are open.
using namespace plugin_protocol;

namespace {

enum Item { kOK = 1, kApply = 3, kScale };

class CurvaneInBusyHost : public test_support::PluginDialogs {
 protected:
  double StoredScale() {
    std::string bytes = host.Parameters().substr(8, sizeof(double));
    plugins::CMemStream stream({reinterpret_cast<uint8_t*>(bytes.data()), bytes.size()});
    double scale = 0;
    plugins::ReadFields{stream}(scale);
    return scale;
  }

  test_support::Modeller host{{"[general] name = A; [formula] X = A1; Y = A2; Z = 0;"}};
};

}  // namespace

TEST_F(CurvaneInBusyHost, WritesToTheLatestChannels) {
  std::vector<uint32_t> written;
  host.services[Code("SCHN")] = [&](void* block) {
    written.push_back(static_cast<ChannelBlock*>(block)->channel);
    return kDone;
  };
  host.services[Code("RSET")] = [&](void*) {
    EXPECT_EQ(host.Call("ICHN"), kDone);
    EXPECT_EQ(host.Call("LCHN"), kDone);
    EXPECT_EQ(host.Generate(), kDone);
    return kDone;
  };
  const auto forget = [&] { written.clear(); };
  EXPECT_EQ(host.Call("ICHN"), kDone);
  const uint32_t channels = uint32_t(host.channelNames.size());
  Do({Type(kScale, "2"), Click(kApply), Type(kScale, "3"), forget, Click(kOK)});
  EXPECT_EQ(host.Call("INTF"), kDone);
  ASSERT_EQ(written.size(), channels);
  EXPECT_EQ(written.front(), channels + 1);  // the first of the second declaration
  EXPECT_EQ(StoredScale(), 3);
}

TEST_F(CurvaneInBusyHost, TellsWhenItHasNoRoomForSettings) {
  host.services[Code("ALOC")] = [](void*) { return kNoMemory; };
  Do({Type(kScale, "2"), Click(kOK)});
  EXPECT_EQ(host.Call("INTF"), kNoMemory);
  EXPECT_EQ(StoredScale(), 1);
}

TEST_F(CurvaneInBusyHost, ForgetsAnObjectThatIsFinished) {
  const auto finish = [&] {
    EXPECT_EQ(host.Call("FINI"), kDone);
    EXPECT_EQ(host.server.connections, 0);
    host.data.clear();
    host.requests.clear();
  };
  Do({Type(kScale, "2"), finish, Click(kApply), Click(kOK)});
  EXPECT_EQ(host.Call("INTF"), kCanceled);
  EXPECT_TRUE(host.requests.empty());

  EXPECT_EQ(host.Call("INIT"), kDone);
  Do({finish, Click(kOK)});  // in the introduction
  EXPECT_EQ(host.Call("INTF"), kDone);
  EXPECT_TRUE(host.requests.empty());
}
