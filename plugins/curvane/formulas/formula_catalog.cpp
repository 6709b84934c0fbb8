#include "plugins/curvane/formulas/formula_catalog.h"

#include <algorithm>
#include <filesystem>

#include "plugins/curvane/dialogs/load_error.h"
#include "plugins/sdk/dialogs/message_box.h"
#include "plugins/sdk/resource_file.h"
#include "plugins/sdk/texts.h"

namespace plugins {

using plugin_protocol::Code;

static std::string TextOr(const char* text) { return text ? text : ""; }

// What people write may end early: a 0 is a blank.
static bool ParseText(std::string text, CFormula& formula) {
  std::ranges::replace(text, '\0', ' ');
  return formula.Parse(text);
}

static CFormulaCatalog::Entry Describe(const std::string& fileName, const CFormula& formula) {
  CFormulaCatalog::Entry entry{fileName, TextOr(formula.Name()), TextOr(formula.Comments()), {}};
  for (const CFormulaPreset& preset : formula.presets) {
    entry.presets.push_back({TextOr(formula.presetPool.Get(preset.name)),
                             TextOr(formula.presetPool.Get(preset.comments)), preset.picture});
  }
  return entry;
}

// ---- The plug-in's own formulas ----

bool LoadResourceFormula(int32_t id, CFormula& formula) {
  const std::span<const uint8_t> text = PluginGetResource(Code("PRST"), id);
  if (text.empty()) return false;
  if (ParseText({text.begin(), text.end()}, formula)) return true;
  ShowFormulaError(PStrFormat("Error in internal resource %ld", id), formula);
  return false;
}

void CFormulaCatalog::ScanResources() {
  for (int32_t id = kFirstFormula;; ++id) {
    CFormula formula = MakeFormulaForText();
    if (!LoadResourceFormula(id, formula)) return;
    entries.push_back(Describe("", formula));
  }
}

// ---- Files ----

namespace {

class FormulaFolder {
 public:
  FormulaFolder() { Zq_AppendDirectoryName(folder, "Parametric Data"); }
  ~FormulaFolder() { Zq_DestroyDirectoryRef(folder); }
  FormulaFolder(const FormulaFolder&) = delete;
  FormulaFolder& operator=(const FormulaFolder&) = delete;

  std::string Path() const { return TakeText(Zq_GetDirectoryPathNameSize, Zq_GetDirectoryPathName, folder); }

  // Opens a file in it, by either of the two functions that do so.
  template <class Open>
  auto OpenFile(const std::string& name, Open open) const {
    const char* const extension = name.c_str() + name.size() - 3;
    ZqFile* const file = Zq_MakeFileRef(folder, name.c_str(), Code("????"), extension);
    const auto opened = open(file);
    Zq_DestroyFileRef(file);
    return opened;
  }

 private:
  ZqDirectory* const folder = Zq_GetHomeDirectory();
};

}  // namespace

static std::vector<std::string> ListFiles(const std::string& folder) {
  std::vector<std::string> names;
  std::error_code error;
  for (std::filesystem::directory_iterator file(folder, error), end; !error && file != end;
       file.increment(error)) {
    std::error_code ignored;
    const std::filesystem::path name = file->path().filename();
    if (EqualsIgnoringCase(name.extension().native(), ".frm") && !file->is_directory(ignored))
      names.push_back(name);
  }
  std::ranges::sort(names);
  return names;
}

// Null, or the words for what is wrong.
static const char* ReadWholeFile(const std::string& name, std::string& text) {
  constexpr int32_t kLargest = 262144;
  ZqStream* const stream =
      FormulaFolder().OpenFile(name, [](ZqFile* file) { return Zq_OpenFileStream(file, kZqRead); });
  if (!stream) return "Can't open %s";
  const int32_t size = Zq_GetStreamSize(stream);
  int32_t count = size;
  const char* problem = size < 0 ? "Can't open %s" : size > kLargest ? "Too large file (%s)" : nullptr;
  if (!problem) {
    text.resize(size_t(size));
    if (Zq_ReadStream(stream, text.data(), &count) != 0 || count != size) problem = "File read error (%s)";
  }
  Zq_CloseStream(stream);
  return problem;
}

static bool LoadFileFormula(const std::string& name, CFormula& formula, bool& showErrors) {
  std::string text;
  if (const char* const problem = ReadWholeFile(name, text)) {
    if (showErrors) showErrors = ShowLoadError("Error", PStrFormat(problem, name), "");
    return false;
  }
  if (ParseText(std::move(text), formula)) return true;
  if (showErrors) showErrors = ShowFormulaError(PStrFormat("Error in file %s", name), formula);
  return false;
}

void CFormulaCatalog::ScanFolder() {
  bool showErrors = true;
  for (const std::string& name : ListFiles(FormulaFolder().Path())) {
    CFormula formula = MakeFormulaForText();
    if (LoadFileFormula(name, formula, showErrors)) entries.push_back(Describe(name, formula));
  }
}

bool CFormulaCatalog::Scan() {
  ScanResources();
  ScanFolder();
  if (entries.empty()) PluginShowMessage("Can't find Parametric Data folder/files");
  return !entries.empty();
}

bool CFormulaCatalog::LoadFormula(int32_t index, CFormula& formula) const {
  bool showErrors = true;
  const std::string& fileName = entries[index].fileName;
  return fileName.empty() ? LoadResourceFormula(kFirstFormula + index, formula)
                          : LoadFileFormula(fileName, formula, showErrors);
}

ZqResourceFile* CFormulaCatalog::OpenPreviewFile(int32_t index) const {
  const std::string& fileName = entries[index].fileName;
  if (fileName.empty()) return nullptr;
  return FormulaFolder().OpenFile(fileName.substr(0, fileName.size() - 3) + "rsc",
                                  [](ZqFile* file) { return Zq_OpenResourceFile(file); });
}

}  // namespace plugins
