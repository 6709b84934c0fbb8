#pragma once

#include <string_view>

#include "colorpicker/color_slider.h"
#include "colorpicker/picker_page.h"
#include "framework/controls/edit_text.h"
#include "framework/controls/radio_button_set.h"

// A page with a row for each channel: a letter, a slider and a field.
class ChannelPicker : public FWColorPicker {
 public:
  void SetColor(const FWFloatColor& newColor) override;
  FWPoint GetSize() const override;
  const char* GetName() const override { return look.name; }
  void Detach() override;
  bool ControlChanged(FWView* view, int32_t phase) override;
  bool ControlHit(FWView* view) override;

 protected:
  struct Look {
    const char* name;
    int32_t iconID;
    int32_t width;
    ColorChannel firstChannel;  // the others follow it
    std::string_view letters;   // one for each
  };
  ChannelPicker(FWColorPickerManager& manager, int32_t id, const Look& look);
  void BuildViews(int32_t h, int32_t v) override;

  virtual void SplitColor() = 0;  // into channels
  virtual void MixColor() = 0;    // of them
  virtual void PreparePainter(CRGBSlicePainter& painter) const = 0;
  void ShowNumbers();

  FWFloatColor color;
  std::vector<float> channels;  // hues in degrees, all else from 0 to 1
  bool showsBytes = false;      // in the fields, else percent

 private:
  struct Row {
    ColorSlider* slider = nullptr;
    EditText* field = nullptr;
  };
  bool IsHue(size_t index) const;
  float GetScale(size_t index) const;       // of the numbers in its field
  FWStr<63> GetNumber(size_t index) const;  // as its field shows it
  void ShowNumber(size_t index);
  void ShowRamps();
  void ChannelsChanged(int32_t phase);

  const Look look;
  std::vector<Row> rows;  // while the page is open
};

class ARGBPicker : public ChannelPicker {
 public:
  explicit ARGBPicker(FWColorPickerManager& manager);
  void Detach() override;
  bool ControlHit(FWView* view) override;
  void SetUnits(bool arePercent);  // else bytes
  bool ShowsPercent() const { return !showsBytes; }

 protected:
  void BuildViews(int32_t h, int32_t v) override;
  void SplitColor() override;
  void MixColor() override;
  void PreparePainter(CRGBSlicePainter& painter) const override;

 private:
  RadioButtonSet* units = nullptr;  // while the page is open
};

class HSVPicker : public ChannelPicker {
 public:
  explicit HSVPicker(FWColorPickerManager& manager);

 protected:
  void SplitColor() override;
  void MixColor() override;
  void PreparePainter(CRGBSlicePainter& painter) const override;
};

class CMYKPicker : public ChannelPicker {
 public:
  explicit CMYKPicker(FWColorPickerManager& manager);

 protected:
  void SplitColor() override;
  void MixColor() override;
  void PreparePainter(CRGBSlicePainter& painter) const override;
};
