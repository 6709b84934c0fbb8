#include "framework/application/documents/questions.h"

#include "framework/desktop/desktop.h"

namespace {

struct RestingTimers {
  RestingTimers() { desktop::Get().messages.SuspendTimers(true); }
  ~RestingTimers() { desktop::Get().messages.SuspendTimers(false); }
};

}  // namespace

std::vector<std::string> FWAskForFiles(const desktop::FileQuestion& question) {
  const RestingTimers resting;
  return desktop::Get().native->AskForFiles(question);
}

FWQuestion::Answer FWAskWithAlert(const FWQuestion& question) {
  const RestingTimers resting;
  const int32_t answer = desktop::Get().native->ShowAlert(
      {.text = question.text.c_str(), .icon = FWAlert::Icon(question.icon), .button = question.first});
  return answer ? FWQuestion::kFirst : FWQuestion::kNone;
}

FWQuestion::Answer (*fwAskQuestion)(const FWQuestion& question) = FWAskWithAlert;
