#include "framework/application/events/idle.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>

#include "framework/application/events/deferred_deletion.h"
#include "framework/foundation/text/desktop_hooks.h"

namespace {

struct IdleTest : testing::Test {
  struct Process : FWIdleProcess {
    Process(IdleTest& test, char name) : test(test), name(name) { StartIdling(); }
    void DoIdle() override {
      test.calls += name;
      milliseconds += test.callTime;
      if (action) action();
    }

    IdleTest& test;
    const char name;
    std::function<void()> action;
  };

  IdleTest() {
    fwDesktop.runningMilliseconds = [] { return milliseconds; };
  }
  ~IdleTest() override {
    fwDesktop = hooks;
    SetIdleTimeBudget(30);
  }

  std::string Pass(int count = 1) {
    calls.clear();
    for (int i = 0; i < count; ++i) RunIdleProcesses();
    return calls;
  }

  const FWDesktopHooks hooks = fwDesktop;
  inline static double milliseconds = 0;
  double callTime = 0;
  std::string calls;
  std::unique_ptr<Process> first = std::make_unique<Process>(*this, '1');
  std::unique_ptr<Process> second = std::make_unique<Process>(*this, '2');
  std::unique_ptr<Process> third = std::make_unique<Process>(*this, '3');
};

TEST_F(IdleTest, EachRunsOnceInAPassThatHasTheTime) {
  EXPECT_EQ(Pass(), "123");
  EXPECT_EQ(Pass(), "123");
  SetIdleTimeBudget(0);
  EXPECT_EQ(Pass(), "123");
}

TEST_F(IdleTest, TheNextPassGoesOnWhereTheTimeWasUp) {
  callTime = 600;
  EXPECT_EQ(Pass(4), "1231");
  callTime = 300;
  EXPECT_EQ(Pass(2), "2312");
  callTime = 0;
  EXPECT_EQ(Pass(), "312");
}

TEST_F(IdleTest, WhoeverStopsOrGoesDuringAPassBreaksNothing) {
  for (const int32_t budget : {30, 0}) {
    SetIdleTimeBudget(budget);
    first->action = [this] { first->StopIdling(); };
    EXPECT_EQ(Pass(), "123") << "the others run once, though the pass began with one that left";
    EXPECT_EQ(Pass(), "23");
    second->action = [this] { third.reset(); };
    EXPECT_EQ(Pass(), "2");
    second->action = [this] { second.reset(); };
    EXPECT_EQ(Pass(), "2");
    EXPECT_EQ(Pass(), "");

    first = std::make_unique<Process>(*this, '1');
    second = std::make_unique<Process>(*this, '2');
    third = std::make_unique<Process>(*this, '3');
  }
}

TEST_F(IdleTest, WhoeverStartsAgainWaitsForTheNextPass) {
  callTime = 100;
  first->action = [this] {
    first->StopIdling();
    first->StartIdling();
  };
  EXPECT_EQ(Pass(), "123");
  second.reset();
  third.reset();
  EXPECT_EQ(Pass(), "1");
}

TEST_F(IdleTest, APassInsideAPassEnds) {
  second->action = [this] {
    second->action = nullptr;
    RunIdleProcesses();
  };
  EXPECT_EQ(Pass(), "12312");
  EXPECT_EQ(Pass(), "312");
}

// What a deleted object queues or flushes in its turn is deleted as well.
TEST_F(IdleTest, ObjectsAreDeletedLaterInTheirOrder) {
  struct Noted {
    ~Noted() {
      log += name;
      if (name == 'b') DeleteLater(new Noted{log, 'd'});
      if (name == 'a') FWFlushDeferredDeletions();
    }
    std::string& log;
    const char name;
  };
  for (const char name : {'x', 'b', 'c'}) DeleteLater(new Noted{calls, name});
  EXPECT_EQ(calls, "");
  EXPECT_EQ(Pass(), "123xbcd");
  EXPECT_EQ(Pass(), "123");

  calls.clear();
  for (const char name : {'a', 'c'}) DeleteLater(new Noted{calls, name});
  FWFlushDeferredDeletions();
  EXPECT_EQ(calls, "ac");
  FWFlushDeferredDeletions();
  EXPECT_EQ(Pass(), "123");
}

}  // namespace
