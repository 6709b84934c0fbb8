#include "plugins/tessmo/settings_dialog.h"

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "tests/plugins/plugin_dialogs.h"

using namespace plugin_protocol;

namespace {

struct Stored {
  float length = 10;
  int32_t steps = 5, splitQuads = 0, weighting = 1, channel = 1, applyWhen = 1, keepSource = 0;

  std::string Bytes() const {
    ByteWriter out;
    out.Add(FourCC("TSMO"), uint32_t{0x10000}, length, steps, splitQuads, weighting, channel, applyWhen,
            keepSource);
    return out.Content();
  }
};

enum Item {
  kOK = 1,
  kCancel,
  kApply = 5,
  kSteps = 7,
  kLength,
  kWeighting,
  kSplitQuads,
  kApplyWhen,
  kChannel,
  kKeep
};

class TessmoDialog : public test_support::PluginDialogs {
 protected:
  void Begin(const Stored& stored) {
    host.SetParameters(stored.Bytes());
    ASSERT_EQ(host.Call("INIT"), kDone);
  }
  ~TessmoDialog() override { EXPECT_EQ(host.Call("FINI"), kDone); }

  test_support::StandInHost host{plugins::PluginServeCall};
};

}  // namespace

TEST_F(TessmoDialog, StoresWhatIsSet) {
  Begin({});
  Do({Type(kLength, "2.5"), Type(kSteps, "7"), Click(kSplitQuads), Choose(kWeighting, 4), Choose(kChannel, 3),
      Click(kKeep), Choose(kApplyWhen, 2), Click(kOK)});
  EXPECT_EQ(host.Call("INTF"), kDone);
  EXPECT_EQ(host.Parameters(), Stored({2.5f, 7, 1, 4, 3, 2, 1}).Bytes());
  EXPECT_EQ(host.requests.back(), Code("RSET"));
}

TEST_F(TessmoDialog, KeepsNumbersThatNobodyTyped) {
  const Stored fine{.length = 0.000004f, .steps = 1234567};
  Begin(fine);
  Do({Click(kOK)});
  EXPECT_EQ(host.Call("INTF"), kDone);
  EXPECT_EQ(host.Parameters(), fine.Bytes());
}

TEST_F(TessmoDialog, ForgetsWhatIsCancelledButNotWhatWasApplied) {
  Begin({});
  Do({Type(kLength, "3"), [&] { person.Type(" "); }, Type(kLength, "4"), Click(kSplitQuads), Click(kCancel)});
  EXPECT_EQ(host.Call("INTF"), kCanceled);
  EXPECT_EQ(host.Parameters(), Stored({.length = 3}).Bytes());
}

TEST_F(TessmoDialog, LetsTheHostCallMeanwhile) {
  Begin({});
  uint32_t lastChannel = 0;
  std::vector<uint32_t> written;
  host.services[Code("ACHN")] = [&](void* block) {
    static_cast<AddChannelBlock*>(block)->channel = ++lastChannel;
    return kDone;
  };
  host.services[Code("SCHN")] = [&](void* block) {
    written.push_back(static_cast<ChannelBlock*>(block)->channel);
    return kDone;
  };
  host.services[Code("RSET")] = [&](void*) {
    EXPECT_EQ(host.Call("ICHN"), kDone);
    EXPECT_EQ(host.Call("LCHN"), kDone);
    return kDone;
  };
  Do({Type(kLength, "3"), Click(kApply), Type(kLength, "4"), Click(kOK)});
  EXPECT_EQ(host.Call("INTF"), kDone);
  EXPECT_EQ(host.Parameters(), Stored({.length = 4}).Bytes());
  EXPECT_EQ(written, (std::vector<uint32_t>{0, 0, 1, 2}));

  const auto finish = [&] {
    EXPECT_EQ(host.Call("FINI"), kDone);
    host.data.clear();
    host.requests.clear();
  };
  Do({finish, Type(kLength, "5"), Click(kApply), Click(kOK)});
  EXPECT_EQ(host.Call("INTF"), kCanceled);
  EXPECT_TRUE(host.requests.empty());
}

// The renderer has no weight maps.
TEST_F(TessmoDialog, UsesWeightMapsOutsideTheRendererOnly) {
  Begin({});
  const auto expect = [](int32_t weighting, int32_t applyWhen, bool hasChannel) {
    return [=] {
      EXPECT_EQ(Zq_GetControlValue(Find(kWeighting)) + 1, weighting);
      EXPECT_EQ(Zq_GetControlValue(Find(kApplyWhen)) + 1, applyWhen);
      EXPECT_EQ(bool(Zq_GetControlEnable(Find(kChannel))), hasChannel);
    };
  };
  Do({expect(1, 1, false), Choose(kWeighting, 2), expect(2, 3, false), Choose(kApplyWhen, 1),
      expect(1, 1, false), Choose(kWeighting, 3), expect(3, 1, true), Click(kOK)});
  EXPECT_EQ(host.Call("INTF"), kDone);
  EXPECT_EQ(host.Parameters(), Stored({.weighting = 3}).Bytes());
}

TEST_F(TessmoDialog, RefusesAnOldHost) {
  host.services[Code("VERS")] = [](void* block) {
    static_cast<HostVersionBlock*>(block)->major = 7;
    return int32_t(kDone);
  };
  host.SetParameters("");
  std::string shown;
  const auto read = [&] {
    for (int32_t i = 0; i < Zq_CountControls(Front()); ++i) {
      ZqControl* const control = Zq_FindControlByIndex(Front(), i);
      if (Zq_GetControlType(control) == kZqStaticText) shown = TextOf(control);
    }
  };
  Do({read, Click(kOK)});
  EXPECT_EQ(host.Call("INIT"), kNotAvailable);
  EXPECT_EQ(shown, "Sorry, Zq 8.0 or later required");
}
