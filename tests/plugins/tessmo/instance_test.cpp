#include <gtest/gtest.h>

#include <cstring>
#include <functional>

#include "tests/plugins/tessmo/tessmo_host.h"

// What an object that uses Tessmo keeps between the host's calls.
using namespace plugin_protocol;
using namespace test_support;

namespace {

// A host in which people animate the two channels.
class AnimatingHost : public TessmoHost {
 public:
  explicit AnimatingHost(const TessmoSettings& settings = {}) : TessmoHost(settings) {
    services[Code("ACHN")] = [this](void* block) {
      auto& channel = *static_cast<AddChannelBlock*>(block);
      names += channel.name.characters + std::string("=");
      if (channel.type == ChannelType::real) {
        std::memcpy(&length, channel.value, sizeof length);
        channel.channel = 70;
      } else {
        std::memcpy(&steps, channel.value, sizeof steps);
        channel.channel = 71;
      }
      return kDone;
    };
    services[Code("GCHN")] = [this](void* block) {
      auto& channel = *static_cast<ChannelBlock*>(block);
      channel.value = channel.channel == 70 ? static_cast<void*>(&length) : &steps;
      return channel.channel == 70 || channel.channel == 71 ? kDone : kBadRecord;
    };
  }

  std::string names;
  double length = 0;
  uint32_t steps = 0;
};

}  // namespace

TEST(TessmoInstance, ReadsAStoredBlockThatIsWholeAndNoOther) {
  const TessmoSettings defaults{.segmentLength = 10};
  const TessmoSettings settings{4, 7, 1, 4, 6, 2, 1};
  const std::string whole = settings.Stored();
  for (size_t size = 0; size <= whole.size() + 4; ++size) {
    TessmoHost host;
    host.SetParameters(whole);
    host.data.resize(size);  // with the plug-in's own word, or a part of it
    host.data.shrink_to_fit();
    ASSERT_EQ(host.Run(), kDone);
    EXPECT_EQ(host.Parameters(), (size == whole.size() + 4 ? settings : defaults).Stored()) << size;
  }
  for (const auto& [stored, read] : {std::pair{settings.Stored(0x20000), settings},
                                     {settings.Stored() + "more", settings},
                                     {"CRVN" + whole.substr(4), defaults}}) {
    TessmoHost host;
    host.SetParameters(stored);
    ASSERT_EQ(host.Run(), kDone);
    EXPECT_EQ(host.Parameters(), read.Stored());
  }
}

TEST(TessmoInstance, LeavesNoNumberBehind) {
  TessmoHost host;
  const auto number = [&] {
    uint32_t value;
    std::memcpy(&value, host.data.data(), sizeof value);
    return value;
  };
  ASSERT_EQ(host.Call("INIT"), kDone);
  EXPECT_NE(number(), 0);
  ASSERT_EQ(host.Call("FINI"), kDone);
  EXPECT_EQ(number(), 0);
  host.services[Code("ALOC")] = [](void*) { return kNoMemory; };
  EXPECT_EQ(host.Call("INIT"), kNoMemory);
  EXPECT_EQ(number(), 0);
}

TEST(TessmoInstance, LetsTheHostAnimateLengthAndSteps) {
  AnimatingHost host({.segmentLength = 2.5f, .steps = 3});
  ASSERT_EQ(host.Call("INIT"), kDone);
  ASSERT_EQ(host.Call("ICHN"), kDone);
  EXPECT_EQ(host.names, "Segment Length=#Max Steps=");
  EXPECT_EQ(host.length, 2.5);
  EXPECT_EQ(host.steps, 3);
  host.length = 6, host.steps = 1;
  ASSERT_EQ(host.Call("LCHN"), kDone);
  EXPECT_EQ(host.Parameters(), TessmoSettings({.segmentLength = 6, .steps = 1}).Stored());
  host.services[Code("GCHN")] = [](void*) { return kUnsupported; };
  EXPECT_EQ(host.Call("LCHN"), kDone);
  EXPECT_EQ(host.Parameters(), TessmoSettings({.segmentLength = 6, .steps = 1}).Stored());
  EXPECT_EQ(host.Call("FINI"), kDone);
}

// The host copies the data block with the object. What changes one of them leaves the other.
TEST(TessmoInstance, ACopiedObjectGetsItsOwn) {
  AnimatingHost original({.segmentLength = 2}), copy;
  ASSERT_EQ(original.Call("INIT"), kDone);
  ASSERT_EQ(original.Call("ICHN"), kDone);
  copy.data = original.data;
  copy.refusedRequest = 0;  // of room for its settings
  copy.groups = {Quad(10, 10)};
  EXPECT_EQ(copy.Generate(), kNoMemory);
  EXPECT_EQ(copy.Count("DELG"), 0);

  copy.data = original.data;
  copy.length = 5, copy.steps = 9;
  ASSERT_EQ(copy.Call("LCHN"), kDone);
  EXPECT_EQ(copy.Parameters(), TessmoSettings({.segmentLength = 5, .steps = 9}).Stored());
  EXPECT_EQ(copy.Call("FINI"), kDone);

  original.groups = {Quad(4, 4)};
  ASSERT_EQ(original.Generate(), kDone);
  EXPECT_EQ(original.built.facets.size(), 4);
  EXPECT_EQ(original.Parameters(), TessmoSettings({.segmentLength = 2}).Stored());
  EXPECT_EQ(original.Call("FINI"), kDone);
}
