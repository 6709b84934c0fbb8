#include "framework/application/documents/file_choosers.h"

#include <algorithm>
#include <utility>

#include "common/four_char_code.h"
#include "framework/application/documents/questions.h"
#include "zavuv/file_types.h"

namespace Zavuv {

static constexpr uint32_t kAllFiles = FourCC("****");

// What the platform answers, where only a slash separates names.
static FS_Path PathOf(std::string_view text) {
  FS_Path path;
  while (!text.empty()) {
    const size_t size = std::min(text.find('/'), text.size());
    path.AppendName(text.substr(0, size));
    text.remove_prefix(std::min(size + 1, text.size()));
  }
  path.SetFileType(path.GetImpliedFileType());
  return path;
}

static std::vector<FS_Path> PathsOf(const std::vector<std::string>& files) {
  std::vector<FS_Path> paths;
  for (const std::string& file : files) paths.push_back(PathOf(file));
  return paths;
}

static std::vector<FS_Path> Ask(desktop::FileQuestion& question) {
  question.isOverFrame = true;
  fwDesktop.beforeSystemDialog();
  return PathsOf(FWAskForFiles(question));
}

// ---- FD_NewFileChooser ----

void FD_NewFileChooser::SetDefaultName(std::string_view newName) {
  name = newName.substr(0, newName.rfind('.'));
}
void FD_NewFileChooser::SetFolder(const FS_Path& newFolder) { folder = newFolder.FolderText(); }

bool FD_NewFileChooser::Ask(std::string_view prompt, FS_Path* path, uint32_t fileType) {
  desktop::FileQuestion question{
      .isSave = true, .title = std::string(prompt), .name = name, .folder = folder};
  if (fileType) {
    std::vector<FWStr<31>> extensions;
    FS_GetExtensionsForType(fileType, extensions);
    for (const FWString& each : extensions) question.onlyExtensions.emplace_back(each.View());
    if (!extensions.empty()) question.defaultExtension = question.onlyExtensions[0];
  }
  const std::vector<FS_Path> paths = Zavuv::Ask(question);
  if (paths.empty()) return false;
  *path = paths[0];
  if (fileType) path->SetFileType(fileType);
  return true;
}

// ---- FD_ExistingFileChooser ----

void FD_ExistingFileChooser::SetFolder(const FS_Path& newFolder) { folder = newFolder.FolderText(); }

static desktop::FileQuestion::Filter MakeFilter(const FD_ExistingFileChooser::TypeGroup& group) {
  desktop::FileQuestion::Filter filter{group.description, ""};
  const auto add = [&filter](std::string_view extension) {
    if (!filter.pattern.empty()) filter.pattern += ';';
    (filter.pattern += "*.") += extension;
  };
  for (const uint32_t type : group.types) {
    std::vector<FWStr<31>> extensions;
    FS_GetExtensionsForType(type, extensions);
    if (type == kAllFiles) add("*");
    for (const FWString& extension : extensions) add(extension);
  }
  return filter;
}

// Those of one group stand together.
static void AddControls(desktop::FileQuestion& question, FD_ControlHandler& handler) {
  std::vector<std::pair<desktop::FileQuestion::Control, FD_Control*>> controls;
  for (FD_Control* each : handler.GetControls()) controls.emplace_back(each->GetPAC().Describe(), each);
  std::ranges::stable_sort(controls, {}, [](const auto& each) { return each.first.group; });
  std::vector<FD_Control*> inOrder;
  for (const auto& [description, control] : controls) {
    question.controls.push_back(description);
    inOrder.push_back(control);
  }
  question.whenControlUsed = [inOrder, &handler](size_t index, int32_t value, const std::string& typed) {
    if (inOrder[index]->GetPAC().AcceptCommand(value, typed)) handler.ControlActivated(*inOrder[index]);
  };
  question.whenSelected = [&handler](const auto& files) { handler.SelectionChanged(PathsOf(files)); };
  question.whenFolderChanged = [&handler](const std::string& folder) {
    handler.FolderChanged(PathOf(folder));
  };
}

bool FD_ExistingFileChooser::Ask(std::string_view prompt, FS_Path* path) {
  std::vector<FS_Path> paths;
  if (!Run(prompt, false, &paths)) return false;
  *path = paths[0];
  return true;
}

bool FD_ExistingFileChooser::AskMultiple(std::string_view prompt, std::vector<FS_Path>* paths) {
  return Run(prompt, true, paths);
}

bool FD_ExistingFileChooser::Run(std::string_view prompt, bool takesSeveral, std::vector<FS_Path>* paths) {
  desktop::FileQuestion question{.takesSeveral = takesSeveral,
                                 .title = std::string(prompt),
                                 .folder = folder,
                                 .okText = okText,
                                 .cancelText = cancelText};
  for (const TypeGroup& group : groups) question.filters.push_back(MakeFilter(group));
  if (handler) {
    AddControls(question, *handler);
    if (FD_Control* current = handler->GetCurrentControl()) handler->ControlActivated(*current);
  }
  std::vector<FS_Path> chosen = Zavuv::Ask(question);
  if (chosen.empty()) return false;
  *paths = std::move(chosen);
  return true;
}

}  // namespace Zavuv
