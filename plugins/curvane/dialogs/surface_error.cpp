#include "plugins/curvane/dialogs/surface_error.h"

#include "plugins/curvane/formulas/compiled_formula.h"
#include "plugins/sdk/dialogs/control_access.h"
#include "plugins/sdk/dialogs/window.h"
#include "plugins/sdk/errors.h"
#include "plugins/sdk/resource_file.h"

namespace plugins {

using namespace plugin_protocol;

constexpr int32_t kLayout = 21007, kProblem = 3, kPlace = 6, kReason = 8;
constexpr int32_t kFormulaErrors = 129, kServerErrors = 130;

static std::string DescribeFormulaError(int32_t code) {
  const PluginOpenedResources resources;
  const std::string text = PluginGetIndexedString(kFormulaErrors, -code);
  return text.empty() ? PStrFormat("The surface can't be calculated (%ld)", code) : text;
}

static void ShowDialog(const std::string& problem) {
  const PluginOpenedResources resources;
  const auto [name, serverError] = formulaReport;
  CZqU_Window dialog(kLayout, "Error");
  PluginSetControlText(dialog.Find(kProblem), problem);
  PluginSetControlText(dialog.Find(kPlace), name ? name : "");
  PluginSetControlText(dialog.Find(kReason),
                       serverError ? PluginGetIndexedString(kServerErrors, serverError) : "");
  dialog.Run();
}

void CurvaneShowError(int32_t code) {
  if (code == kCanceled) return;
  const std::string problem = code < 0 ? DescribeFormulaError(code) : PluginErrorText(code);
  if (PluginFindContext(Code("INTF")) >= 0) {
    ShowDialog(problem);
  } else if (code < 0) {
    const char* const name = formulaReport.FormulaLastName;
    PluginFailWithMessage(name ? problem + " " + name : problem);
  }
}

}  // namespace plugins
