#include "platform/processes.h"

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <mutex>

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

// ---- Programs that go on by themselves ----

namespace {

struct StartedProgram {
  std::string path;
  pid_t process;
};

}  // namespace

static struct {
  std::mutex mutex;
  std::vector<StartedProgram> programs;
} started;

// The system keeps what has ended until we have asked how.
static void ForgetEnded() {
  std::erase_if(started.programs, [](const StartedProgram& program) {
    return waitpid(program.process, nullptr, WNOHANG) != 0;
  });
}

bool StartProgram(const std::string& path, const std::string& folder, std::string variable) {
  std::string name = path;
  char* const arguments[] = {name.data(), nullptr};
  std::vector<char*> variables = {variable.data()};  // the first one of a name counts
  for (char** each = environ; *each; ++each) variables.push_back(*each);
  variables.push_back(nullptr);
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_addchdir_np(&actions, folder.c_str());
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
  pid_t process;
  const bool hasBegun =
      posix_spawn(&process, path.c_str(), &actions, &attributes, arguments, variables.data()) == 0;
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&actions);
  if (!hasBegun) return false;
  const std::lock_guard lock(started.mutex);
  ForgetEnded();
  started.programs.push_back({path, process});
  return true;
}

static bool HasStarted(const std::string& path) {
  const std::lock_guard lock(started.mutex);
  ForgetEnded();
  return std::ranges::count(started.programs, path, &StartedProgram::path) > 0;
}

// One that we have started stays the program, even if an update has put another file in its place. Processes
// of other users don't tell theirs, nor do those that have ended.
bool IsProgramRunning(const std::string& path) {
  if (HasStarted(path)) return true;
  std::error_code error;
  const std::filesystem::path program = std::filesystem::canonical(path, error);
  if (error) return false;
  for (std::filesystem::directory_iterator each("/proc", error), end; each != end; each.increment(error)) {
    if (std::filesystem::read_symlink(each->path() / "exe", error) == program) return true;
  }
  return false;
}

// ---- Interrupts ----

void CatchInterrupts(void (*interrupted)()) {
  static void (*handler)();
  handler = interrupted;
  struct sigaction action = {};
  action.sa_handler = [](int) { handler(); };
  action.sa_flags = int(SA_RESETHAND | SA_RESTART);
  for (const int signal : {SIGINT, SIGTERM}) sigaction(signal, &action, nullptr);
}

}  // namespace platform
