#pragma once

#include "framework/application/events/event.h"
#include "framework/desktop/message.h"

// Runs the program: waits for messages, and has the event of each dispatched.
class FWEventManager {
 public:
  static FWEventManager& Instance();
  virtual ~FWEventManager() = default;

  void Run();  // until somebody quits

  // For long work, to keep the program alive from time to time. As in Run(), the person is told of an
  // exception of the framework.
  void DispatchNext();     // waits for one message, which may be that of a timer or a menu
  void DispatchPending();  // all that has come in

  void SetQuit() { isQuitting = true; }
  bool QuitRequested() const { return isQuitting; }

 private:
  bool isQuitting = false;
};
void DeleteEventManager();

// Both hand waiting documents to the application, and fire timers. An event that came of no message has type
// 0; then the others of its fields are as before.
void Win32WaitEvent(FWEvent& event);    // returns without an event when woken, or told to quit
void Win32WaitMessage(FWEvent& event);  // returns after any message, for loops that one may end
void Win32PollEvent(FWEvent& event);    // one message at most

// Makes the event of a message. Clears `goOn` for those that end a wait.
void Win32TranslateEvent(const desktop::Message& message, FWEvent& event, bool& goOn);

// Whether one of this type is about to come. Knows updates, mouse buttons and keys.
bool Win32EventAvailable(int32_t type);

void WakeEventLoop();  // from any thread

// Windows as they lie in the frame.
FWWindow* GetFrontWindow();                         // the topmost shown one; null when there is none
FWWindow* FindWindowAtPoint(const FWPoint& point);  // in the frame
