#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <thread>

// Texts between programs that run for the same user.
namespace platform {

// Listens at a path. Of several programs that want to, the first one does, until it ends.
class LocalListener {
 public:
  LocalListener(const std::string& path, std::function<void(std::string)> receive);  // in a thread of its own
  ~LocalListener();
  LocalListener(const LocalListener&) = delete;

  bool IsListening() const { return thread.joinable(); }

 private:
  void Listen() const;

  const std::string path;
  const std::function<void(std::string)> receive;
  int lock, socket;
  std::thread thread;
};

bool SendLocalText(const std::string& path, std::string_view text);  // whether somebody got it

}  // namespace platform
