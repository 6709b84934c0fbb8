#include <algorithm>
#include <string>

#include "colorpicker/color_slider.h"
#include "common/saturated.h"
#include "framework/controls/check_box.h"
#include "framework/controls/control_access.h"
#include "framework/controls/edit_text.h"
#include "framework/controls/group.h"
#include "framework/controls/picture_box.h"
#include "framework/controls/popup.h"
#include "framework/controls/push_button.h"
#include "framework/controls/radio_button_set.h"
#include "framework/controls/scroller.h"
#include "framework/controls/static_text.h"
#include "pellix/host/dialogs/control_calls.h"
#include "pellix/host/dialogs/control_types.h"
#include "pellix/host/dialogs/modal_dialog.h"
#include "pellix/host/texts_out.h"

// What a control shows. Each type of control keeps that in its own way.

// ---- Titles ----

static const FWString* TitleOf(const FWView& view) {
  switch (GetControlType(view)) {
    case kZqPushButton:
      return &static_cast<const PushButton&>(view).GetTitle();
    case kZqCheckBox:
      return &static_cast<const CheckBox&>(view).GetTitle();
    case kZqGroup:
      return &static_cast<const Group&>(view).GetTitle();
    case kZqStaticText:
      return &static_cast<const StaticText&>(view).GetText();
    case kZqEditText:
      return &static_cast<const EditText&>(view).GetTitle();
    case kZqPopup:
      return &static_cast<const Popup&>(view).GetTitle();
    default:
      return nullptr;
  }
}

static void SetTitle(FWView& view, std::string_view title) {
  switch (GetControlType(view)) {
    case kZqPushButton:
      return static_cast<PushButton&>(view).SetTitle(title);
    case kZqCheckBox:
      return static_cast<CheckBox&>(view).SetTitle(title);
    case kZqGroup:
      return static_cast<Group&>(view).SetTitle(title);
    case kZqStaticText:
      return static_cast<StaticText&>(view).SetText(title);
    case kZqEditText:
      return static_cast<EditText&>(view).SetTitle(title);
    case kZqPopup:
      return static_cast<Popup&>(view).SetLabel(title);
    default:
      return;
  }
}

void Zq_SetControlTitle(ZqControl* control, const char* title) {
  if (!title) return;
  With(control, [title](FWView& view) {
    if (TitleOf(view)) ChangeControl(view, [&] { SetTitle(view, title); });
  });
}

int32_t Zq_GetControlTitleSize(ZqControl* control) {
  return With(control, 0, [](const FWView& view) {
    const FWString* const title = TitleOf(view);
    return title ? StringOutSize(*title) : 0;
  });
}

void Zq_GetControlTitle(ZqControl* control, char* buffer, int32_t* size) {
  With(control, [=](const FWView& view) {
    if (const FWString* const title = TitleOf(view)) CopyStringOut(*title, buffer, size);
  });
}

// ---- Values ----

int32_t Zq_GetControlValue(ZqControl* control) {
  return With(control, 0, [](const FWView& view) -> int32_t {
    switch (GetControlType(view)) {
      case kZqPushButton: {
        const auto& button = static_cast<const PushButton&>(view);
        return button.GetKind() == PushButton::kToggle && button.GetState();
      }
      case kZqCheckBox:
        return static_cast<const CheckBox&>(view).GetState();
      case kZqRadioButtons:
        return static_cast<const RadioButtonSet&>(view).GetButton();
      case kZqColorSlider:
        return Saturated<int32_t>(static_cast<const ColorSlider&>(view).GetValue());
      case kZqScroller:
        return static_cast<const Scroller&>(view).GetValue();
      case kZqPopup:
        return static_cast<const Popup&>(view).GetSelectedItem();
      default:
        return 0;
    }
  });
}

void Zq_SetControlValue(ZqControl* control, int32_t value) {
  With(control, [value](FWView& view) {
    switch (GetControlType(view)) {
      case kZqPushButton: {
        auto& button = static_cast<PushButton&>(view);
        if (button.GetKind() != PushButton::kToggle) return;
        button.SetState(value != 0);
        break;
      }
      case kZqCheckBox:
        static_cast<CheckBox&>(view).SetState(value != 0);
        break;
      case kZqRadioButtons:
        static_cast<RadioButtonSet&>(view).SetButton(std::max(value, -1));
        break;
      case kZqColorSlider:
        return static_cast<ColorSlider&>(view).SetValue(float(value));  // draws itself
      case kZqScroller:
        static_cast<Scroller&>(view).SetValue(value);
        return FWRedraw(view);
      case kZqPopup:
        static_cast<Popup&>(view).SetSelectedItem(value);
        break;
      default:
        return;
    }
    RedrawControl(view);
  });
}

int32_t Zq_GetControlMax(ZqControl* control) {
  return With(control, 0, [](const FWView& view) -> int32_t {
    switch (GetControlType(view)) {
      case kZqColorSlider:
        return Saturated<int32_t>(static_cast<const ColorSlider&>(view).GetMax());
      case kZqScroller:
        return static_cast<const Scroller&>(view).GetMax();
      default:
        return 0;
    }
  });
}

void Zq_SetControlMax(ZqControl* control, int32_t max) {
  With(control, [max](FWView& view) {
    if (auto* const slider = dynamic_cast<ColorSlider*>(&view)) {
      slider->SetMax(float(max));
    } else if (auto* const scroller = dynamic_cast<Scroller*>(&view)) {
      const int32_t visible = max / 10;
      scroller->SetRange(visible, Saturated<int32_t>(double(max) + visible));
    } else {
      return;
    }
    RedrawControl(view);
  });
}

// ---- Pictures ----

int32_t Zq_GetControlImageID(ZqControl* control) {
  return With(control, 0, [](const FWView& view) {
    if (GetControlType(view) == kZqPushButton) return static_cast<const PushButton&>(view).GetImageID();
    const auto* const picture = dynamic_cast<const PictureBox*>(&view);
    return picture ? picture->GetImageID() : 0;
  });
}

void Zq_SetControlImageID(ZqControl* control, int32_t id) {
  With(control, [id](FWView& view) {
    const Zq_ModalDialog* const dialog = Zq_ModalDialog::Of(view);
    const FWFirstResourceFile first(dialog ? dialog->GetResourceStamp() : 0);
    if (GetControlType(view) == kZqPushButton) {
      auto& button = static_cast<PushButton&>(view);
      button.SetImageID(id);
      button.CalcLayout();
      RedrawControl(view);
    } else if (auto* const picture = dynamic_cast<PictureBox*>(&view)) {
      ChangeControl(view, [&] { picture->SetImageID(id); });
    }
  });
}

// Plug-ins count from "at the left", and have "in the middle" last.
static constexpr int32_t kAlignments = 5, kPlacements = 4;
static int32_t AlignmentIn(int32_t alignment) { return (alignment + 1) % kAlignments; }
static int32_t AlignmentOut(int32_t alignment) { return (alignment + kAlignments - 1) % kAlignments; }

void Zq_GetPushButtonLayout(ZqControl* button, int32_t* alignment, int32_t* placement) {
  WithControl<PushButton>(button, [=](const PushButton& pushButton) {
    SetOut(alignment, AlignmentOut(pushButton.GetImageAlignment()));
    SetOut(placement, pushButton.GetTextPlacement());
  });
}

void Zq_SetPushButtonLayout(ZqControl* button, int32_t alignment, int32_t placement) {
  if (alignment < 0 || alignment >= kAlignments || placement < 0 || placement >= kPlacements) return;
  WithControl<PushButton>(button, [=](PushButton& pushButton) {
    pushButton.SetImageAlignment(AlignmentIn(alignment));
    pushButton.SetTextPlacement(placement);
    RedrawControl(pushButton);
  });
}
