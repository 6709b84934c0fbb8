#pragma once

#include "framework/application/events/event.h"

// Whoever can receive events. They go along a chain of handlers, such as a view, its window, the window's
// document and the application, until one answers true.
class FWEventHandler {
 public:
  FWEventHandler() = default;
  virtual ~FWEventHandler();  // nobody refers to it afterwards
  FWEventHandler(const FWEventHandler&) = delete;

  virtual bool DoMouseDown(FWEvent& /*event*/) { return false; }
  virtual bool DoMouseUp(FWEvent& /*event*/) { return false; }
  virtual bool DoKeyDown(FWEvent& /*event*/) { return false; }
  virtual bool DoAutoKey(FWEvent& /*event*/) { return false; }
  virtual bool DoKeyUp(FWEvent& /*event*/) { return false; }
  virtual bool DoContextClick(FWEvent& event) { return DoMouseDown(event); }

  // Who is told what happens to this object's controls.
  virtual void SetTarget(FWEventHandler* handler) { target = handler; }
  virtual FWEventHandler* GetTarget() const { return target; }

  virtual bool ControlChanged(FWView* /*view*/, int32_t /*phase*/) { return false; }
  virtual bool ControlHit(FWView* /*view*/) { return false; }
  virtual bool ControlContextHit(FWView* /*view*/) { return false; }
  virtual bool ControlHitWithEvent(FWView* view, const FWEvent* event) {
    return event && event->IsControl() ? ControlContextHit(view) : ControlHit(view);
  }

  virtual FWEventHandler* FirstHandler(FWEvent& /*event*/) {
    return this;
  }  // for events aimed at this object
  virtual FWEventHandler* NextHandler(FWEvent& /*event*/) { return nullptr; }

 private:
  FWEventHandler* target = nullptr;
};
