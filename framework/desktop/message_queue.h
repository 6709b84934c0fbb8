#pragma once

#include <atomic>
#include <deque>
#include <map>
#include <optional>
#include <set>

#include "framework/desktop/native_side.h"
#include "framework/desktop/window_tree.h"

namespace desktop {

// The messages of the program, its timers, and what mouse and keyboard are doing. Nothing comes by itself:
// only who asks lets time pass.
class MessageQueue {
 public:
  MessageQueue(NativeSide& native, WindowTree& windows) : native(native), windows(windows) {}

  // Posted messages come first, then quit, input, repaints and at last timers, of which each waits at most
  // once. False when there is none; to wait shows what was drawn.
  bool Next(Message& out, bool waits);
  bool IsWaiting(Message::Kind kind);  // and is of no timer

  void Post(Message message);
  void PostWake();  // from any thread
  void PostQuit() { hasQuit = true; }

  // Sends messages with this number, which is the caller's choice, until it is stopped. A running one starts
  // again. When messages are late, the next period counts from the last of them.
  void StartTimer(int32_t timer, int32_t milliseconds);
  void StopTimer(int32_t timer);
  void SuspendTimers(bool areSuspended);  // while a dialog of the native side runs; as often as it is resumed

  // These read new input first, and show what was drawn. A loop that asks whether a button is still down
  // waits a little each time.
  bool IsButtonDown(MouseButton button);
  bool IsKeyDown(int32_t key);
  bool IsKeyToggled(int32_t key);  // as Caps Lock is
  Point Mouse();                   // in the frame
  void MoveMouse(const Point& inFrame);
  void WaitForInput(int32_t milliseconds);  // at most; for other loops that ask how things are

  void Sleep(int32_t milliseconds);
  void Show(bool isUrgent);  // what was drawn; unless it is urgent, not for each small change

 private:
  struct Timer {
    int32_t period = 0;  // milliseconds
    double due = 0;
  };

  void ReadInput(int32_t waitMilliseconds);
  void ReadForQuestion();
  void TakeIn(Message message);
  void FitFrame();
  bool Take(Message& out);
  void Address(Message& message) const;
  std::map<int32_t, Timer>::iterator FirstTimer();
  int32_t TimeUntilTimer();  // milliseconds; -1 when there is none

  NativeSide& native;
  WindowTree& windows;

  std::deque<Message> posted, input;
  std::atomic<bool> isWoken = false;
  bool hasQuit = false;
  std::map<int32_t, Timer> timers;
  int32_t suspensions = 0;

  // As of the input that was read, taken or not.
  std::set<MouseButton> buttons;
  std::set<int32_t> keysDown, keysToggled;
  Point mouse;

  double lastRead = -1e9, lastShown = -1e9;   // milliseconds
  std::optional<MouseButton> buttonAskedFor;  // since anything came in
};

// For a loop that takes over for a while, such as that of a drag or an open menu. It follows the mouse;
// timers go on, windows are drawn, and the clipboard is shared with other programs. What somebody asks for
// waits here until it is over, for the loop that goes on then.
class PostponedMessages {
 public:
  explicit PostponedMessages(MessageQueue& queue) : queue(queue) {}
  ~PostponedMessages();
  PostponedMessages(const PostponedMessages&) = delete;

  void Offer(const Message& message);  // keeps it, unless it is one for the loop itself

 private:
  MessageQueue& queue;
  std::vector<Message> messages;
};

}  // namespace desktop
