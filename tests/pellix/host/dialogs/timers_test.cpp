#include "pellix/host/dialogs/timers.h"

#include <gtest/gtest.h>

#include "tests/support/scripted_application.h"

namespace {

struct ZqTimers : testing::Test {
  void Pass(int32_t milliseconds) {
    application.side->PassTime(milliseconds);
    application.Run();
  }

  test_support::ScriptedApplication application;
};

void Count(ZqTimer* timer) { Zq_SetTimerExtraData(timer, Zq_GetTimerExtraData(timer) + 1); }

TEST_F(ZqTimers, CallOnceOrAgainAndAgain) {
  ZqTimer *const once = Zq_MakeTimer(), *const often = Zq_MakeTimer();
  for (ZqTimer* const timer : {once, often}) Zq_SetTimerFunction(timer, Count);
  EXPECT_EQ(Zq_StartOneShotTimer(once, 50), 0);
  EXPECT_EQ(Zq_StartPeriodicTimer(often, 100), 0);
  EXPECT_TRUE(Zq_IdleTimer::IsAnyOneShotPending());
  Pass(1005);
  EXPECT_EQ(Zq_GetTimerExtraData(once), 1);
  EXPECT_EQ(Zq_GetTimerExtraData(often), 10);
  EXPECT_FALSE(Zq_IdleTimer::IsAnyOneShotPending());

  EXPECT_EQ(Zq_StopTimer(often), 0);
  EXPECT_EQ(Zq_StartOneShotTimer(once, 50), 0);
  Pass(1005);
  EXPECT_EQ(Zq_GetTimerExtraData(once), 2);
  EXPECT_EQ(Zq_GetTimerExtraData(often), 10);
  for (ZqTimer* const timer : {once, often}) Zq_DestroyTimer(timer);
}

TEST_F(ZqTimers, MayBeDestroyedByTheirFunctionOrWhileTheyRun) {
  static int32_t calls;
  calls = 0;
  ZqTimer *const brief = Zq_MakeTimer(), *const stopped = Zq_MakeTimer();
  Zq_SetTimerFunction(brief, [](ZqTimer* timer) {
    ++calls;
    Zq_DestroyTimer(timer);
  });
  Zq_SetTimerFunction(stopped, [](ZqTimer*) { ADD_FAILURE(); });
  Zq_StartPeriodicTimer(brief, 10);
  Zq_StartOneShotTimer(stopped, 10);
  Zq_DestroyTimer(stopped);
  EXPECT_FALSE(Zq_IdleTimer::IsAnyOneShotPending());
  Pass(100);
  EXPECT_EQ(calls, 1);
}

}  // namespace
