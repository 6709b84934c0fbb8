#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <functional>
#include <vector>

#include "common/four_char_code.h"
#include "tests/support/engine_run.h"
#include "tests/support/sample_jobs.h"

using scene_writer::ControlFile;
using scene_writer::FileName;
using scene_writer::Pictures;
using test_support::EngineRun;
using test_support::TemporaryFolder;

namespace {

struct Job {
  const char* name;
  Pictures pictures = Pictures::png;
  uint32_t codec = 0;
  bool inFields = false;
};
constexpr Job kJobs[] = {
    {"png", Pictures::png},
    {"pict", Pictures::pict},
    {"native", Pictures::native},
    {"jpeg in pict", Pictures::pict, FourCC("jpeg")},
    {"png in fields", Pictures::png, 0, true},
    {"pict in fields", Pictures::pict, 0, true},
    {"compressed movie", Pictures::movie, FourCC("png ")},
    {"compressed movie in fields", Pictures::movie, FourCC("png "), true},
};

// Two frames of a cube that moves: two pictures, or a movie.
std::string Compose(const Job& job, const std::string& temporaryFolder, uint32_t quality = 0,
                    const std::string& folder = "") {
  constexpr uint32_t kInFields = 1 << 9;
  ControlFile file;
  file.pictures = job.pictures;
  file.cacheStamp = -1;
  if (job.codec) file.compression = {.codec = job.codec};
  const bool isMovie = job.pictures == Pictures::movie;
  const uint32_t fields = job.inFields ? 2 : 1;
  file.Init({.frameCount = 2 * fields,
             .temporaryFolder = FileName(temporaryFolder, FileName::folder),
             .output = "1"});
  for (int i = 0; i < 2; ++i) {
    scene_writer::Frame frame;
    frame.settings.width = frame.settings.height = 12;
    frame.settings.format = scene_writer::k24Bits;
    frame.camera.projection.scale = frame.camera.motionProjection.scale = 12;
    frame.lights = {{}};
    frame.groups = {{.geometry = "cube.geo", .box = {{-1, -1, 4}, {1, 1, 6}}}};
    frame.groups[0].placement = scene_writer::At({i * 0.5, 0, 0});
    frame.settings.quality |= quality | (job.inFields ? kInFields : 0);
    for (uint32_t field = 0; field < fields; ++field) file.Main(i == 0 || isMovie ? "1" : "2", frame);
  }
  file.Quit();
  return file.Compose(folder);
}

// Movies tell when they were made.
std::string WithoutTimes(std::string bytes) {
  for (const char* atom : {"mvhd", "tkhd", "mdhd"}) {
    for (size_t at = 0; (at = bytes.find(atom, at)) != bytes.npos; at += 4) bytes.replace(at + 8, 8, 8, '\0');
  }
  return bytes;
}

// A folder for jobs, which call the host back at each of their turns.
class Renderer {
 public:
  Renderer() { folder.Write("cube.geo", test_support::CubeGeometry()); }

  EngineRun Run(const std::string& job, const std::function<void(int turn, InterfaceRec&)>& atTurn = {}) {
    return test_support::RunEngine(folder, job, [&](InterfaceRec& record) {
      turns = 0;
      host = &record;
      callback = atTurn;
      record.progressCallback = [] {
        if (callback) callback(turns, *host);
        ++turns;
      };
    });
  }
  std::string Result(const char* name) const { return WithoutTimes(folder.Read(name)); }

  const TemporaryFolder folder;
  static inline int turns;

 private:
  static inline InterfaceRec* host;
  static inline std::function<void(int, InterfaceRec&)> callback;
};

class JobFiles : public testing::TestWithParam<Job> {};
INSTANTIATE_TEST_SUITE_P(, JobFiles, testing::ValuesIn(kJobs));
void PrintTo(const Job& job, std::ostream* out) { *out << job.name; }

}  // namespace

TEST_P(JobFiles, AMissingTemporaryFolderDoesNotMatter) {
  std::string results[2];
  for (const bool isMissing : {false, true}) {
    Renderer renderer;
    if (!isMissing) renderer.folder.Write("shared/other", "");
    const EngineRun run = renderer.Run(Compose(GetParam(), renderer.folder / "shared"));
    EXPECT_EQ(run.error, "") << run.message;
    EXPECT_FALSE(renderer.folder.HasTemporaryFiles());
    results[isMissing] = renderer.Result("1") + renderer.Result("2");
  }
  EXPECT_FALSE(results[0].empty());
  EXPECT_TRUE(results[0] == results[1]);
}

static void ExpectLastOutput(const EngineRun& run, const std::string& path) {
  EXPECT_EQ(run.error, "") << run.message;
  const auto text = [&](int slot) { return std::string(run.record->infoText[slot - 1].View()); };
  EXPECT_EQ(text(InterfaceRec::kOutputFolder) + text(InterfaceRec::kOutputName), path);
  EXPECT_TRUE(std::filesystem::exists(path));
}

TEST_P(JobFiles, WithoutTheirFolderAreWhereTheStatusTells) {
  Renderer renderer;
  const std::string missing = renderer.folder / "missing";
  const EngineRun run = renderer.Run(Compose(GetParam(), renderer.folder / "", 0, missing));
  ExpectLastOutput(run, renderer.folder / (GetParam().pictures == Pictures::movie ? "1" : "2"));
}

TEST(Panorama, WithoutItsFolderIsWhereTheStatusTells) {
  const TemporaryFolder folder;
  scene_writer::Frame view;
  view.settings.width = view.settings.height = 8;
  ControlFile job;
  job.Init({.output = folder / "missing/all around"});
  for (int i = 0; i < 4; ++i) job.Temp("views", view);
  job.Panorama("views", folder / "missing/all around");
  ExpectLastOutput(test_support::RunEngine(folder, job.Compose()), folder / "all around");
}

TEST_P(JobFiles, MotionBlurLeavesStillPicturesAlone) {
  std::string results[2];
  for (const uint32_t quality : {0u, uint32_t(scene_writer::kMotionBlur)}) {
    Renderer renderer;
    const EngineRun run = renderer.Run(Compose(GetParam(), renderer.folder / "", quality));
    EXPECT_EQ(run.error, "") << run.message;
    results[quality != 0] = renderer.Result("1") + renderer.Result("2");
  }
  EXPECT_FALSE(results[0].empty());
  EXPECT_TRUE(results[0] == results[1]);
}

// Another process renders the same job, with its own output, in the midst of ours.
TEST_P(JobFiles, TwoJobsShareATemporaryFolder) {
  const TemporaryFolder shared;
  const std::string job = Compose(GetParam(), shared.Path());
  Renderer alone;
  alone.Run(job);
  const int turns = Renderer::turns;
  const std::string expected = alone.Result("1") + alone.Result("2");
  ASSERT_FALSE(expected.empty());

  for (int turn = 0; turn < turns; turn += turns / 12 + 1) {
    Renderer ours, theirs;
    int begin[2];
    ASSERT_EQ(pipe(begin), 0);
    const pid_t other = fork();
    if (other == 0) {
      close(begin[1]);
      char signal;
      const bool begins = read(begin[0], &signal, 1) == 1;
      _exit(!begins || !theirs.Run(job).error.empty() || theirs.Result("1") + theirs.Result("2") != expected);
    }
    int status = -1;
    const EngineRun run = ours.Run(job, [&](int now, InterfaceRec&) {
      if (now == turn && write(begin[1], "", 1) == 1) waitpid(other, &status, 0);
    });
    close(begin[0]);
    close(begin[1]);
    if (status < 0) waitpid(other, &status, 0);
    EXPECT_EQ(status, 0) << turn;
    EXPECT_EQ(run.error, "") << turn;
    EXPECT_TRUE(ours.Result("1") + ours.Result("2") == expected) << turn;
    EXPECT_TRUE(shared.Files().empty()) << turn;
  }
}

TEST_P(JobFiles, AStopLeavesWholeFilesAndNoOthers) {
  const Job& job = GetParam();
  Renderer renderer;
  const std::string& temporary = renderer.folder.Path();
  const std::string control = Compose(job, temporary);
  std::vector<std::string> whole = {"yesterday's"};
  ASSERT_EQ(renderer.Run(control).error, "");
  const int turns = Renderer::turns;
  whole.push_back(renderer.folder.Read("2"));
  if (job.codec && job.pictures == Pictures::pict) {  // it is whole before it is compressed
    renderer.Run(Compose({"", Pictures::pict}, temporary));
    whole.push_back(renderer.folder.Read("2"));
  }
  const int lastTurn = turns - 1;  // all is done then
  for (int turn = 0; turn < lastTurn; turn += turns / 50 + 1) {
    renderer.folder.Write("2", "yesterday's");
    const EngineRun run =
        renderer.Run(control, [=](int now, InterfaceRec& host) { host.abort = now >= turn; });
    EXPECT_TRUE(run.aborted);
    EXPECT_TRUE(std::ranges::count(whole, renderer.folder.Read("2"))) << turn;
    EXPECT_FALSE(renderer.folder.HasTemporaryFiles()) << turn;
  }
}
