#include "framework/application/documents/questions.h"

#include "framework/desktop/desktop.h"

FWQuestion::Answer FWAskWithAlert(const FWQuestion& question) {
  desktop::Desktop& desktop = desktop::Get();
  desktop.messages.SuspendTimers(true);
  const int32_t answer = desktop.native->ShowAlert(
      {.text = question.text.c_str(), .icon = FWAlert::Icon(question.icon), .button = question.first});
  desktop.messages.SuspendTimers(false);
  return answer ? FWQuestion::kFirst : FWQuestion::kNone;
}

FWQuestion::Answer (*fwAskQuestion)(const FWQuestion& question) = FWAskWithAlert;
