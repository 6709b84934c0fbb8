#include "framework/foundation/text/exceptions.h"

#include <gtest/gtest.h>

#include <string>

#include "framework/foundation/streams/stream.h"
#include "tests/support/recorded_alerts.h"

using test_support::RecordedAlerts;

TEST(Exceptions, AreReportedOnce) {
  RecordedAlerts alerts;
  FWDiskFullException exception;
  exception.ReportCouldNot("save \"50%s\"");
  EXPECT_EQ(alerts.Last(), "Could not save \"50%s\" because The disk is full.");
  exception.ReportCouldNot("save");
  exception.ReportSorry();
  EXPECT_EQ(alerts.Count(), 1u);
  FWException("something broke").ReportSorry();
  EXPECT_EQ(alerts.Last(), "Sorry, something broke.");
}

TEST(Exceptions, GiveTheirReasonHoweverLongTheNameOfTheFile) {
  RecordedAlerts alerts;
  std::string path;
  for (int i = 0; i < 200; ++i) path += "\u00e9";
  for (const std::string start : {"save ",
                                  "open "
                                  " x"}) {  // one of them would end within a character
    FWDiskFullException().ReportCouldNot((start + path).c_str());
    const std::string end = " because The disk is full.";
    ASSERT_TRUE(alerts.Last().ends_with("\u00e9" + end)) << alerts.Last();
    EXPECT_GE(alerts.Last().size(), 254u);
    EXPECT_LE(alerts.Last().size(), 255u);
  }
}

TEST(Exceptions, FailedChecksGoOn) {
  RecordedAlerts alerts;
  EXPECT_EQ(FWReportAssertion("Numbers are off", "Ledger", 12), 1);
  EXPECT_TRUE(alerts.LastIsFrom("Ledger", 12));
  EXPECT_TRUE(alerts.Last().ends_with("\r\rNumbers are off"));
}

TEST(Exceptions, FailedChecksNameNoLineThatTheyDoNotHave) {
  RecordedAlerts alerts;
  FWReportAssertion("", "Ledger");
  EXPECT_TRUE(alerts.Last().ends_with("an assertion failed in Ledger."));
}

TEST(Exceptions, FailedChecksCanBeSilent) {
  RecordedAlerts alerts;
  FWSetAssertionReports(false);
  EXPECT_EQ(FWReportAssertion("Numbers are off", "Ledger", 12), 1);
  FWException("something broke").ReportSorry();
  FWSetAssertionReports(true);
  EXPECT_EQ(alerts.Count(), 1u) << "a person is still told what went wrong";
}

TEST(Exceptions, AnAlertMayFailChecksItself) {
  RecordedAlerts alerts;
  static int shown;
  shown = 0;
  fwDesktop.showAlert = [](const FWAlert&) {
    ++shown;
    return FWReportAssertion("inside", "Alert", 1) - 1;
  };
  EXPECT_EQ(FWReportAssertion("outside", "Ledger", 12), 1);
  EXPECT_EQ(shown, 1);
}

TEST(ExceptionsDeathTest, ThePersonCanEndTheProgram) {
  EXPECT_DEATH(
      {
        fwDesktop.showAlert = [](const FWAlert& alert) { return int32_t{alert.icon == FWAlert::kAssertion}; };
        FWReportAssertion("", "Ledger", 12);
      },
      "");
}
