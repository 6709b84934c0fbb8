// Has slaves render frames, a control file for each. See kUsage.
#include <algorithm>
#include <atomic>
#include <charconv>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <future>
#include <optional>
#include <set>
#include <sstream>

#include "examples/master/slave.h"
#include "pellix/link/slave_preferences.h"
#include "platform/processes.h"
#include "slave/folders/folder_tools.h"
#include "slave/master/job_names.h"
#include "zavuv/file_stream.h"
#include "zavuv/special_folders.h"

constexpr char kUsage[] = R"(render_on_slaves [--strips] HOST[:PORT],... FILE.pxq...

Has slaves render control files, which stay. The pictures end up where the files say, extra outputs in the
folder "ExtraOut" beside the first picture.

  --strips  the files render strips of one image, from its top: joins their extra outputs

Exit status: 0 every picture has come, 1 some have not, 64 wrong arguments. Ctrl-C releases the slaves, which
end what they render; a second Ctrl-C ends this program at once.
)";

enum ExitStatus { kAllHaveCome = 0, kFailed = 1, kWrongArguments = 64 };

// ---- Arguments ----

struct SlaveName {
  std::string text, host;
  uint16_t port = Rs_GetDefaultPort();
};

struct Arguments {
  bool areStrips = false;
  std::vector<SlaveName> slaves;
  std::vector<std::string> controlFiles;
};

static std::optional<SlaveName> ParseSlave(const std::string& text) {
  SlaveName slave = {.text = text, .host = text.substr(0, text.find(':'))};
  if (slave.host.empty()) return {};
  if (slave.host == text) return slave;
  const char* const end = text.data() + text.size();
  const auto [rest, error] = std::from_chars(text.data() + slave.host.size() + 1, end, slave.port);
  if (error != std::errc() || rest != end || slave.port == 0) return {};
  return slave;
}

static std::optional<Arguments> ParseArguments(std::vector<std::string> words) {
  Arguments arguments;
  arguments.areStrips = !words.empty() && words[0] == "--strips";
  if (arguments.areStrips) words.erase(words.begin());
  if (words.size() < 2 || words[0].starts_with("-")) return {};
  std::istringstream slaves(words[0]);
  for (std::string text; std::getline(slaves, text, ',');) {
    const std::optional<SlaveName> slave = ParseSlave(text);
    if (!slave) return {};
    arguments.slaves.push_back(*slave);
  }
  arguments.controlFiles.assign(words.begin() + 1, words.end());
  return arguments;
}

// ---- The job ----

static std::string BaseNameOf(const std::string& controlFile) {
  const std::string name = std::filesystem::path(controlFile).stem();
  return IsPlainFileName(name) && name.size() <= 200 ? name : "frames";
}

// Slaves take all masters of a machine for one, and would mix their files.
static std::unique_ptr<Zavuv::Strm_FileStream> TakeTurn() try {
  const Zavuv::FS_Path file = Zavuv::FS_GetSpecialFolder(Zavuv::kFS_Temp) / "Turn";
  return std::make_unique<Zavuv::Strm_FileStream>(file, Zavuv::Strm_Mode::write, false);
} catch (const Zavuv::FS_FileNotOpenX&) {
  std::fputs("Another run is at work on this machine.\n", stderr);
  return nullptr;
}

static void AddFrames(const std::vector<std::string>& controlFiles, Job& job) {
  for (uint32_t number = 0; number < controlFiles.size(); ++number) {
    const char* const file = controlFiles[number].c_str();
    try {
      job.AddFrame(number, file);
    } catch (const Zavuv::Env_ExceptionX& failure) {
      std::fprintf(stderr, "%s was not rendered: %s\n", file, failure.GetClassName());
    } catch (const std::exception& failure) {
      std::fprintf(stderr, "%s was not rendered: %s\n", file, failure.what());
    }
  }
}

// ---- The slaves ----

static std::atomic<bool> isInterrupted = false;

using Slaves = std::vector<std::unique_ptr<Slave>>;

// Who is named twice has one thread all the same: a slave takes both for one master, and mixes their files.
static Slaves FindSlaves(const std::vector<SlaveName>& names, Job& job, FrameQueue& frames) {
  Slaves slaves;
  std::set<std::pair<uint32_t, uint16_t>> found;
  for (const auto& [text, host, port] : names) {
    try {
      const Net_Address address(host, port);
      if (!found.emplace(address.GetHost(), port).second) continue;
      slaves.push_back(std::make_unique<Slave>(text, address, job, frames));
    } catch (const Net_ExceptionX& failure) {
      std::fprintf(stderr, "%s is left out: %s\n", text.c_str(), failure.GetClassName());
    }
  }
  return slaves;
}

static void Render(const Slaves& slaves, FrameQueue& frames) {
  using namespace std::chrono_literals;
  std::vector<std::future<void>> work;
  for (const auto& slave : slaves) {
    work.push_back(std::async(std::launch::async, &Slave::Work, slave.get()));
  }
  const auto endsWithin = [&work](auto time) {
    const auto end = std::chrono::steady_clock::now() + time;
    return std::ranges::all_of(
        work, [end](const auto& each) { return each.wait_until(end) == std::future_status::ready; });
  };
  while (!endsWithin(50ms) && !frames.IsOver()) {
    if (isInterrupted) frames.Stop();
  }
  // A slave that can't be reached, or does not answer, would keep us for minutes.
  while (!endsWithin(2s)) {
    for (const auto& slave : slaves) slave->Abort();
  }
}

int main() try {
  const std::vector<std::string> words = platform::ProgramArguments();
  if (words == std::vector<std::string>{"--help"}) {
    std::fputs(kUsage, stdout);
    return kAllHaveCome;
  }
  const std::optional<Arguments> arguments = ParseArguments(words);
  if (!arguments) {
    std::fputs(kUsage, stderr);
    return kWrongArguments;
  }
  const Zavuv::InitGuard<RTP_StartUp, RTP_ShutDown> network;
  const Jf_StartupGuard store;
  std::setvbuf(stdout, nullptr, _IOLBF, 0);  // a line for each frame, in a log too
  platform::CatchInterrupts([] { isInterrupted = true; });

  const std::unique_ptr<Zavuv::Strm_FileStream> turn = TakeTurn();
  if (!turn) return kFailed;
  Job job(BaseNameOf(arguments->controlFiles[0]), arguments->areStrips);
  AddFrames(arguments->controlFiles, job);
  if (job.GetFrames().empty()) return kFailed;
  job.Start();
  FrameQueue frames(job.GetFrames());
  Render(FindSlaves(arguments->slaves, job, frames), frames);

  for (const Frame* frame : frames.GetRest()) {
    std::fprintf(stderr, "%s was not rendered\n", frame->controlFile.c_str());
  }
  const bool areWhole = job.GetFrames().size() == arguments->controlFiles.size() && frames.HaveAllCome();
  if (!areWhole) return kFailed;
  const std::string problem = arguments->areStrips ? job.JoinStrips() : "";
  if (!problem.empty()) std::fprintf(stderr, "%s\n", problem.c_str());
  return problem.empty() ? kAllHaveCome : kFailed;
} catch (const Zavuv::Env_ExceptionX& failure) {
  std::fprintf(stderr, "%s\n", failure.GetClassName());
  return kFailed;
}
