#include "framework/foundation/objects/dependable.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "framework/foundation/objects/dep_reference.h"
#include "tests/support/recorded_alerts.h"

using test_support::RecordedAlerts;

namespace {

// Writes down who was told by whom, in pairs of names.
struct Part : Dependable {
  Part(char letter, std::string& log) : letter(letter), log(log) {}
  bool HandleMessage(Dependable* sender, int32_t message) override {
    Dependable::HandleMessage(sender, message);
    if (sender == this) return true;
    log += {static_cast<Part*>(sender)->letter, letter, ' '};
    return !onMessage || onMessage(sender, message);
  }
  const char letter;
  std::string& log;
  std::function<bool(Dependable*, int32_t)> onMessage;
};

struct Dependencies : testing::Test {
  std::unique_ptr<Part> Make(char letter) { return std::make_unique<Part>(letter, log); }
  std::string Change(const std::unique_ptr<Part>& part) {
    log.clear();
    Dependable::SendMessage(part.get(), Dependable::Changed);
    return log;
  }
  void MakeDiamond() {
    a->EstablishDependancy(b.get());
    a->EstablishDependancy(c.get());
    b->EstablishDependancy(d.get());
    c->EstablishDependancy(d.get());
  }
  void BreakAll() {
    for (const auto& sender : {a.get(), b.get(), c.get()}) {
      for (const auto& receiver : {b.get(), c.get(), d.get()}) {
        if (sender && receiver) Dependable::BreakDependancy(sender, receiver);
      }
    }
  }
  ~Dependencies() override { BreakAll(); }

  RecordedAlerts alerts;
  std::string log;
  std::unique_ptr<Part> a = Make('a'), b = Make('b'), c = Make('c'), d = Make('d');
};

}  // namespace

TEST_F(Dependencies, PassChangesOnAlongEveryPath) {
  MakeDiamond();
  EXPECT_EQ(Change(a), "ab bd ac cd ");
  b->onMessage = [](Dependable*, int32_t) { return false; };
  EXPECT_EQ(Change(a), "ab ac cd ");
  EXPECT_EQ(Change(b), "bd ");
  EXPECT_EQ(alerts.Count(), 0u);
}

TEST_F(Dependencies, CanBeBrokenAndMadeWhileAChangeIsPassedOn) {
  MakeDiamond();
  // The walk stands on b, and has chosen d as its next step.
  b->onMessage = [&](Dependable* sender, int32_t) {
    Dependable::BreakDependancy(b.get(), d.get());
    Dependable::BreakDependancy(sender, b.get());
    return sender->EstablishDependancy(b.get());
  };
  EXPECT_EQ(Change(a), "ab ac cd ");
  b->onMessage = nullptr;
  EXPECT_EQ(Change(a), "ac cd ab ");
  EXPECT_EQ(alerts.Count(), 0u);
}

TEST_F(Dependencies, SurviveObjectsThatGoWhileAChangeIsPassedOn) {
  const std::pair<std::unique_ptr<Part> Dependencies::*, const char*> cases[] = {
      {&Dependencies::a, "ab bd "},
      {&Dependencies::b, "ab ac cd "},
      {&Dependencies::c, "ab bd "},
      {&Dependencies::d, "ab ac "}};
  for (const auto& [victim, expected] : cases) {
    a = Make('a'), b = Make('b'), c = Make('c'), d = Make('d');
    MakeDiamond();
    b->onMessage = [this, victim](Dependable*, int32_t) {
      const auto gone = std::move(this->*victim);
      return true;
    };
    Dependable* const sender = a.get();
    log.clear();
    Dependable::SendMessage(sender, Dependable::Changed);
    EXPECT_EQ(log, expected);
    BreakAll();
  }
}

TEST_F(Dependencies, RefuseCirclesAndRepetition) {
  EXPECT_FALSE(a->EstablishDependancy(nullptr));
  EXPECT_TRUE(alerts.LastIsFrom("Dependancy", 172));
  EXPECT_FALSE(a->EstablishDependancy(a.get()));
  EXPECT_TRUE(alerts.LastIsFrom("Dependancy", 177));
  MakeDiamond();
  EXPECT_FALSE(d->EstablishDependancy(a.get()));
  EXPECT_TRUE(alerts.LastIsFrom("Dependancy", 177));
  EXPECT_FALSE(a->EstablishDependancy(b.get()));
  EXPECT_TRUE(alerts.LastIsFrom("Dependancy", 183));
  EXPECT_EQ(Change(a), "ab bd ac cd ");
}

TEST_F(Dependencies, EndWhenAnObjectGoes) {
  MakeDiamond();
  b->onMessage = [&](Dependable* sender, int32_t) {
    EXPECT_FALSE(Dependable::SendMessage(sender, Dependable::IsBeingDeleted));  // it knows
    Dependable::BreakDependancy(sender, b.get());
    return true;
  };
  log.clear();
  Dependable::SendMessage(a.get(), Dependable::IsBeingDeleted);
  EXPECT_EQ(log, "ab ac ");
  EXPECT_EQ(alerts.Count(), 1u);
  EXPECT_TRUE(alerts.LastIsFrom("Dependancy", 81));  // c did not let go
  a.reset();
  EXPECT_EQ(alerts.Count(), 1u);

  // Without a message: nobody keeps a link to it.
  c.reset();
  EXPECT_TRUE(alerts.LastIsFrom("Dependancy", 38));
  d.reset();
  EXPECT_EQ(Change(b), "");
}

TEST_F(Dependencies, IgnoreIds) {
  const auto id = reinterpret_cast<Dependable*>(uintptr_t{7});
  EXPECT_FALSE(Dependable::SendMessage(id, Dependable::Changed));
  Dependable::BreakDependancy(id, a.get());
  Dependable::BreakDependancy(a.get(), id);
}

TEST_F(Dependencies, FollowAReference) {
  DepReference<Part> reference(a.get(), true);
  reference.Set(b.get());
  EXPECT_EQ(Change(b), "ba ");
  reference.Set(c.get());
  EXPECT_EQ(Change(b), "");
  EXPECT_EQ(Change(c), "ca ");

  // The target hears that the owner goes; the owner lets go of a target that does.
  log.clear();
  Dependable::SendMessage(a.get(), Dependable::IsBeingDeleted);
  EXPECT_EQ(log, "ac ");
  a->onMessage = [&](Dependable* sender, int32_t message) {
    if (message == Dependable::IsBeingDeleted && sender == reference.Get()) reference.Set(nullptr);
    return true;
  };
  Dependable::SendMessage(c.get(), Dependable::IsBeingDeleted);
  EXPECT_EQ(reference.Get(), nullptr);
  EXPECT_EQ(alerts.Count(), 0u);
}

TEST_F(Dependencies, TellThatAnObjectGoesWhileItTellsOfAChange) {
  a->EstablishDependancy(b.get());
  a->EstablishDependancy(c.get());
  b->onMessage = [&](Dependable* sender, int32_t message) {
    if (message == Dependable::IsBeingDeleted) {
      Dependable::BreakDependancy(sender, b.get());
      return true;
    }
    Dependable::SendMessage(sender, Dependable::Changed);  // a circle, which ends here
    Dependable::SendMessage(sender, Dependable::IsBeingDeleted);
    a.reset();
    return true;
  };
  c->onMessage = [&](Dependable* sender, int32_t) {
    Dependable::BreakDependancy(sender, c.get());
    return true;
  };
  Dependable* const sender = a.get();
  Dependable::SendMessage(sender, Dependable::Changed);
  EXPECT_EQ(log, "ab ab ac ");
  EXPECT_EQ(alerts.Count(), 0u);
}

// A reference that does not depend on its target, one whose dependency is refused, and one that is refused
// since it is the second to the same target: all are empty once the target is gone.
TEST_F(Dependencies, LeaveNoReferenceToWhatIsGone) {
  const auto sendAndDelete = [](std::unique_ptr<Part>& part) {
    Dependable::SendMessage(part.get(), Dependable::IsBeingDeleted);
    part.reset();
  };
  const auto justDelete = [](std::unique_ptr<Part>& part) { part.reset(); };
  for (const auto& remove : {std::function(sendAndDelete), std::function(justDelete)}) {
    b = Make('b');
    a->EstablishDependancy(b.get());
    DepReference<Part> loose(a.get(), false), circular(a.get(), true);
    DepReference<Part> first(c.get(), true), second(c.get(), true);
    const auto all = {&loose, &circular, &first, &second};
    for (DepReference<Part>* const reference : all) reference->Set(b.get());
    EXPECT_TRUE(alerts.LastIsFrom("Dependancy", 183));
    remove(b);
    for (DepReference<Part>* const reference : all) EXPECT_EQ(reference->Get(), nullptr);
    for (DepReference<Part>* const reference : all) reference->Set(d.get());
    for (DepReference<Part>* const reference : all) reference->Set(nullptr);
  }
  {
    DepReference<Part> toItself(a.get(), true);
    toItself.Set(a.get());
    EXPECT_TRUE(alerts.LastIsFrom("Dependancy", 177));
    Dependable::SendMessage(a.get(), Dependable::IsBeingDeleted);
    EXPECT_EQ(toItself.Get(), nullptr);
  }
}

TEST_F(Dependencies, EndWithTheirReference) {
  {
    DepReference<Part> reference(a.get(), true), toDead(a.get(), true);
    reference.Set(b.get());
    toDead.Set(c.get());
    c.reset();
    EXPECT_TRUE(alerts.LastIsFrom("Dependancy", 38));
  }
  EXPECT_TRUE(alerts.LastIsFrom("Dependancy", 219));
  EXPECT_EQ(Change(b), "");
  Dependable::SendMessage(a.get(), Dependable::IsBeingDeleted);  // to no reference
  DepReference<Part>(nullptr, true).Set(b.get());
  EXPECT_TRUE(alerts.LastIsFrom("Dependancy", 202));
}
