#pragma once

#include "plugins/curvane/formulas/formula_catalog.h"
#include "plugins/sdk/dialogs/items.h"

namespace plugins {

// Lets a person choose a formula, and one of its presets by its picture.
class CFormDialog : public CZqU_Window {
 public:
  explicit CFormDialog(const CFormulaCatalog& catalog);
  void ItemHit(int32_t itemId) override;

  int32_t SelectedFormula() const { return formulas.GetSelected(); }  // -1 for none
  int32_t SelectedPreset() const { return presets.GetSelected(); }

 private:
  const CFormulaCatalog::Entry* Entry() const;
  const CFormulaCatalog::Preset* Preset() const;
  void ShowPresets();
  void ShowPreview();
  void ShowComments();

  const CFormulaCatalog& catalog;
  PluginListBox formulas, presets;
  CZqU_Picture picture;
};

}  // namespace plugins
