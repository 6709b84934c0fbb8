#include "slave/verify_window/verify_window.h"

#include <gtest/gtest.h>

#include "framework/application/events/event_loop.h"
#include "slave/master/job_names.h"
#include "tests/support/job_store.h"
#include "tests/support/scripted_application.h"

namespace {

TEST(VerifyWindow, AppearsOnceAVerificationTakesLong) {
  const test_support::ScriptedApplication application;
  application.side->ShowFrame(false);
  const test_support::JobStore store;
  const std::string job = "Shot120240131235959";
  for (const uint32_t frame : {1, 2, 3, 4}) store.Write(Jf_GetFramePath(job, frame), "x");

  Jf_BeginVerify(job);
  application.side->Sleep(490);
  Jf_VerifyStep();
  EXPECT_FALSE(GetFrontWindow());
  application.side->Sleep(30);
  Jf_VerifyStep();
  const FWWindow* const window = GetFrontWindow();
  ASSERT_TRUE(window);
  EXPECT_EQ(window->GetTitle(), "Verifying Output Files");
  const int32_t presentations = application.side->presentations;
  application.side->Sleep(20);
  Jf_BeginVerify("another");
  Jf_VerifyStep();
  EXPECT_EQ(GetFrontWindow(), window);
  EXPECT_GT(application.side->presentations, presentations);  // the bar has moved on
  Jf_EndVerify();
  EXPECT_FALSE(GetFrontWindow());
  Jf_VerifyStep();
}

}  // namespace
