#include "colorpicker/picker_manager.h"

#include <algorithm>

#include "colorpicker/before_after_page.h"
#include "colorpicker/channel_pages.h"
#include "colorpicker/color_button.h"
#include "colorpicker/mixer_page.h"
#include "colorpicker/swatch_page.h"
#include "framework/controls/control_access.h"

const std::vector<std::unique_ptr<FWColorPicker>>& FWColorPickerManager::GetPages() {
  if (pages.empty()) {
    pages.push_back(std::make_unique<BeforeAfterPicker>(*this));
    pages.push_back(std::make_unique<ARGBPicker>(*this));
    pages.push_back(std::make_unique<HSVPicker>(*this));
    pages.push_back(std::make_unique<CMYKPicker>(*this));
    pages.push_back(std::make_unique<MixerPicker>(*this));
    pages.push_back(std::make_unique<SwatchPicker>(*this));
  }
  return pages;
}

FWColorPicker* FWColorPickerManager::FindPage(int32_t id) {
  const auto page = std::ranges::find(GetPages(), id, &FWColorPicker::GetID);
  return page == pages.end() ? nullptr : page->get();
}

void FWColorPickerManager::SetColor(const FWFloatColor& newColor) {
  color = newColor;
  for (const auto& page : GetPages()) {
    if (page->IsAttached()) page->SetColor(color);
  }
}

void FWColorPickerManager::ColorChanged(const FWColorPicker* sender, const FWFloatColor& newColor,
                                        int32_t phase) {
  color = newColor;
  for (const auto& page : GetPages()) {
    if (page->IsAttached() && page.get() != sender) page->ColorChanged(color);
  }
  if (!button) return;
  button->SetColor(FWColor(color));
  FWRedraw(*button.Get());
  button->NotifyControlChanged(button.Get(), phase);
}

void FWColorPickerManager::SetButton(ColorButton& newButton) {
  button.Set(&newButton);
  SetColor(FWFloatsFromColor(newButton.GetColor()));
}
