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

// The control of a window with an id, or the view itself. One of another class is reported, and null.
template <class Control>
Control* FWFindControl(FWWindow* window, int32_t id, const char* accessor, FWView* view = nullptr) {
  if (!view) view = window->ViewMngr().FindViewByID(id);
  if (auto* const control = dynamic_cast<Control*>(view)) return control;
  const std::string text =
      std::string("Called '") + accessor + "' on a non-" + Control::kClassName + " object.";
  FWReportAssertion(text.c_str(), Control::kClassName, 1);
  return nullptr;
}

// The version that opens a class's block has been read. Says whether its fields can be read too.
inline bool FWKnowsVersion(int32_t version, int32_t newest, const char* className) {
  if (version >= 1 && version <= newest) return true;
  FWReportAssertion((std::string("Unknown '") + className + "' version").c_str(), className, 1);
  return false;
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
