#pragma once

#include "colorpicker/mixer_page.h"
#include "colorpicker/swatches.h"
#include "framework/controls/popup.h"

class CSwatchDisplay;

// Colours that are kept. The swatches are the same ones in all pickers of a program, and lie in a file of its
// preferences.
class SwatchPicker : public PickingPage {
 public:
  explicit SwatchPicker(FWColorPickerManager& manager);
  void Detach() override;
  FWPoint GetSize() const override { return {83, 149}; }
  const char* GetName() const override { return "Swatch"; }
  bool ControlHit(FWView* view) override;

  const FWFloatColor& GetColor() const { return color; }
  void SelectSwatch(int32_t index);
  void NewSwatch();
  void LoadSwatch();
  void SaveSwatch();
  void RenameSwatch();
  void DeleteSwatch();
  void ImportColorTable();

  static void GetSwatchFilePath(FWFilePath* path);
  static void LoadSwatches();     // in place of those there are; a damaged file is set aside, and reported
  static void StoreSwatches();    // when a picker closes; a failure is reported
  static void SwatchesChanged();  // so they are stored

 protected:
  void BuildViews(int32_t h, int32_t v) override;

 private:
  void AddSwatch(std::unique_ptr<CSwatch> swatch);  // and selects it
  void ShowCurrentSwatch();                         // in the menu
  FWOpMenu& GetMenu() const { return *menu->GetPopupMenu()->GetMenu(); }

  CSwatch* current = nullptr;  // of the program's list
  CSwatchDisplay* display = nullptr;
  Popup* menu = nullptr;
};
