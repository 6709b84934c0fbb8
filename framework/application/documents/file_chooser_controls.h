#pragma once

#include <string_view>
#include <vector>

#include "framework/desktop/file_question.h"
#include "zavuv/path.h"

// What a program adds to the dialog for existing files.
namespace Zavuv {

// The platform's side of a control.
class FD_ControlPAC {
 public:
  virtual ~FD_ControlPAC() = default;

  // Asked once, before the dialog opens. The picture must live as long as the dialog.
  virtual desktop::FileQuestion::Control Describe() const = 0;

  // The person has changed it. True when the handler should know.
  virtual bool AcceptCommand(int32_t /*value*/, std::string_view /*typed*/) { return false; }
};

class FD_Control {
 public:
  virtual ~FD_Control() = default;
  virtual FD_ControlPAC& GetPAC() = 0;
};

// Hears what the person does while the dialog is open. Owns no control.
class FD_ControlHandler {
 public:
  virtual ~FD_ControlHandler() = default;

  void AddControl(FD_Control& control) { controls.push_back(&control); }
  const std::vector<FD_Control*>& GetControls() const { return controls; }
  void SetCurrentControl(FD_Control* control) { current = control; }  // activated as the dialog opens
  FD_Control* GetCurrentControl() const { return current; }

  virtual void ControlActivated(FD_Control& /*control*/) {}
  virtual void SelectionChanged(const std::vector<FS_Path>& /*files*/) {}
  virtual void FolderChanged(const FS_Path& /*folder*/) {}

 private:
  std::vector<FD_Control*> controls;
  FD_Control* current = nullptr;
};

}  // namespace Zavuv
