#include "framework/foundation/text/exceptions.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "framework/foundation/text/desktop_hooks.h"
#include "framework/foundation/text/strings.h"
#include "framework/foundation/text/text.h"
#include "platform/system.h"

// ---- Without a desktop ----

static int32_t PrintAlert(const FWAlert& alert) {
  std::string text = alert.text;
  std::ranges::replace(text, '\r', '\n');
  std::fprintf(stderr, "%s\n", text.c_str());
  return 0;
}

FWDesktopHooks fwDesktop = {
    .showAlert = PrintAlert,
    .isKeyPressed = [](int32_t) { return false; },
    .charToVirtualKey = [](int32_t character) { return character & 255; },
    .mainScreen = []() -> const FWScreenInfo* { return nullptr; },
    .beforeSystemDialog = [] {},
    .runningMilliseconds = [] { return platform::RunningSeconds() * 1000; },
};

// ---- Failures ----

static constexpr size_t kAlertLength = 255;

static void ShowFailure(std::string_view text) {
  fwDesktop.showAlert({.text = FWStr<kAlertLength>(text).GetText()});
}

// Where this is too long, as with the path of a file, the end of the action is left out.
void FWReportCouldNot(const char* reason, const char* action) {
  const std::string start = "Could not ", end = " because " + std::string(reason) + ".";
  const size_t room = kAlertLength - std::min(kAlertLength, start.size() + end.size());
  ShowFailure(start + std::string(action, FWWholeCharacters(action, room)) + end);
}

void FWException::ReportCouldNot(const char* action) {
  if (!reported) FWReportCouldNot(GetMessage(), action);
  reported = true;
}

void FWException::ReportSorry() {
  if (reported) return;
  ShowFailure("Sorry, " + std::string(GetMessage()) + ".");
  reported = true;
}

// ---- Failed checks ----

static struct { bool reports = true; } assertions;

void FWSetAssertionReports(bool flag) { assertions.reports = flag; }

int FWReportAssertion(const char* message, const char* file, int line) {
  if (!assertions.reports) return 1;
  std::string text =
      "Dear beta tester:\r\rA bug has been detected. Please forward a detailed description of what you were "
      "doing, along with the following information: an assertion failed in " +
      std::string(file) + (line > 0 ? " on line " + std::to_string(line) : "") + ".";
  if (*message) text += std::string("\r\r") + message;

  // The code that shows the alert has checks of its own.
  static thread_local bool isShowing = false;
  if (isShowing) {
    PrintAlert({text.c_str()});
    return 1;
  }
  struct Showing {
    Showing() { isShowing = true; }
    ~Showing() { isShowing = false; }
  } showing;
  if (fwDesktop.showAlert({text.c_str(), FWAlert::kAssertion, "Abort"}) != 0) std::abort();
  platform::BreakIntoDebugger();
  return 1;
}
