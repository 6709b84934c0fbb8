#include "colorpicker/channel_pages.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "colorpicker/picker_manager.h"
#include "common/saturated.h"
#include "framework/controls/control_access.h"
#include "framework/controls/static_text.h"

// ---- Any channels ----

static constexpr int32_t kPitch = 20;

ChannelPicker::ChannelPicker(FWColorPickerManager& manager, int32_t id, const Look& look)
    : FWColorPicker(manager, id, look.iconID), channels(look.letters.size()), look(look) {}

FWPoint ChannelPicker::GetSize() const {
  return {int16_t(kPitch * int32_t(channels.size()) - 2), int16_t(look.width)};
}

bool ChannelPicker::IsHue(size_t index) const {
  return int32_t(look.firstChannel) + int32_t(index) == int32_t(ColorChannel::hue);
}

void ChannelPicker::BuildViews(int32_t h, int32_t v) {
  for (size_t index = 0; index < channels.size(); ++index, v += kPitch) {
    auto* const letter = new StaticText;
    letter->Init(GetWindow(), FWRect(h, v, h + 6, v + 13), look.letters.substr(index, 1), StaticText::kLabel);
    AddView(letter);

    auto* const slider = new ColorSlider;
    const auto channel = ColorChannel(int32_t(look.firstChannel) + int32_t(index));
    slider->Init(GetWindow(), FWRect(h + 6, v, h + 116, v + 18), channel);
    slider->SetRange(0, IsHue(index) ? 360 : 1, 0, 0);
    AddView(slider);

    auto* const field = new EditText;
    field->Init(GetWindow(), FWRect(h + 116, v, h + look.width, v + 13));
    AddView(field);
    rows.push_back({slider, field});
  }
}

void ChannelPicker::Detach() {
  rows.clear();
  FWColorPicker::Detach();
}

// ---- Showing them ----

float ChannelPicker::GetScale(size_t index) const {
  if (IsHue(index)) return 1;
  return showsBytes ? 255 : 100;
}

FWStr<63> ChannelPicker::GetNumber(size_t index) const {
  FWStr<63> text;
  if (showsBytes) {
    text.SetNumber(Saturated<int32_t>(channels[index] * 255.0));  // cut, as the colour's bytes are
  } else {
    text.SetFloat(channels[index] * GetScale(index), 0, 1, false);
  }
  return text;
}

void ChannelPicker::ShowNumber(size_t index) {
  rows[index].field->SetText(GetNumber(index));
  rows[index].field->SelectAll();  // typing replaces it
  FWRedraw(*rows[index].field);
}

void ChannelPicker::ShowNumbers() {
  for (size_t index = 0; index < rows.size(); ++index) ShowNumber(index);
}

void ChannelPicker::ShowRamps() {
  for (const Row& row : rows) {
    PreparePainter(*row.slider->GetPainter());
    row.slider->RedrawRamp();
  }
}

void ChannelPicker::SetColor(const FWFloatColor& newColor) {
  color = newColor;
  SplitColor();
  for (size_t index = 0; index < rows.size(); ++index) rows[index].slider->SetValue(channels[index]);
  ShowNumbers();
  ShowRamps();
}

// ---- Changing them ----

void ChannelPicker::ChannelsChanged(int32_t phase) {
  MixColor();
  ShowRamps();
  NotifyChange(color, phase);
}

bool ChannelPicker::ControlChanged(FWView* view, int32_t phase) {
  const size_t index = size_t(std::ranges::find(rows, view, &Row::slider) - rows.begin());
  if (index == rows.size()) return false;
  // What was typed beyond the ends counts until now.
  for (size_t each = 0; each < rows.size(); ++each) {
    const float limited = std::clamp(channels[each], 0.0f, rows[each].slider->GetMax());
    if (std::exchange(channels[each], limited) != limited) ShowNumber(each);
  }
  channels[index] = rows[index].slider->GetValue();
  ShowNumber(index);
  ChannelsChanged(phase);
  return true;
}

bool ChannelPicker::ControlHit(FWView* view) {
  const size_t index = size_t(std::ranges::find(rows, view, &Row::field) - rows.begin());
  if (index == rows.size()) return false;
  FWStr<63> typed;
  rows[index].field->GetText(&typed);
  if (typed == GetNumber(index)) return true;  // which is rounded: a caret that moves changes no colour
  channels[index] = rows[index].field->GetFloat() / GetScale(index);
  rows[index].slider->SetValue(channels[index]);
  ChannelsChanged(0);
  return true;
}

// ---- Red, green and blue, and alpha where it is asked for ----

ARGBPicker::ARGBPicker(FWColorPickerManager& manager)
    : ChannelPicker(manager, kRGBPage,
                    manager.HasAlpha() ? Look{"RGB", 900, 153, ColorChannel::alpha, "ARGB"}
                                       : Look{"RGB", 900, 153, ColorChannel::red, "RGB"}) {}

// The units stand beside the page's name.
void ARGBPicker::BuildViews(int32_t h, int32_t v) {
  ChannelPicker::BuildViews(h, v);
  static constexpr std::string_view kTitles[] = {"Percent", "Byte"};
  constexpr int32_t kIcon = 22;
  units = new RadioButtonSet;
  units->Init(GetWindow(), FWPoint{int16_t(v - 30), int16_t(h + kIcon + 48)}, kTitles);
  units->SetButton(showsBytes ? 1 : 0);
  AddView(units);
}

void ARGBPicker::Detach() {
  units = nullptr;
  ChannelPicker::Detach();
}

void ARGBPicker::SetUnits(bool arePercent) {
  showsBytes = !arePercent;
  if (!units) return;
  units->SetButton(showsBytes ? 1 : 0);
  units->Invalidate();
  ShowNumbers();
}

bool ARGBPicker::ControlHit(FWView* view) {
  if (view != units) return ChannelPicker::ControlHit(view);
  showsBytes = units->GetButton() == 1;
  ShowNumbers();
  NotifyChange(color, 0);
  return true;
}

void ARGBPicker::SplitColor() {
  channels = {color.alpha, color.red, color.green, color.blue};
  if (!manager.HasAlpha()) channels.erase(channels.begin());
}

void ARGBPicker::MixColor() {
  const float* const rgb = &channels[channels.size() - 3];
  color = {manager.HasAlpha() ? channels[0] : color.alpha, rgb[0], rgb[1], rgb[2]};
}

void ARGBPicker::PreparePainter(CRGBSlicePainter& painter) const { painter.SetColor(FWColor(color)); }

// ---- Hue, saturation and value ----

static uint8_t ToByte(float channel) { return Saturated<uint8_t>(channel * 255.0); }

HSVPicker::HSVPicker(FWColorPickerManager& manager)
    : ChannelPicker(manager, kHSVPage, {"HSV", 901, 156, ColorChannel::hue, "HSV"}) {}

void HSVPicker::SplitColor() {
  RGBToHSV(color.red, color.green, color.blue, channels[0], channels[1], channels[2]);
}

void HSVPicker::MixColor() {
  HSVToRGB(channels[0], channels[1], channels[2], color.red, color.green, color.blue);
}

// A grey has no hue, but here it has one, which more saturation brings out.
void HSVPicker::PreparePainter(CRGBSlicePainter& painter) const {
  const float turns = std::fmod(channels[0], 360.0f) / 360;
  static_cast<CHSVSlicePainter&>(painter).SetHSV({ToByte(turns), ToByte(channels[1]), ToByte(channels[2])});
}

// ---- Inks ----

CMYKPicker::CMYKPicker(FWColorPickerManager& manager)
    : ChannelPicker(manager, kCMYKPage, {"CMYK", 902, 156, ColorChannel::cyan, "CMYK"}) {}

void CMYKPicker::SplitColor() {
  RGBToCMYK(color.red, color.green, color.blue, channels[0], channels[1], channels[2], channels[3]);
}

void CMYKPicker::MixColor() {
  CMYKToRGB(channels[0], channels[1], channels[2], channels[3], color.red, color.green, color.blue);
}

void CMYKPicker::PreparePainter(CRGBSlicePainter& painter) const {
  static_cast<CCMYKSlicePainter&>(painter).SetCMYK(
      {ToByte(channels[0]), ToByte(channels[1]), ToByte(channels[2]), ToByte(channels[3])});
}
