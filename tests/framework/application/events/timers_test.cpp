#include "framework/application/events/timers.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "framework/desktop/desktop.h"
#include "framework/desktop/scripted_side.h"

namespace {

struct Timer : FWIdleTimer {
  void Fire() override {
    ++fired;
    if (action) action();
  }
  int fired = 0;
  std::function<void()> action;
};

struct TimersTest : testing::Test {
  TimersTest() {
    auto scripted = std::make_unique<desktop::ScriptedSide>();
    side = scripted.get();
    desktop::Begin(std::move(scripted));
  }
  ~TimersTest() override { desktop::End(); }

  void Pass(int32_t milliseconds) {
    bool isOver = false;
    side->PassTime(milliseconds).Then([&] {
      isOver = true;
      desktop::Get().messages.PostWake();
    });
    desktop::Message message;
    while (!isOver) {
      desktop::Get().messages.Next(message, true);
      if (message.kind == desktop::Message::Kind::timer) Win32FireTimer(message.number);
    }
  }

  desktop::ScriptedSide* side;
};

TEST_F(TimersTest, FireOnceOrUntilTheyAreStopped) {
  Timer once, often;
  once.StartOneShot(50);
  often.StartPeriodic(100);
  Pass(1005);
  EXPECT_EQ(once.fired, 1);
  EXPECT_EQ(often.fired, 10);

  often.StartPeriodic(300);
  Pass(350);
  EXPECT_EQ(often.fired, 11);
  often.StartOneShot(10);
  Pass(1000);
  EXPECT_EQ(often.fired, 12);
  often.StartPeriodic(10);
  often.Stop();
  Pass(1000);
  EXPECT_EQ(often.fired, 12);
}

TEST_F(TimersTest, CanStopStartAndDeleteEachOtherAsTheyFire) {
  auto self = std::make_unique<Timer>(), other = std::make_unique<Timer>();
  const int32_t id = self->GetID();
  Timer again;
  again.action = [&] {
    if (again.fired < 3) again.StartOneShot(10);
  };
  other->StartPeriodic(10);
  self->action = [&] {
    other.reset();
    self.reset();
  };
  self->StartPeriodic(10);
  again.StartOneShot(10);
  EXPECT_TRUE(FWIdleTimer::Exists(id));
  Pass(100);
  EXPECT_FALSE(self || other);
  EXPECT_FALSE(FWIdleTimer::Exists(id));
  EXPECT_EQ(again.fired, 3);
  Win32FireTimer(id);
}

}  // namespace
