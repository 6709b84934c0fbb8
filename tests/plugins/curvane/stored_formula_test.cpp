#include <gtest/gtest.h>

#include <algorithm>

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "tests/plugins/curvane/modeller.h"

using namespace plugin_protocol;
using test_support::Modeller;

namespace {

// The settings of an object with one formula, and where in them the counts, texts' sizes and places are.
struct Block {
  Block() {
    out.Add(FourCC("CRVN"), uint32_t{0x10001}, 2.5, int32_t{1}, int32_t{0}, int32_t{1}, int32_t{300});
    Count(1);
    out.Add(uint32_t{0});
    Places({0, 5});  // name and comments
    out.Add(1.0, 2.0, int32_t{3}, 4.0, 5.0, int32_t{6});
    Parameter(-1, -1, 8, 0.25);  // the weight
    Count(1);
    Parameter(0, 2, -1, 7);
    Pool({"p", "Size:", "1 - V"});

    Count(1);
    out.Add(int32_t{20000});
    Count(1);
    Places({0});
    out.Add(9.0);
    Pool({});
    Places({0, -1});
    out.Add(1.0, 2.0, int32_t{3}, 4.0, 5.0, int32_t{6});
    Pool({"Big"});

    Names({"q = p", "X = q", "Y = 2", "Z = 3"}, {});
    Names({"X", "Y", "Z", "A1", "A2", "U", "V", "W"}, {"Name", "What"});
    Names({"q"}, {});
  }

  void Count(int32_t count) {
    counts.push_back(out.Size());
    out.Add(count);
  }
  void Places(std::initializer_list<int32_t> offsets) {
    for (const int32_t offset : offsets) {
      places.push_back(out.Size());
      out.Add(offset);
    }
  }
  void Parameter(int32_t name, int32_t title, int32_t expression, double value) {
    out.Add(uint32_t{13});
    Places({name, title, expression});
    out.Add(FourCC("REAL"), value, 1.0, 0.0, 10.0);
  }
  void Pool(const std::vector<std::string>& texts) {
    int32_t size = 0;
    for (const std::string& text : texts) size += int32_t(text.size()) + 1;
    Count(size);
    for (const std::string& text : texts) out.AddText({text.c_str(), text.size() + 1});
  }
  void Names(std::vector<std::string> names, std::vector<std::string> before) {
    Count(int32_t(names.size()));
    int32_t place = 0;
    for (const std::string& text : before) place += int32_t(text.size()) + 1;
    for (const std::string& name : names) {
      Places({place});
      place += int32_t(name.size()) + 1;
    }
    before.insert(before.end(), names.begin(), names.end());
    Pool(before);
  }

  ByteWriter out;
  std::vector<size_t> counts, places;
};

std::string With(std::string bytes, size_t at, int32_t number) {
  ByteWriter changed;
  changed.Add(number);
  return bytes.replace(at, 4, changed.Content());
}

class CurvaneSettings : public testing::Test {
 protected:
  // What the object has after the host has loaded it; nothing beyond its block may be read.
  std::string Load(const std::string& stored) {
    EXPECT_EQ(host.Call("FINI"), kDone);
    host.SetParameters(stored);
    host.data.shrink_to_fit();
    EXPECT_EQ(host.Call("INIT"), kDone);
    host.FindServer();
    return host.Parameters();
  }
  bool IsRefused(const std::string& stored) {
    const std::string loaded = Load(stored);
    host.Build({{"Longtitude(A1)/Steps", 1}, {"Lattitude(A2)/Steps", 1}});  // with whatever is left
    constexpr std::string_view kScaleOf1("\x3F\xF0\0\0\0\0\0\0", 8);
    return loaded.size() >= 36 && loaded.substr(8, 8) == kScaleOf1;
  }

  Modeller host{{}};
  const Block block;
};

}  // namespace

TEST_F(CurvaneSettings, KeepEveryByte) {
  EXPECT_EQ(Load(block.out.Content()), block.out.Content());
  // Now the plug-in writes them itself.
  ASSERT_EQ(host.Call("ICHN"), kDone);
  ASSERT_EQ(host.Call("LCHN"), kDone);
  EXPECT_EQ(host.Parameters(), block.out.Content());
  const std::vector<std::string> channels{
      "Scale",
      "Longtitude(A1)/From",
      "Longtitude(A1)/To",
      "Longtitude(A1)/Steps",
      "Lattitude(A2)/From",
      "Lattitude(A2)/To",
      "Lattitude(A2)/Steps",
      "Name/Size",
      "Name/Morph Weight",
  };
  EXPECT_EQ(host.channelNames, channels);
}

TEST_F(CurvaneSettings, BeginAnewWhenTheyAreDamaged) {
  const std::string& whole = block.out.Content();
  for (size_t size = 0; size < whole.size(); ++size) {
    EXPECT_TRUE(IsRefused(whole.substr(0, size))) << size;
  }
  for (const size_t count : block.counts) {
    for (const int32_t number : {-1, INT32_MAX}) EXPECT_TRUE(IsRefused(With(whole, count, number))) << count;
  }
  for (const size_t place : block.places) {
    EXPECT_TRUE(IsRefused(With(whole, place, 1000))) << place;
    IsRefused(With(whole, place, -1));  // no text: an error at most, when the surface is made
  }
  EXPECT_TRUE(IsRefused(With(whole, 0, 0)));
  EXPECT_TRUE(IsRefused(With(whole, 4, 0x10000)));
  EXPECT_FALSE(IsRefused(With(whole, 4, 0x20003)));
  for (const size_t size : {size_t{0}, size_t{1}, size_t{3}}) {
    ASSERT_EQ(host.Call("FINI"), kDone);
    host.data.assign(size, 1);
    host.data.shrink_to_fit();
    EXPECT_EQ(host.Call("INIT"), kDone);
    EXPECT_EQ(host.Parameters().substr(0, 4), "CRVN");
  }
}

TEST_F(CurvaneSettings, OfANewObjectHaveOneFormula) {
  const std::string stored = host.Parameters();
  EXPECT_EQ(stored.substr(32, 4), std::string("\0\0\0\1", 4));
  EXPECT_NE(stored.find("built_in = SuperFormula"), std::string::npos);
}

// The renderer gets the facets from the program that made the scene.
TEST_F(CurvaneSettings, AreOnlyKeptInTheRenderer) {
  plugins::GetHostEnvironment() = {};
  host.creator = kEngineCreator;
  EXPECT_EQ(Load(block.out.Content()), block.out.Content());
  EXPECT_EQ(host.Build(), kDone);
  EXPECT_TRUE(host.built.vertices.empty());
  ASSERT_EQ(host.Call("FINI"), kDone);
  host.data.clear();
  ASSERT_EQ(host.Call("INIT"), kDone);
  EXPECT_EQ(host.Parameters().size(), 36);  // no formula
}

TEST_F(CurvaneSettings, AreNotKeptWithoutRoomInTheScene) {
  ASSERT_EQ(host.Call("FINI"), kDone);
  host.data.clear();
  host.services[Code("ALOC")] = [](void*) { return kNoMemory; };
  EXPECT_EQ(host.Call("INIT"), kNoMemory);
  EXPECT_TRUE(host.data.empty());
  host.services.erase(Code("ALOC"));
  ASSERT_EQ(host.Call("INIT"), kDone);
}

// Hosts copy objects with their blocks. Each copy has its own settings, and all share one connection.
TEST_F(CurvaneSettings, AreCopiedWithTheObject) {
  Load(block.out.Content());
  ASSERT_EQ(host.server.connections, 1);
  {
    test_support::StandInHost copy(plugins::PluginServeCall);
    copy.data = host.data;
    ASSERT_EQ(copy.SetMatrices(), kDone);
    copy.refusedRequest = copy.requests.size();  // of room for its settings
    EXPECT_EQ(copy.Generate(), kNoMemory);
    EXPECT_TRUE(copy.built.vertices.empty());

    copy.data = host.data;
    ASSERT_EQ(copy.Generate(), kDone);
    EXPECT_FALSE(copy.built.vertices.empty());
    EXPECT_NE(copy.data, host.data);
    EXPECT_EQ(copy.Parameters(), host.Parameters());
    ASSERT_EQ(host.Call("FINI"), kDone);
    EXPECT_EQ(host.server.connections, 1);
    ASSERT_EQ(copy.Generate(), kDone);
    ASSERT_EQ(copy.Call("FINI"), kDone);
  }
  EXPECT_EQ(host.server.connections, 0);
}
