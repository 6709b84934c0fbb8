#pragma once

#include <string>

#include "framework/foundation/text/exceptions.h"
#include "zavuv/path.h"

// Other programs.
namespace Zavuv {

struct IPC_Exception : FWException {
  explicit IPC_Exception(const char* text = "an I/O error occurred") : FWException(text) {}
};
struct IPC_ApplicationNotFoundX : IPC_Exception {
  IPC_ApplicationNotFoundX() : IPC_Exception("the application was not found") {}
};

// Starts it without arguments, in the folder of this program, and goes on. A variable is "NAME=VALUE".
void IPC_LaunchApplication(const FS_Path& program, const std::string& variable);
bool IPC_IsApplicationRunning(const FS_Path& program);  // this very file, not a namesake

}  // namespace Zavuv
