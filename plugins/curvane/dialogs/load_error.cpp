#include "plugins/curvane/dialogs/load_error.h"

#include "plugins/sdk/dialogs/control_access.h"
#include "plugins/sdk/dialogs/message_box.h"

namespace plugins {

constexpr int32_t kLayout = 21004, kLower = 5, kUpper = 6;

static bool Show(const std::string& title, const std::string& upper, const std::string& lower) {
  CZqU_ModalBox box(kLayout, title.c_str(), "", "");
  PluginSetControlText(box.Find(kUpper), upper);
  PluginSetControlText(box.Find(kLower), lower);
  return box.Run();
}

bool ShowLoadError(const std::string& title, const std::string& problem, const std::string& detail) {
  return Show(title, detail, problem);
}

bool ShowFormulaError(const std::string& title, const CFormula& formula) {
  return Show(title, formula.message, formula.detail);
}

}  // namespace plugins
