#pragma once

#include <algorithm>
#include <string>

#include "framework/application/views/view.h"
#include "framework/application/windows/window.h"
#include "framework/foundation/objects/weak_reference.h"
#include "framework/foundation/text/exceptions.h"

// Draws a control again at once, where it can be seen, from what lies behind it to what lies over it. So it
// looks the same however often it is drawn.
void FWRedraw(FWView& view);

// For the static setters of controls, whose callers say with a context that they want that.
inline void FWRedraw(FWView& view, const FWDrawContext* context) {
  if (context) FWRedraw(view);
}

// The mouse has been released, after a drag that changed the control's value.
inline void FWNotifyDragEnd(FWView& view) {
  const WeakReference told(&view);
  view.NotifyControlChanged(&view, 2);
  if (told) view.NotifyControlHit(&view);
}

// What reports call the place of a control's check, where that is not just the name of its class.
struct FWCheckPlace {
  const char* file = nullptr;
  int32_t line = 0;

  void Report(const std::string& text, const char* className) const {
    FWReportAssertion(text.c_str(), file ? file : className, line);
  }
};

// The control of a window with an id, or the view itself. One of another class is reported, and null.
template <class Control>
Control* FWFindControl(FWWindow* window, int32_t id, const char* accessor, FWView* view = nullptr,
                       const FWCheckPlace& place = {}) {
  if (!view) view = window->ViewMngr().FindViewByID(id);
  if (auto* const control = dynamic_cast<Control*>(view)) return control;
  const char* const name = Control::kClassName;
  place.Report(std::string("Called '") + accessor + "' on a non-" + name + " object.", name);
  return nullptr;
}

// The version that opens a class's block has been read. Says whether its fields can be read too.
inline bool FWKnowsVersion(int32_t version, int32_t newest, const char* className,
                           const FWCheckPlace& place = {}) {
  if (version >= 1 && version <= newest) return true;
  place.Report(std::string("Unknown '") + className + "' version", className);
  return false;
}

// The value of a control lets another one of its window be used, or not. Its id is 0 for none.
inline void FWSetLinkDisabled(const FWView& control, int32_t id, bool isDisabled) {
  if (id != 0 && control.GetWindow()) control.GetWindow()->ViewMngr().SetViewDisabled(id, isDisabled);
}

// A side that is too short gets the control's usual length.
inline FWRect FWWithUsualSize(const FWRect& rect, int32_t least, int32_t usualWidth, int32_t usualHeight) {
  const int32_t width = rect.Width() < least ? usualWidth : rect.Width();
  const int32_t height = rect.Height() < least ? usualHeight : rect.Height();
  return {rect.left, rect.top, rect.left + width, rect.top + height};
}

// Which part of its frame a control lets a layout tool drag, where only its sides can move: 5 left, 6 right,
// 9 all of it.
inline int32_t FWConstrainToSides(int32_t code) {
  constexpr int32_t kAllowed[] = {5, 6, 5, 6, 5, 6, 9, 9, 9};
  return code >= 1 && code <= 9 ? kAllowed[code - 1] : code;
}
