#include "plugins/curvane/dialogs/formula_dialog.h"

#include "plugins/sdk/dialogs/control_access.h"
#include "plugins/sdk/resource_file.h"

namespace plugins {

constexpr int32_t kLayout = 21001;
enum Item : int32_t { kComments = 8, kPicture = 9, kFormulas = 11, kPresets = 13 };

static std::string NameToShow(const std::string& name) { return name.empty() ? "<unnamed>" : name; }

CFormDialog::CFormDialog(const CFormulaCatalog& catalog)
    : CZqU_Window(kLayout, "Select Surface"),
      catalog(catalog),
      formulas(Find(kFormulas)),
      presets(Find(kPresets)) {
  picture.name = "No image";
  picture.Attach(Find(kPicture));
  for (const CFormulaCatalog::Entry& entry : catalog.entries) formulas.Append(NameToShow(entry.name));
  Zq_SetControlDrawImmediate(Find(kPresets), 1);
  formulas.Select(0, true);
  ShowPresets();
}

void CFormDialog::ItemHit(int32_t itemId) {
  if (itemId == kFormulas) return ShowPresets();
  if (itemId == kPresets) return ShowPreview();
  CZqU_Window::ItemHit(itemId);
}

const CFormulaCatalog::Entry* CFormDialog::Entry() const {
  const int32_t index = SelectedFormula();
  return index >= 0 && size_t(index) < catalog.entries.size() ? &catalog.entries[index] : nullptr;
}

const CFormulaCatalog::Preset* CFormDialog::Preset() const {
  const CFormulaCatalog::Entry* const entry = Entry();
  const int32_t index = SelectedPreset();
  return entry && index >= 0 && size_t(index) < entry->presets.size() ? &entry->presets[index] : nullptr;
}

void CFormDialog::ShowPresets() {
  const CFormulaCatalog::Entry* const entry = Entry();
  if (!entry) return ShowComments();
  const auto count = int32_t(entry->presets.size());
  for (int32_t i = 0; i < count; ++i) {
    const std::string name = NameToShow(entry->presets[i].name);
    if (i < presets.Count()) {
      presets.SetString(i, name);
    } else {
      presets.Append(name);
    }
  }
  for (int32_t i = presets.Count(); i > count; --i) presets.Remove(i - 1);
  presets.Select(0, true);
  ShowPreview();
}

// From the plug-in's own pictures, or else from those of the formula's file.
void CFormDialog::ShowPreview() {
  const CFormulaCatalog::Preset* const preset = Preset();
  constexpr uint32_t kKind = plugin_protocol::Code("PICT");
  const PluginOpenedResources resources;
  ZqResourceFile* previews = nullptr;
  ZqDiskImage* image = nullptr;
  if (preset && preset->picture != 0) {
    image = Zq_MakeDiskImage(PluginResources(), kKind, preset->picture);
    if (!image) {
      previews = catalog.OpenPreviewFile(SelectedFormula());
      image = Zq_MakeDiskImage(previews, kKind, preset->picture);
    }
  }
  picture.SetImage(image, true);
  if (image) Zq_DestroyDiskImage(image);
  if (previews) Zq_CloseResourceFile(previews);
  ShowComments();
}

void CFormDialog::ShowComments() {
  const CFormulaCatalog::Entry* const entry = Entry();
  const CFormulaCatalog::Preset* const preset = Preset();
  std::string text = entry ? entry->comments : "";
  if (preset && !preset->comments.empty()) text += "\r\r" + preset->comments;
  PluginSetControlText(Find(kComments), text);
}

}  // namespace plugins
