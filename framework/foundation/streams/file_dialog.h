#pragma once

#include <cstdint>
#include <vector>

#include "framework/foundation/streams/file_path.h"
#include "framework/foundation/text/desktop_hooks.h"
#include "framework/foundation/text/strings.h"

struct FWFileType {
  uint32_t code = 0;      // free for the caller
  uint32_t fileType = 0;  // four characters, such as 'SWCH'
  FWStr<4> extension;     // without the dot
  FWStr<50> name;         // as a person reads it
};

// Describes a dialog that asks for a file. The layer above shows it, and puts in the path that was chosen.
class FWFileDialog {
 public:
  // The system has a title of its own for when there is none.
  explicit FWFileDialog(const FWStr<31>* title = nullptr) {
    if (title) this->title = *title;
    fwDesktop.beforeSystemDialog();
  }

  void ClearFileTypes() {
    types.clear();
    allFiles = false;
  }
  void AllowAllFiles() {
    types.clear();
    allFiles = true;
  }
  void AddFileType(const FWFileType& type) {
    allFiles = false;
    types.push_back(type);
  }
  void SetDefaultName(std::string_view name) { defaultName = name; }
  void GetChosenPath(FWFilePath* out) const { *out = chosenPath; }

  // True when a file was chosen. Defined with the windows.
  bool RunOpen();
  bool RunSave();

  const FWStr<31>& GetTitle() const { return title; }
  const std::vector<FWFileType>& GetFileTypes() const { return types; }
  bool OffersAllFiles() const { return allFiles || types.empty(); }
  void SetChosenPath(const FWFilePath& path) { chosenPath = path; }

 private:
  FWStr<31> title;
  FWStr<255> defaultName;
  bool allFiles = false;
  std::vector<FWFileType> types;
  FWFilePath chosenPath;
};
