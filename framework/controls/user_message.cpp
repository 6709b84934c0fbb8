#include "framework/controls/user_message.h"

#include <algorithm>
#include <cctype>
#include <cstdarg>
#include <cstdio>

#include "framework/application/events/input.h"
#include "framework/application/windows/app_state.h"
#include "framework/controls/dialog_text.h"
#include "framework/controls/picture_box.h"
#include "framework/controls/push_button.h"
#include "framework/controls/static_text.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/text/text.h"

static std::string Format(const char* format, va_list arguments) {
  constexpr size_t kMost = 1023;
  char buffer[kMost + 4];  // the whole of a character at the end
  std::vsnprintf(buffer, sizeof buffer, format, arguments);
  const std::string_view text = buffer;
  return std::string(text.substr(0, FWWholeCharacters(text, kMost)));
}

FWUserMsg::FWUserMsg(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  text = Format(format, arguments);
  va_end(arguments);
}

void FWUserMsg::SetTitles(const char* newFirst, const char* newSecond, const char* newThird) {
  first = newFirst ? newFirst : "OK";
  second = newSecond ? newSecond : "";
  third = newThird ? newThird : "";
}

// ---- Layout ----

// A break counts once with all blanks and further breaks behind it.
static int32_t CountLineBreaks(const std::string& text) {
  int32_t breaks = 0;
  bool isInBreak = false;
  for (const char each : text) {
    const bool isBreak = each == '\r' || each == '\n';
    if (isBreak && !isInBreak) ++breaks;
    isInBreak = isBreak || (isInBreak && uint8_t(each) <= ' ');
  }
  return breaks;
}

FWUserMsg::Layout FWUserMsg::CalcLayout() const {
  constexpr int32_t kTextWidth = 300, kButtonHeight = 20, kMargin = 10;
  const int32_t line = FWDialogText().lineHeight;
  const auto buttonWidth = [](const std::string& title, int32_t margins) {
    return std::max(FWDialogText::kStyle.MeasureText(title) + margins, 65);
  };
  const auto place = [](int32_t width, int32_t height, int32_t left, int32_t top) {
    return FWRect(left, top, left + width, top + height);
  };

  Layout layout;
  FWSharedPicture picture;
  if (icon) picture.Load(icon);
  layout.icon = picture.GetBounds();
  if (!layout.icon.IsEmpty()) layout.icon.Offset(kMargin, kMargin);
  if (!text.empty()) {
    const int32_t lines = FWDialogText::kStyle.MeasureText(text) / kTextWidth + 2 + CountLineBreaks(text);
    const int32_t needed = GetFont().OrInternational().MeasureHeight(text, kTextWidth, true);
    layout.message =
        place(kTextWidth, std::max(lines * line, needed), layout.icon.right + 20, layout.icon.top + kMargin);
  }

  const int32_t firstWidth = buttonWidth(first, 40);
  const int32_t buttonTop = std::max(layout.message.bottom, layout.icon.bottom) + 20;
  const int32_t firstLeft = std::max(layout.message.right - firstWidth - 3, kMargin);
  layout.first = place(firstWidth, kButtonHeight, firstLeft, buttonTop);
  layout.first.Expand(3);
  const int32_t top = layout.first.top + 3;
  int32_t errorLeft = kMargin, errorRight = layout.first.left - kMargin;
  if (!second.empty()) {
    const int32_t width = buttonWidth(second, 40);
    layout.second = place(width, kButtonHeight, layout.first.left - width - kMargin, top);
    errorRight = layout.second.left - kMargin;
  }
  if (!third.empty()) {
    layout.third = place(buttonWidth(third, 20), kButtonHeight, kMargin, top);
    errorLeft = layout.third.right + kMargin;
  }
  layout.error = FWRect(errorLeft, top, errorRight, top + line);
  return layout;
}

void FWUserMsg::PrepareModal() {
  const Layout layout = CalcLayout();
  FWRect rect(0, 0, layout.first.right + 10, layout.first.bottom + 5);
  rect.Expand(GetFrameOffsetH());
  rect.top -= int16_t(GetFrameOffsetV());
  FWRect position;
  GetAlertPosition(&position, rect.Width(), rect.Height());
  CreateInRect(nullptr, position);
  AddControls(layout);
}

void FWUserMsg::AddControls(const Layout& layout) {
  FWView& root = *ViewMngr().GetViewTree();
  const auto add = [&](auto* control, const auto&... settings) {
    control->Init(this, settings...);
    root.AddLastChild(control);
    return control;
  };

  auto* const message = add(new StaticText, layout.message, text, StaticText::kBlock);
  message->SetDialogFont(true);
  message->SetBreaksWords(true);
  if (icon) add(new PictureBox, layout.icon, icon);
  add(new OKButton, layout.first, first.c_str())->SetDefaultButton();
  if (!second.empty()) add(new CancelButton, layout.second, second.c_str())->SetCancelButton();
  if (!third.empty()) {
    thirdButton = add(new PushButton, layout.third, third.c_str(), 0);
    thirdButton->SetBoldTitle(true);
    thirdButton->CalcLayout();
    thirdButton->SetID(2);
  }
  if (errorNumber) {
    add(new StaticText, layout.error, "Error = " + std::to_string(errorNumber), StaticText::kBoldBlock);
  }
}

// ---- Buttons ----

bool FWUserMsg::DoModal() {
  desktop::NativeSide& native = *desktop::Get().native;
  if (!native.HasPerson()) native.ShowAlert({.text = text.c_str(), .button = first.c_str()});
  if (isAlert) FWBeep();
  hitButton = FWQuestion::kNone;
  return FWModalDialog::DoModal();
}

bool FWUserMsg::ValidateOK(FWView* button) {
  hitButton = FWQuestion::kThird;
  if (const auto* const known = dynamic_cast<FWDialogButton*>(button))
    hitButton = known->Accepts() ? FWQuestion::kFirst : FWQuestion::kSecond;
  return true;
}

bool FWUserMsg::ControlHit(FWView* view) {
  if (view == thirdButton && thirdButton) {
    End(ValidateOK(view));
    return true;
  }
  const auto* const button = dynamic_cast<FWDialogButton*>(view);
  if (button && !button->Accepts() && view->IsUsable()) hitButton = FWQuestion::kSecond;
  return FWModalDialog::ControlHit(view);
}

bool FWUserMsg::DoKeyDown(FWEvent& event) {
  if (thirdButton && std::tolower(event.GetCharacter()) == std::tolower(uint8_t(third[0]))) {
    thirdButton->Flash();
    return ControlHit(thirdButton);
  }
  return FWModalDialog::DoKeyDown(event);
}

FWQuestion::Answer FWAskWithDialog(const FWQuestion& question) {
  if (!GetWin32AppState().HasFrame()) return FWAskWithAlert(question);
  FWUserMsg message("%s", question.text.c_str());
  message.SetIcon(question.icon);
  message.SetTitles(question.first, question.second, question.third);
  message.SetAlert(question.isAlert);
  message.DoModal();
  Dependable::SendMessage(&message, Dependable::IsBeingDeleted);
  return message.GetHitButton();
}

bool FWShowMessage(const char* format, ...) {
  if (!format) return false;
  va_list arguments;
  va_start(arguments, format);
  const std::string text = Format(format, arguments);
  va_end(arguments);
  FWUserMsg message("%s", text.c_str());
  const bool answer = message.DoModal();
  Dependable::SendMessage(&message, Dependable::IsBeingDeleted);
  return answer;
}
