#include "framework/application/documents/questions.h"

#include <utility>

#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/event_loop.h"
#include "framework/desktop/desktop.h"

static void DrawWaitingWindows() {
  const desktop::WindowTree& windows = desktop::Get().windows;
  desktop::WindowID last = desktop::kFrame;
  while (const desktop::WindowID window = windows.FindInvalid()) {
    if (std::exchange(last, window) == window) return;  // it always wants to be drawn again
    FWEvent event;
    bool goOn = true;
    Win32TranslateEvent({.kind = desktop::Message::Kind::repaint, .window = window}, event, goOn);
    FWEventDispatcher::Instance().Dispatch(event);
  }
}

namespace {

// While the platform asks, the program stands still: the frame keeps the picture it has.
struct StandStill {
  StandStill() {
    DrawWaitingWindows();
    desktop::Get().messages.Show(true);
    desktop::Get().messages.SuspendTimers(true);
  }
  ~StandStill() { desktop::Get().messages.SuspendTimers(false); }
};

}  // namespace

std::vector<std::string> FWAskForFiles(const desktop::FileQuestion& question) {
  const StandStill standStill;
  return desktop::Get().native->AskForFiles(question);
}

FWQuestion::Answer FWAskWithAlert(const FWQuestion& question) {
  const StandStill standStill;
  const int32_t answer = desktop::Get().native->ShowAlert(
      {.text = question.text.c_str(), .icon = FWAlert::Icon(question.icon), .button = question.first});
  return answer ? FWQuestion::kFirst : FWQuestion::kNone;
}

FWQuestion::Answer (*fwAskQuestion)(const FWQuestion& question) = FWAskWithAlert;
