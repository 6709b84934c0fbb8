#pragma once

#include "framework/application/views/view.h"
#include "pellix/host/calls.h"

// For calls that are about one class of controls. Any other control, and null, gives what such calls answer
// then.
template <class Control, class Result, class Work>
Result WithControl(ZqControl* control, Result otherwise, Work work) noexcept {
  return With(control, otherwise, [&](FWView& view) {
    auto* const object = dynamic_cast<Control*>(&view);
    return object ? Result(work(*object)) : otherwise;
  });
}

template <class Control, class Work>
void WithControl(ZqControl* control, Work work) noexcept {
  With(control, [&](FWView& view) {
    if (auto* const object = dynamic_cast<Control*>(&view)) work(*object);
  });
}

// At once, where the plug-in wants that of the control; else soon.
void RedrawControl(FWView& view);

// For changes after which the control may cover less than before.
template <class Work>
void ChangeControl(FWView& view, Work work) {
  view.Invalidate();
  work();
  RedrawControl(view);
}
