#include "framework/foundation/streams/serial_streams.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "tests/support/recorded_alerts.h"
#include "tests/support/temporary_folder.h"

using namespace std::string_literals;
using test_support::RecordedAlerts;

namespace {

struct Knot : SerialObject {
  int32_t next = 0;  // a reference, while knots are read
  Knot* nextKnot = nullptr;

  void Write(GlobalSerialStream& stream) {
    stream.WriteClassVersion("Knot", 1);
    stream.RegisterObject(this);
    stream.WriteLong(serialIndex);
    stream.WriteObjectRef(nextKnot);
  }
  void Read(GlobalSerialStream& stream) {
    stream.ReadClassVersion("Knot");
    serialIndex = stream.ReadLong();
    next = stream.ReadObjectRef();
    stream.RegisterObject(this);
  }
  void Resolve(GlobalSerialStream& stream) {
    if (stream.IsUnresolvedRef(next)) nextKnot = static_cast<Knot*>(stream.ResolveRef(next));
  }
};

const std::string kThreeKnots =
    "\1\0\0\0\4"
    "\1\0\0\0\1\0\0\0\2"
    "\1\0\0\0\2\0\0\0\3"
    "\1\0\0\0\3\0\0\0\0"s;

std::vector<std::unique_ptr<Knot>> ReadKnots(const std::string& bytes) {
  GlobalSerialStream stream(bytes.data(), int32_t(bytes.size()), 1);
  std::vector<std::unique_ptr<Knot>> knots;
  while (!stream.AtEnd()) {
    knots.push_back(std::make_unique<Knot>());
    knots.back()->Read(stream);
  }
  for (const auto& knot : knots) knot->Resolve(stream);
  return knots;
}

}  // namespace

TEST(GlobalSerialStream, NumbersObjectsAnewInEveryStream) {
  Knot a, b, c;
  a.nextKnot = &b;
  b.nextKnot = &c;
  GlobalSerialStream(nullptr, 0, 0).RegisterObject(&c);
  EXPECT_EQ(c.serialIndex, 1);

  const test_support::TemporaryFolder folder;
  const std::string path = folder / "knots";
  {
    GlobalSerialStream stream(FWFilePath(path.c_str()), 0, 0);
    for (Knot* knot : {&a, &b, &c}) knot->Write(stream);
    stream.EndObjectTable();
  }
  EXPECT_EQ(folder.Read("knots"), kThreeKnots);
}

TEST(GlobalSerialStream, ResolvesReferences) {
  const RecordedAlerts alerts;
  std::string bytes = kThreeKnots;
  bytes[0] = 2;  // any version of the table
  const auto knots = ReadKnots(bytes);
  ASSERT_EQ(knots.size(), 3u);
  EXPECT_EQ(knots[0]->next, 5);
  EXPECT_EQ(knots[0]->nextKnot, knots[1].get());
  EXPECT_EQ(knots[1]->nextKnot, knots[2].get());
  EXPECT_EQ(knots[2]->nextKnot, nullptr);
  EXPECT_EQ(alerts.Count(), 0u);
}

TEST(GlobalSerialStream, RefusesIndexesOfNoObject) {
  const struct {
    std::string count, index, reference;
    int line;
  } cases[] = {
      {"\0\0\0\4"s, "\0\0\0\1"s, "\0\0\0\4"s, 134},          // refers beyond the table
      {"\0\0\0\4"s, "\0\0\0\1"s, "\x80\0\0\1"s, 134},        // would be 1 without its highest bit
      {"\0\0\0\4"s, "\0\0\0\4"s, "\0\0\0\0"s, 134},          // stands beyond it
      {"\0\0\0\4"s, "\0\0\0\1"s, "\0\0\0\2"s, 135},          // refers to nobody
      {"\xFF\xFF\xFF\xFF"s, "\0\0\0\1"s, "\0\0\0\2"s, 135},  // in a table that no memory could hold
  };
  for (const auto& [count, index, reference, line] : cases) {
    const RecordedAlerts alerts;
    const auto knots = ReadKnots("\1" + count + "\1" + index + reference);
    EXPECT_EQ(knots[0]->nextKnot, nullptr);
    EXPECT_EQ(alerts.Count(), 1u);
    EXPECT_TRUE(alerts.LastIsFrom("SerialStreams", line));
  }
}

TEST(GlobalSerialStream, SurvivesDamage) {
  const RecordedAlerts alerts;
  for (size_t length = 0; length < kThreeKnots.size(); ++length) {
    const bool isWhole = length >= 5 && (length - 5) % 9 == 0;
    if (isWhole) continue;
    EXPECT_THROW(ReadKnots(kThreeKnots.substr(0, length)), FWReadFailedException) << length;
  }
  for (size_t bit = 0; bit < 8 * kThreeKnots.size(); ++bit) {
    std::string damaged = kThreeKnots;
    damaged[bit / 8] = char(damaged[bit / 8] ^ 1 << bit % 8);
    const auto knots = ReadKnots(damaged);
    for (const auto& knot : knots) {
      const auto isNext = [&](const auto& other) { return other.get() == knot->nextKnot; };
      EXPECT_TRUE(!knot->nextKnot || std::ranges::any_of(knots, isNext)) << bit;
    }
  }
}
