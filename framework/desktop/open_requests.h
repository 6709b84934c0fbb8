#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/local_messages.h"

namespace desktop {

// Other programs of the same user send commands here, such as "[Open(/home/ann/house.pxq)]". Of several that
// run from one program file, the first one gets them.
class OpenRequests {
 public:
  // The function is called from another thread when there is something to take.
  OpenRequests(const std::string& programPath, std::function<void()> onRequest);

  bool IsFirst() const { return listener.IsListening(); }
  std::vector<std::string> Take();

 private:
  std::mutex mutex;
  std::vector<std::string> requests;
  platform::LocalListener listener;  // the last member: it ends before what it fills
};

constexpr std::string_view kComeToFront = "[Front]";
std::string OpenCommand(const std::string& path);
std::optional<std::string> PathToOpen(std::string_view command);  // none when it is another command

// False when nobody listens who runs from that program file.
bool SendRequest(const std::string& programPath, std::string_view command);

}  // namespace desktop
