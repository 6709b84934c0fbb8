#include "platform/processes.h"

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>

namespace platform {

std::vector<std::string> ProgramArguments() {
  std::vector<std::string> arguments;
  std::ifstream file("/proc/self/cmdline");
  std::string argument;
  std::getline(file, argument, '\0');
  while (std::getline(file, argument, '\0')) arguments.push_back(argument);
  return arguments;
}

bool RunCommand(std::vector<std::string> command) {
  std::vector<char*> arguments;
  for (std::string& argument : command) arguments.push_back(argument.data());
  arguments.push_back(nullptr);
  pid_t process;
  if (posix_spawnp(&process, arguments[0], nullptr, nullptr, arguments.data(), environ) != 0) return false;
  int status = 0;
  return TEMP_FAILURE_RETRY(waitpid(process, &status, 0)) == process && WIFEXITED(status) &&
         WEXITSTATUS(status) == 0;
}

void CatchInterrupts(void (*interrupted)()) {
  static void (*handler)();
  handler = interrupted;
  struct sigaction action = {};
  action.sa_handler = [](int) { handler(); };
  action.sa_flags = int(SA_RESETHAND | SA_RESTART);
  for (const int signal : {SIGINT, SIGTERM}) sigaction(signal, &action, nullptr);
}

}  // namespace platform
