#include "plugins/sdk/errors.h"

#include <algorithm>

#include "plugins/sdk/dialogs/message_box.h"
#include "plugins/sdk/host.h"
#include "plugins/sdk/plugin.h"

namespace plugins {

using namespace plugin_protocol;

static PStr message;  // for the codes from 300 to 303

void PluginFailWithMessage(std::string_view text) {
  message = MakePStr(text);
  CurrentCall().Fail(kPluginMessage);
}

// ---- Texts of error codes ----

static std::string PluginCustomErrorText(int32_t code) {
  switch (code) {
    case 102:
      return "temporary file write error";
    case 103:
      return "temporary file read error";
    case 200:
      return "invalid source particle lines";
    case kPluginMessage:
    case 301:
    case 302:
    case 303:
      return std::string(View(message));
    case 304:
      return "All profile groups should have same topology";
    case 350:
      return "Child group has no UV's and/or texture uses them";
    default:
      return PStrFormat("unknown error (%ld)", code);
  }
}

std::string PluginErrorText(int32_t code) {
  switch (code) {
    case kDone:
      return "No plug-in error";
    case kNoMemory:
      return "Plug-in could not allocate needed memory";
    case kUnsupported:
      return "Unsupported plug-in command was received";
    case kBadRecord:
      return "Incompatible plug-in parameter record was received";
    case kCanceled:
      return "The user canceled the plug-in operation";
    case kOutOfSequence:
      return "A plug-in command was received out of sequence";
    case kNoResource:
      return "Plug-in could not get a required resource";
    case kNotAvailable:
      return "A requested plug-in feature or mode is not supported";
    default:
      return PluginCustomErrorText(code);
  }
}

void PluginDescribeError(PluginCallContext& call) {
  auto& record = call.As<DescribeRecord>();
  record.answer = MakePStr(PluginErrorText(record.errorCode));
}

// ---- The version of the host ----

int32_t PluginCheckHostVersion() {
  HostVersionBlock answer;
  if (!PluginCallHost(Code("VERS"), answer)) return kDone;
  const bool isFit = answer.major == 8 || (answer.major == 7 && answer.minor >= 5);
  if (isFit) return kDone;
  PluginShowMessage("Sorry, Zq 8.0 or later required", "", kPlugin.title);
  return kNotAvailable;
}

}  // namespace plugins
