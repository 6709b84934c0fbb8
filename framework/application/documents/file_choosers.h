#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "framework/application/documents/file_chooser_controls.h"
#include "zavuv/path.h"

namespace Zavuv {

// Asks for a file to create.
class FD_NewFileChooser {
 public:
  void SetDefaultName(std::string_view name);  // its extension is left out
  void SetFolder(const FS_Path& folder);

  // False when nothing was chosen; the path is as before then. With a type, the file gets its extension.
  bool Ask(std::string_view prompt, FS_Path* path, uint32_t fileType = 0);

 private:
  std::string name, folder;
};

// Asks for files that exist.
class FD_ExistingFileChooser {
 public:
  struct TypeGroup {
    std::string description;
    std::vector<uint32_t> types;  // '****' for all files
  };
  void AddTypeGroup(TypeGroup group) { groups.push_back(std::move(group)); }
  void SetFolder(const FS_Path& folder);
  void SetOKText(std::string_view text) { okText = text; }  // in place of the usual ones
  void SetCancelText(std::string_view text) { cancelText = text; }

  void SetControls(FD_ControlHandler* newHandler) { handler = newHandler; }  // must outlive the question

  bool Ask(std::string_view prompt, FS_Path* path);
  bool AskMultiple(std::string_view prompt, std::vector<FS_Path>* paths);

 private:
  bool Run(std::string_view prompt, bool takesSeveral, std::vector<FS_Path>* paths);

  std::vector<TypeGroup> groups;
  std::string folder, okText, cancelText;
  FD_ControlHandler* handler = nullptr;
};

}  // namespace Zavuv
