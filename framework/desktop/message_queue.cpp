#include "framework/desktop/message_queue.h"

#include <cmath>
#include <utility>

namespace desktop {

static constexpr double kFrameTime = 1000.0 / 60;
static constexpr double kStaleAfter = 1;     // milliseconds until a question reads input again
static constexpr int32_t kQuestionWait = 5;  // milliseconds

// ---- What comes in ----

void MessageQueue::TakeIn(Message message) {
  buttonAskedFor.reset();
  switch (message.kind) {
    case Message::Kind::mouseMoved:
      if (message.inFrame == mouse) return;
      mouse = message.inFrame;
      if (!input.empty() && input.back().kind == Message::Kind::mouseMoved) input.pop_back();
      break;
    case Message::Kind::mouseDown:
      mouse = message.inFrame;
      buttons.insert(message.button);
      break;
    case Message::Kind::mouseUp:
      mouse = message.inFrame;
      buttons.erase(message.button);
      break;
    case Message::Kind::keyDown:
      if (!keysDown.insert(message.key).second) break;
      if (!keysToggled.erase(message.key)) keysToggled.insert(message.key);
      break;
    case Message::Kind::keyUp:
      keysDown.erase(message.key);
      break;
    case Message::Kind::frameResized:
      return;  // whoever reads input shows the frame next
    default:
      break;
  }
  message.keysDown.assign(keysDown.begin(), keysDown.end());
  input.push_back(std::move(message));
}

void MessageQueue::ReadInput(int32_t waitMilliseconds) {
  native.ReadInput([this](Message message) { TakeIn(std::move(message)); }, waitMilliseconds);
  lastRead = native.Milliseconds();
}

// ---- The picture of the frame ----

void MessageQueue::FitFrame() {
  const Rect inside = native.FrameInside();
  const Rect& picture = windows.Inside(kFrame);
  if (inside.Width() == picture.Width() && inside.Height() == picture.Height()) return;
  windows.ResizeFrame(inside.Width(), inside.Height(), FWGetInterfaceColor(kFWFace));
}

void MessageQueue::Show(bool isUrgent) {
  FitFrame();
  const double now = native.Milliseconds();
  if ((!isUrgent && now - lastShown < kFrameTime) || !native.IsFrameShown()) return;
  const Rect changed = windows.Compose();
  if (changed.IsEmpty()) return;
  native.Present(windows.FramePicture(), changed);
  lastShown = now;
}

// ---- Messages ----

void MessageQueue::Post(Message message) { posted.push_back(std::move(message)); }

void MessageQueue::PostWake() {
  isWoken = true;
  native.Wake();
}

// The tree can have changed since the input came in, so it is addressed as late as possible.
void MessageQueue::Address(Message& message) const {
  switch (message.kind) {
    case Message::Kind::mouseDown:
    case Message::Kind::mouseUp:
    case Message::Kind::mouseMoved:
    case Message::Kind::filesDropped:
      message.window = windows.At(message.inFrame);
      message.inWindow = message.inFrame - windows.OriginInFrame(message.window);
      break;
    default:
      break;
  }
}

bool MessageQueue::Take(Message& out) {
  if (!posted.empty()) {
    out = std::move(posted.front());
    posted.pop_front();
    return true;
  }
  out = {};
  if (isWoken.exchange(false)) {
    out.kind = Message::Kind::wake;
  } else if (std::exchange(hasQuit, false)) {
    out.kind = Message::Kind::quit;
  } else if (!input.empty()) {
    out = std::move(input.front());
    input.pop_front();
    Address(out);
  } else if (const WindowID invalid = windows.FindInvalid(); invalid != kFrame) {
    out.kind = Message::Kind::repaint;
    out.window = invalid;
  } else if (TimeUntilTimer() == 0) {
    const auto timer = FirstTimer();
    timer->second.due = native.Milliseconds() + timer->second.period;
    out.kind = Message::Kind::timer;
    out.number = timer->first;
  }
  return out.kind != Message::Kind::none;
}

bool MessageQueue::Next(Message& out, bool waits) {
  buttonAskedFor.reset();
  ReadInput(0);
  while (!Take(out)) {
    Show(waits);
    if (!waits) return false;
    ReadInput(TimeUntilTimer());
  }
  Show(false);
  return true;
}

bool MessageQueue::IsWaiting(Message::Kind kind) {
  ReadForQuestion();
  const auto isOfKind = [kind](const Message& message) { return message.kind == kind; };
  return std::ranges::any_of(posted, isOfKind) || std::ranges::any_of(input, isOfKind) ||
         (kind == Message::Kind::repaint && windows.FindInvalid() != kFrame) ||
         (kind == Message::Kind::wake && isWoken) || (kind == Message::Kind::quit && hasQuit);
}

PostponedMessages::~PostponedMessages() {
  for (Message& message : messages) queue.Post(std::move(message));
}

void PostponedMessages::Offer(const Message& message) {
  switch (message.kind) {
    case Message::Kind::filesDropped:
    case Message::Kind::closeFrame:
    case Message::Kind::menuCommand:
    case Message::Kind::wake:
    case Message::Kind::quit:
      return messages.push_back(message);
    default:
      return;
  }
}

// ---- Timers ----

void MessageQueue::StartTimer(int32_t timer, int32_t milliseconds) {
  const int32_t period = std::max(milliseconds, 1);
  timers[timer] = {period, native.Milliseconds() + period};
}

void MessageQueue::StopTimer(int32_t timer) { timers.erase(timer); }

void MessageQueue::SuspendTimers(bool areSuspended) { suspensions += areSuspended ? 1 : -1; }

std::map<int32_t, MessageQueue::Timer>::iterator MessageQueue::FirstTimer() {
  return std::ranges::min_element(timers, {}, [](const auto& timer) { return timer.second.due; });
}

int32_t MessageQueue::TimeUntilTimer() {
  if (suspensions > 0 || timers.empty()) return -1;
  return int32_t(std::ceil(std::max(FirstTimer()->second.due - native.Milliseconds(), 0.0)));
}

// ---- Mouse and keyboard as they are ----

void MessageQueue::ReadForQuestion() {
  if (native.Milliseconds() - lastRead >= kStaleAfter) ReadInput(0);
  Show(false);
}

bool MessageQueue::IsButtonDown(MouseButton button) {
  ReadForQuestion();
  if (!buttons.contains(button)) return false;
  if (buttonAskedFor == button) {
    WaitForInput(kQuestionWait);
  }
  buttonAskedFor = button;
  return buttons.contains(button);
}

bool MessageQueue::IsKeyDown(int32_t key) {
  ReadForQuestion();
  return keysDown.contains(key);
}

bool MessageQueue::IsKeyToggled(int32_t key) {
  ReadForQuestion();
  return keysToggled.contains(key);
}

Point MessageQueue::Mouse() {
  ReadForQuestion();
  return mouse;
}

void MessageQueue::MoveMouse(const Point& inFrame) {
  ReadInput(0);  // moves from before would take it back
  native.MoveMouse(inFrame);
  mouse = inFrame;
}

void MessageQueue::WaitForInput(int32_t milliseconds) {
  Show(true);
  ReadInput(milliseconds);
}

void MessageQueue::Sleep(int32_t milliseconds) {
  Show(true);
  native.Sleep(milliseconds);
}

}  // namespace desktop
