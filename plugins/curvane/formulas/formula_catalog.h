#pragma once

#include <string>
#include <vector>

#include "plugins/curvane/formulas/formula.h"
#include "plugins/sdk/host_functions.h"

namespace plugins {

constexpr int32_t kFirstFormula = 128;  // among the plug-in's resources; the others follow without a gap

// All formulas that there are to choose from: the plug-in's own, then the files in the folder "Parametric
// Data".
class CFormulaCatalog {
 public:
  struct Preset {
    std::string name, comments;
    int32_t picture = 0;  // 0: none
  };
  struct Entry {
    std::string fileName;  // empty for the plug-in's own
    std::string name, comments;
    std::vector<Preset> presets;
  };

  bool Scan();  // once; false when there are none
  bool LoadFormula(int32_t index, CFormula& formula) const;
  ZqResourceFile* OpenPreviewFile(int32_t index) const;  // with the pictures of its presets; null for none

  std::vector<Entry> entries;

 private:
  void ScanResources();
  void ScanFolder();
};

bool LoadResourceFormula(int32_t id, CFormula& formula);

}  // namespace plugins
