#include "framework/foundation/objects/persistent_object.h"

#include <gtest/gtest.h>

#include <memory>

#include "framework/foundation/objects/iff_blocks.h"
#include "framework/foundation/objects/persistent_registry.h"
#include "framework/foundation/streams/memory_stream.h"
#include "tests/support/recorded_alerts.h"

using test_support::RecordedAlerts;

namespace {

struct PersistentObjects : testing::Test {
  PersistentObjects() { PersistentRegistry::Reset(); }
  RecordedAlerts alerts;
};

struct Linked : PersistentObj {
  uintptr_t other = 0;
  bool isFinished = false;
  void FinishLoad() override {
    isFinished = true;
    if (IsUnresolvedID(other)) {
      other = reinterpret_cast<uintptr_t>(PersistentRegistry::ResolveID(uint32_t(other)));
    }
  }
};

}  // namespace

TEST_F(PersistentObjects, HaveIdsOfTheirOwn) {
  PersistentObj first, second;
  EXPECT_EQ(first.GetID(), 1u);
  EXPECT_EQ(std::make_unique<PersistentObj>()->GetID(), 3u);
  EXPECT_EQ(second.GetID(), 5u);
  EXPECT_EQ(PersistentRegistry::ResolveID(1), &first);
  EXPECT_EQ(PersistentRegistry::ResolveID(3), nullptr);
  PersistentObj copy(first);
  EXPECT_FALSE(copy.HasID());
  copy = second;
  EXPECT_FALSE(copy.HasID());
  EXPECT_EQ(alerts.Count(), 0u);

  PersistentRegistry::ResolveID(0x1000);
  EXPECT_TRUE(alerts.LastIsFrom("PersistentRegistry", 78));
}

TEST_F(PersistentObjects, LeaveNothingBehindInTheRegistry) {
  PersistentObj owner;
  owner.GetID();
  {
    PersistentObj thief;
    thief.SetID(1);  // was never registered
  }
  EXPECT_EQ(PersistentRegistry::ResolveID(1), &owner);
  {
    PersistentObj moved;
    moved.GetID();
    moved.SetID(99);
  }
  EXPECT_EQ(PersistentRegistry::ResolveID(3), nullptr);
  EXPECT_EQ(alerts.Count(), 0u);

  auto thief = std::make_unique<PersistentObj>();
  thief->SetID(1);
  PersistentRegistry::Register(thief.get());
  EXPECT_TRUE(alerts.LastIsFrom("PersistentRegistry", 35));
  PersistentRegistry::Unregister(&owner);
  EXPECT_EQ(PersistentRegistry::ResolveID(1), thief.get());
  PersistentRegistry::ReplaceID(thief.get(), 7);
  EXPECT_TRUE(alerts.LastIsFrom("PersistentRegistry", 126));
  EXPECT_EQ(PersistentRegistry::ResolveID(1), nullptr);
  EXPECT_EQ(PersistentRegistry::ResolveID(7), thief.get());
}

TEST_F(PersistentObjects, MoveIdsOfFilesAboveThoseInUse) {
  PersistentObj used[3], next;
  for (PersistentObj& object : used) object.GetID();
  EXPECT_EQ(PersistentRegistry::BeginLoad(1, 9), 6);
  EXPECT_EQ(next.GetID(), 17u);
  PersistentObj loaded;
  loaded.SetID(11);
  PersistentRegistry::Register(&loaded);
  EXPECT_EQ(PersistentRegistry::ResolveID(5), &loaded);
  PersistentRegistry::EndLoad();
  EXPECT_EQ(PersistentRegistry::ResolveID(5), &used[2]);

  // Ranges that can only come from a damaged file.
  EXPECT_THROW(PersistentRegistry::BeginLoad(9, 1), FWReadFailedException);
  EXPECT_THROW(PersistentRegistry::BeginLoad(2, 8), FWReadFailedException);
  EXPECT_THROW(PersistentRegistry::BeginLoad(1, 0xFFFFFFFF), FWReadFailedException);
  EXPECT_EQ(PersistentRegistry::GetLoadOffset(), 0);
}

TEST_F(PersistentObjects, FindEachOtherAgainInAFile) {
  FWMemoryStream file(FWAccess::readWrite, FWByteOrder::big);
  IFFDispatcher dispatcher;
  Linked a, b;
  PersistentObj().GetID();
  IFFBeginObjectRange(file, dispatcher);
  b.WriteID(file, dispatcher);
  file.WriteULong(a.GetID());
  a.WriteID(file, dispatcher);
  file.WriteULong(b.GetID());
  IFFPatchObjectRange(file);

  file.SetPosition(9);
  EXPECT_EQ(file.ReadULong(), 3u);
  EXPECT_EQ(file.ReadULong(), 5u);

  file.SetPosition(0);
  EXPECT_EQ(IFFReadObjectRange(file, dispatcher), 4);
  Linked readB, readA;
  for (Linked* each : {&readB, &readA}) {
    each->ReadID(file, dispatcher);
    each->other = file.ReadULong();
  }
  IFFEndObjectLoad();
  EXPECT_EQ(readB.other, reinterpret_cast<uintptr_t>(&readA));
  EXPECT_EQ(readA.other, reinterpret_cast<uintptr_t>(&readB));
  EXPECT_TRUE(a.isFinished);
  EXPECT_EQ(alerts.Count(), 0u);

  file.SetPosition(17);
  a.ReadID(file, dispatcher);  // the id of b, outside a load
  EXPECT_TRUE(alerts.LastIsFrom("PersistentRegistry", 35));
  EXPECT_EQ(alerts.Count(), 2u);
  EXPECT_EQ(PersistentRegistry::ResolveID(3), &a);
}
