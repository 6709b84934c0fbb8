#include "framework/desktop/open_requests.h"

#include <strings.h>

#include <filesystem>
#include <utility>

#include "platform/runtime_folder.h"

namespace desktop {

// An address has room for about a hundred characters, so a number stands for the program's folder.
static std::string AddressOf(const std::string& programPath) {
  const std::string folder = platform::RuntimeFolder();
  if (folder.empty()) return "";
  const std::string name = std::filesystem::path(programPath).stem();
  return folder + "/" + name + "-" + std::to_string(std::hash<std::string>()(programPath)) + ".requests";
}

OpenRequests::OpenRequests(const std::string& programPath, std::function<void()> onRequest)
    : listener(AddressOf(programPath), [this, onRequest = std::move(onRequest)](std::string text) {
        {
          const std::lock_guard lock(mutex);
          requests.push_back(std::move(text));
        }
        onRequest();
      }) {}

std::vector<std::string> OpenRequests::Take() {
  const std::lock_guard lock(mutex);
  return std::exchange(requests, {});
}

bool SendRequest(const std::string& programPath, std::string_view command) {
  return platform::SendLocalText(AddressOf(programPath), command);
}

// ---- Commands ----

static constexpr std::string_view kOpen = "[Open(", kEnd = ")]";

std::string OpenCommand(const std::string& path) { return std::string(kOpen) + path + std::string(kEnd); }

// Behind the last ")" comes "]"; what follows that is ignored.
std::optional<std::string> PathToOpen(std::string_view command) {
  if (strncasecmp(command.data(), kOpen.data(), std::min(command.size(), kOpen.size())) != 0)
    return std::nullopt;
  const std::string_view rest = command.substr(std::min(command.size(), kOpen.size()));
  const size_t end = rest.rfind(')');
  if (end == std::string_view::npos || end == 0 || !rest.substr(end).starts_with(kEnd)) return std::nullopt;
  return std::string(rest.substr(0, end));
}

}  // namespace desktop
