// Renders a control file from a terminal. See kUsage.
#include <unistd.h>

#include <charconv>
#include <condition_variable>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "common/interface_record.h"
#include "pellix/host/curves/shader_curves.h"
#include "platform/processes.h"
#include "platform/system.h"

constexpr char kUsage[] =
    R"(render_control_file [--program-folder DIR] [--memory-limit MB] FILE.pxq

Renders a control file, shows the progress, and tells where the last picture is. A control file that was
rendered to its end is deleted.

  --program-folder DIR  where preferences and the page cache lie and names without a folder lead;
                        this program's own folder when not given
  --memory-limit MB     memory that the renderer may take

Exit status: 0 done, 1 the renderer reported an error, 2 no such control file, 64 wrong arguments,
130 interrupted by Ctrl-C, which lets the renderer stop cleanly; a second Ctrl-C ends it at once.
)";

enum ExitStatus { kDone = 0, kFailed = 1, kNoControlFile = 2, kWrongArguments = 64, kInterrupted = 130 };

struct Arguments {
  std::string programFolder = std::filesystem::path(platform::ProgramPath()).parent_path();
  uint64_t memoryBudget = 0;  // bytes
  std::string controlFile;
};

static std::optional<uint64_t> ParseMegabytes(const char* text) {
  constexpr uint64_t kMegabyte = 1 << 20;
  uint64_t count = 0;
  const char* end = text + std::strlen(text);
  const auto [rest, error] = std::from_chars(text, end, count);
  if (error != std::errc() || rest != end || count == 0 || count > UINT64_MAX / kMegabyte) return {};
  return count * kMegabyte;
}

static std::optional<Arguments> ParseArguments(int count, char** words) {
  Arguments arguments;
  for (int i = 1; i < count; ++i) {
    const std::string word = words[i];
    const char* value = i + 1 < count ? words[i + 1] : nullptr;
    if (word == "--program-folder" && value) {
      std::error_code error;
      if (!std::filesystem::is_directory(value, error)) return {};
      arguments.programFolder = std::filesystem::absolute(value);
      ++i;
    } else if (word == "--memory-limit" && value) {
      const auto budget = ParseMegabytes(value);
      if (!budget) return {};
      arguments.memoryBudget = *budget;
      ++i;
    } else if (!word.starts_with("--") && arguments.controlFile.empty() && !word.empty()) {
      arguments.controlFile = std::filesystem::absolute(word);
    } else {
      return {};
    }
  }
  if (arguments.controlFile.empty()) return {};
  return arguments;
}

// The signal handler and the engine's callback reach their data here, since neither takes any.
static InterfaceRec record;
static std::string shownLine;

static void AskToStop() {
  record.abort = 1;
  record.callbackDue = 1;
}

// ---- Progress ----

// What the engine says may hold names from a scene: no character of it may steer the terminal.
static std::string Printable(std::string_view text) {
  std::string line(text);
  for (char& character : line) {
    if (uint8_t(character) < ' ' || character == 127) character = ' ';
  }
  return line;
}

static std::string ProgressLine() {
  if (record.progressTitle.length == 0) return "";
  std::string line;
  if (record.lastFrame > record.firstFrame) line = "Frame " + std::to_string(record.currentFrame) + ": ";
  return line + Printable(record.progressTitle.View()) + "  " + Printable(record.progressItem.View()) + " " +
         std::to_string(record.progressNumber[2]) + " / " + std::to_string(record.progressNumber[1]);
}

static void ShowProgress() {
  record.callbackDue = 0;
  const std::string line = ProgressLine();
  if (line == shownLine) return;
  shownLine = line;
  const bool live = isatty(STDOUT_FILENO);
  std::printf(live ? "\r\x1b[K%s" : "%s\n", line.c_str());
  std::fflush(stdout);
}

static void TickEverySecond(std::stop_token stop) {
  std::mutex mutex;
  std::condition_variable_any wake;
  std::unique_lock lock(mutex);
  while (!stop.stop_requested()) {
    wake.wait_for(lock, stop, std::chrono::seconds(1), [] { return false; });
    record.callbackDue = 1;
    record.redrawTick = 1;
  }
}

// ---- The run ----

static bool Render(const Arguments& arguments) {
  const std::string programPath = arguments.programFolder + "/";
  record.programPath = programPath.c_str();
  record.controlFilePath = arguments.controlFile.c_str();
  record.memoryBudget = arguments.memoryBudget;
  record.progressCallback = ShowProgress;
  LendShaderCurves(record);

  const std::jthread clock(TickEverySecond);
  const bool found = PellixMain(&record);
  if (isatty(STDOUT_FILENO) && !shownLine.empty()) std::puts("");
  return found;
}

// Nothing where the job has deleted its last file again, or the record has no room for the path.
static void ShowOutput() {
  const auto text = [](int slot) { return std::string(record.infoText[slot - 1].View()); };
  std::error_code error;
  const std::filesystem::path file =
      std::filesystem::canonical(text(InterfaceRec::kOutputFolder) + text(InterfaceRec::kOutputName), error);
  if (!error) std::printf("File: %s\n", Printable(file.native()).c_str());
}

static std::string ErrorIdentity() {
  std::string module = "0";
  if (record.errorModule != 0) module = Printable(FourCCToPString(record.errorModule).View());
  return "[" + module + " " + std::to_string(record.errorNumber) + "]";
}

int main(int count, char** words) try {
  if (count == 2 && words[1] == std::string_view("--help")) {
    std::fputs(kUsage, stdout);
    return kDone;
  }
  const auto arguments = ParseArguments(count, words);
  if (!arguments) {
    std::fputs(kUsage, stderr);
    return kWrongArguments;
  }
  // The engine would look for the name in the program folder too.
  std::error_code error;
  if (!std::filesystem::is_regular_file(arguments->controlFile, error)) {
    std::fprintf(stderr, "There is no control file %s\n", arguments->controlFile.c_str());
    return kNoControlFile;
  }

  platform::CatchInterrupts(AskToStop);
  const bool found = Render(*arguments);
  if (record.errorKind != 0) {
    std::fprintf(stderr, "Pellix Error: %s %s\n", Printable(record.errorMessage.View()).c_str(),
                 ErrorIdentity().c_str());
    return kFailed;
  }
  if (record.abort != 0) return kInterrupted;
  ShowOutput();
  return found ? kDone : kNoControlFile;
} catch (const std::exception& exception) {
  std::fprintf(stderr, "Pellix Error: %s\n", exception.what());
  return kFailed;
}
