#include "colorpicker/window_preferences.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "colorpicker/color_button.h"
#include "colorpicker/registered_views.h"
#include "common/saturated.h"
#include "framework/application/documents/app.h"
#include "framework/application/drawing/draw_savers.h"
#include "framework/controls/check_box.h"
#include "framework/controls/control_access.h"
#include "framework/controls/edit_text.h"
#include "framework/controls/popup.h"
#include "framework/controls/radio_button_set.h"
#include "framework/controls/slider.h"
#include "framework/foundation/resources/disk_image.h"
#include "framework/foundation/text/string_patterns.h"

// As the layout numbers them.
enum ControlID : int32_t {
  kColorChoice = 16,
  kFont = 18,
  kSize,
  kBold,
  kItalic,
  kUnderline,
  kOutline,
  kFlag,
  kExample = 33,
  kColorButton,
  kPictureButton,
};

struct WindowPrefDlg::Channel {
  int32_t slider, text;
  uint8_t FWColor::*value;
};
constexpr WindowPrefDlg::Channel WindowPrefDlg::kChannels[] = {
    {5, 15, &FWColor::red}, {6, 9, &FWColor::green}, {7, 10, &FWColor::blue}};

static constexpr struct {
  int32_t checkBox;
  uint8_t bit;
} kStyles[] = {{kBold, FWTextStyle::kBold},
               {kItalic, FWTextStyle::kItalic},
               {kUnderline, FWTextStyle::kUnderline},
               {kOutline, FWTextStyle::kOutline}};

WindowPrefDlg::WindowPrefDlg(FWDocument* owner, FWWindow& target)
    : target(&target),
      font(target.GetFont()),
      colors{target.GetTitleColor(), target.GetActiveTitleColor(), target.GetTitleTextColor(),
             target.GetBackColor()},
      secondTextColor(target.GetSecondTextColor()),
      flag(target.GetSpareFlag()),
      contentColorBefore(target.GetBackColor()) {
  FWInstallColorControls();
  SetTitle("Window Preferences");
  Create(owner, 8000);
  for (const auto& channel : kChannels) {
    if (auto* const text = FWFindControl<EditText>(this, channel.text, "WindowPrefDlg"))
      text->SetPatternFilter(true, kFWUnsignedReal, false);
  }
  if (auto* const button = FWFindControl<ColorButton>(this, kColorButton, "WindowPrefDlg"))
    button->SetHasAlpha(false);
  ShowFont();
  CheckBox::GSetState(this, kFlag, flag);
  RadioButtonSet::GSetButton(this, kColorChoice, kTitleBar);
  Show();
  ShowColor();
}

// ---- The font ----

void WindowPrefDlg::ShowFont() {
  Popup::GSetItemSelected(this, kFont, font.font);
  EditText::GSetLong(this, kSize, font.size);
  for (const auto& [checkBox, bit] : kStyles) CheckBox::GSetState(this, checkBox, font.style & bit);
}

void WindowPrefDlg::TakeFont() {
  constexpr int32_t kSmallest = 4, kLargest = 72;
  const int32_t chosen = Popup::GItemSelected(this, kFont);
  if (chosen >= 0) font.font = int16_t(chosen);
  font.size = int16_t(std::clamp(EditText::GGetLong(this, kSize), kSmallest, kLargest));
  for (const auto& [checkBox, bit] : kStyles) {
    font.style = uint8_t(font.style & ~bit);
    if (CheckBox::GGetState(this, checkBox)) font.style |= bit;
  }
  RedrawExample();
}

// ---- The colours ----

FWColor& WindowPrefDlg::GetColor() {
  const int32_t selected = RadioButtonSet::GGetButton(this, kColorChoice);
  return colors[size_t(std::clamp<int32_t>(selected, 0, kColoredCount - 1))];
}

static FWStr<15> ChannelText(uint8_t value) {
  FWStr<15> text;
  text.SetFloat(value / 255.0, 0, 2, true);
  return text;
}

void WindowPrefDlg::ShowColor() {
  for (const Channel& channel : kChannels) {
    ShowOnSlider(channel);
    ShowAsText(channel);
  }
  ShowChange();
}

void WindowPrefDlg::ShowOnSlider(const Channel& channel) {
  if (auto* const slider = FWFindControl<Slider>(this, channel.slider, "ShowOnSlider"))
    slider->SetValue(float(GetColor().*channel.value) / 255 * 100);
}

void WindowPrefDlg::ShowAsText(const Channel& channel) {
  auto* const text = FWFindControl<EditText>(this, channel.text, "ShowAsText");
  if (!text) return;
  text->SetText(ChannelText(GetColor().*channel.value));
  FWRedraw(*text);
}

void WindowPrefDlg::ShowChange() {
  if (auto* const button = FWFindControl<ColorButton>(this, kColorButton, "ShowChange")) {
    button->SetColor(GetColor());
    FWRedraw(*button);
  }
  RedrawExample();
}

void WindowPrefDlg::TakeSlider(const Channel& channel, float percent) {
  GetColor().*channel.value = Saturated<uint8_t>(percent * 2.55f);  // 100 would give 254 in doubles
  ShowAsText(channel);
  ShowChange();
}

// A text that is only looked at stands for the exact value still.
void WindowPrefDlg::TakeText(const Channel& channel) {
  FWStr<63> text;
  EditText::GGetString(this, channel.text, &text);
  uint8_t& value = GetColor().*channel.value;
  if (text == ChannelText(value)) return;
  value = Saturated<uint8_t>(text.GetDouble() * 255 + 0.5);
  ShowOnSlider(channel);
  ShowChange();
}

// ---- The colour of a picture, which is its average ----

static void TakeAverage(const ImageBuffer& image, FWColor& color) {
  uint64_t red = 0, green = 0, blue = 0;
  const int64_t count = int64_t(image.GetWidth()) * image.GetHeight();
  if (!image.HasBitmap() || count == 0) return;
  for (int32_t v = 0; v < image.GetHeight(); ++v) {
    const uint32_t* const row = image.Row<uint32_t>(v);
    for (int32_t h = 0; h < image.GetWidth(); ++h) {
      red += row[h] >> 16 & 255;
      green += row[h] >> 8 & 255;
      blue += row[h] & 255;
    }
  }
  color = FWColor(color.alpha, uint8_t(red / count), uint8_t(green / count), uint8_t(blue / count));
}

void WindowPrefDlg::TakeColorOfPicture() {
  FWFileDialog question;
  question.AddFileType({.extension = "img", .name = "Image Files"});
  if (!question.RunOpen()) return;
  FWFilePath path;
  question.GetChosenPath(&path);
  try {
    DiskImage image(path);
    image.LoadImage(0, 0);
    TakeAverage(image, GetColor());
  } catch (FWException& exception) {
    exception.ReportCouldNot("open the picture");
  }
  ShowColor();
}

// ---- Events ----

bool WindowPrefDlg::ControlChanged(FWView* view, int32_t /*phase*/) {
  const auto channel = std::ranges::find(kChannels, view->GetID(), &Channel::slider);
  if (channel == std::end(kChannels)) return false;
  TakeSlider(*channel, static_cast<Slider*>(view)->GetValue());
  return true;
}

bool WindowPrefDlg::ControlHit(FWView* view) {
  const int32_t id = view->GetID();
  const auto channel = std::ranges::find(kChannels, id, &Channel::text);
  if (channel != std::end(kChannels)) {
    TakeText(*channel);
  } else if (id >= kFont && id <= kOutline) {
    TakeFont();
  } else if (id == kFlag) {
    flag = CheckBox::GGetState(this, kFlag);
  } else if (id == kColorChoice) {
    ShowColor();
  } else if (id == kColorButton) {
    GetColor() = ColorButton::GGetColor(this, kColorButton);
    ShowColor();
  } else if (id == kPictureButton) {
    TakeColorOfPicture();
  } else {
    return FWModalDialog::ControlHit(view);
  }
  return true;
}

// ---- The example ----

void WindowPrefDlg::RedrawExample() {
  if (FWView* const example = ViewMngr().FindViewByID(kExample)) FWRedraw(*example);
}

void WindowPrefDlg::DrawGroupFrame(FWDrawContext& context, FWView* group) {
  constexpr int32_t kTitleHeight = 18, kLeft = 8, kBaseline = 13;
  const FWDrawingSaver settings(context);
  FWRect rect = group->GetBounds();
  context.DrawSunkenBevel(rect, true);
  rect.Expand(-2);
  const FWClipSaver clip(context, &rect);
  context.FillRectWithColor(rect, colors[kContent]);

  FWRect title(rect.left, rect.top, rect.right, rect.top + kTitleHeight);
  const auto drawStrip = [&](const FWColor& color) {
    context.FillRectWithColor(title, color);
    context.DrawRaisedBevel(title, &color);
  };
  context.SetFont({.style = FWTextStyle::kBold});
  drawStrip(colors[kActiveTitleBar]);
  context.DrawShadowedText(title.left + kLeft, title.top + kBaseline, "Active", kFWWhite, kFWBlack);
  title.Offset(0, kTitleHeight);
  drawStrip(colors[kTitleBar]);
  context.SetForeColor(colors[kTitleText]);
  context.MoveTo(title.left + kLeft, title.top + kBaseline);
  context.DrawString("Behind");

  context.SetFont(font);
  context.SetForeColor(kFWBlack);
  context.MoveTo(title.left + kLeft, title.bottom + 4 + font.GetFontMetrics().ascent);
  context.DrawString("Text");
}

// ---- The end ----

// Labels then take another part of their controls, some of which place others.
static void SetFontOf(FWWindow& window, const FWTextStyle& font) {
  window.SetFont(font);
  std::vector<std::pair<FWView*, FWRect>> places;
  PreorderTraversal<FWView> views(window.ViewMngr().GetViewTree(), false);
  for (FWView* view = views.First(); view; view = views.Next()) {
    if (view->Parent()) places.emplace_back(view, view->GetBounds());
  }
  for (const auto& [view, bounds] : places) view->SetBounds(bounds);
}

void WindowPrefDlg::ApplyTo(FWWindow& window) const {
  if (font != window.GetFont()) SetFontOf(window, font);
  window.SetTitleColors(colors[kTitleBar], colors[kActiveTitleBar]);
  window.SetTitleTextColor(colors[kTitleText]);
  window.SetSecondTextColor(secondTextColor);
  window.SetSpareFlag(flag);
  // Other windows keep a content of their own when nobody has chosen one here.
  if (colors[kContent] != contentColorBefore || colors[kContent] != usualContentColor)
    window.SetBackColor(colors[kContent]);
  window.InvalRect(nullptr);
}

bool WindowPrefDlg::ValidateOK(FWView* /*button*/) {
  ListTraversal<FWWindow> windows(FWApp::Instance()->GetWindows());
  while (FWWindow* const window = windows.Next()) {
    if (window != this && (window->GetDocument() || window == target.Get())) ApplyTo(*window);
  }
  return true;
}
