#pragma once

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <string>
#include <thread>

namespace test_support {

template <class Condition>
bool Eventually(Condition holds) {
  using namespace std::chrono_literals;
  const auto end = std::chrono::steady_clock::now() + 100s;
  while (!holds()) {
    if (std::chrono::steady_clock::now() > end) return false;
    std::this_thread::sleep_for(10ms);
  }
  return true;
}

// A program that runs beside the test, and never longer.
class Process {
 public:
  explicit Process(const std::string& command) : id(fork()) {
    if (id == 0) _exit(execl("/bin/sh", "sh", "-c", command.c_str(), nullptr));
  }
  ~Process() {
    if (id != 0) Stop(SIGKILL);
  }
  Process(const Process&) = delete;

  // The exit status; -1 when it has not ended by itself.
  int Wait() {
    int status = 0;
    if (!Eventually([&] { return waitpid(id, &status, WNOHANG) == id; })) return -1;
    id = 0;
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
  int Stop(int signal) {
    kill(id, signal);
    return Wait();
  }

 private:
  pid_t id;
};

}  // namespace test_support
