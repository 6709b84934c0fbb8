#include <gtest/gtest.h>

#include "examples/models.h"
#include "examples/scene_writer/plugin_settings.h"
#include "pellix/link/slave_link_block.h"
#include "pellix/link/slave_preferences.h"
#include "slave/protocol/rcp_messages.h"
#include "slave/protocol/rtp.h"
#include "tests/pellix/program_folder.h"
#include "tests/slave/protocol/local_listener.h"
#include "tests/support/display.h"
#include "tests/support/process.h"
#include "tests/support/sample_jobs.h"

// The program itself, from a copy of its folder, with the real Pellix beside it. Its master was written by
// the protocol alone and shares no code with it.
namespace {

namespace fs = std::filesystem;
using test_support::Eventually;
using test_support::Output;
using test_support::Process;

constexpr uint32_t kBackground = 0x1E5A5A;

std::string LongJob() {
  constexpr uint32_t kFrames = 5000;
  scene_writer::ControlFile job;
  job.Init({.frameCount = kFrames, .output = "out.png"});
  for (uint32_t i = 0; i < kFrames; ++i) job.Main("out.png", {});
  job.Quit();
  return job.Compose();
}

// A roof that Tessmo cuts for its twist, with a ridge that Edgrel rounds.
void WriteRoof(const test_support::TemporaryFolder& folder, const std::string& programFolder) {
  using namespace scene_writer;
  Mesh roof;
  for (const double side : {-1, 1}) {
    for (const Vector& corner : {Vector{0, 1, -1}, {side, 0, -1}, {side, 0, 1}, {0, 1, 1}}) {
      roof.vertices.push_back(corner);
      roof.normals.push_back(Unit({side, 1, 0}));
    }
    const auto last = uint32_t(roof.vertices.size());
    roof.facets.push_back({{200, 120, 60}, {last - 3, last - 2, last - 1, last}});
  }
  Models models("roof.geo");
  models.Add(roof, {}, {});
  models.Add(roof, {}, {}).shaders = {
      {.library = {programFolder + "/Zq Shaders/Edgrel.shd", FileName::shader},
       .parameters = StoredSettings(EdgrelSettings{.edgeWidth = 0.5f, .color = Color{0, 255, 0}})}};
  Group& tessmo = models.groups[0];
  tessmo.geometry = {programFolder + "/Zq Sockets/Tessmo.plm", FileName::plugin};
  tessmo.plugin = GeometryPlugin{StoredSettings(TessmoSettings{.segmentLength = 0.2f}), 1, 1};
  tessmo.deformation = {
      .regions = {
          {.minimum = {-1, 0, -1}, .maximum = {1, 1, 1}, .deformers = {{.shape = Twist(), .amount = 60}}}}};
  Frame frame = StillFrame(Facing({2, 3, -5}, {0, 0.5, 0}), 2, 128, 128);
  frame.lights = {{}};
  frame.groups = models.groups;
  folder.Write("roof.geo", models.Geometry());
  folder.Write("roof.pxq", JobOf("roof.png", frame).Compose(folder.Path()));
}

class SlaveProgram : public testing::Test {
 protected:
  SlaveProgram() {
    for (const char* file : {"Pellix", "Pellix.rsrc", "libPellixLib.so", "render_control_file",
                             "Tarvona Slave", "Tarvona Slave.rsrc"}) {
      fs::copy(fs::path(PROGRAM_FOLDER) / file, folder.Path());
    }
    SetSlavePort(port);
    work.Write("cube.geo", test_support::CubeGeometry());
    work.Write("cube.pxq", test_support::CubeJob());
  }
  ~SlaveProgram() override { KillPellix(); }  // which would wait for more work

  // In the folder `work`, where "told" gets all that it writes.
  Process Start() const {
    return Process("cd " + work.Path() + " && exec '" + folder / "Tarvona Slave' >>told 2>&1");
  }

  // What the master has to complain about.
  std::string Render(const std::string& job, const std::string& files) const {
    return Output("cd " + work.Path() + " && python3 " +
                  fs::path(__FILE__).replace_filename("master.py").string() + ' ' + std::to_string(port) +
                  ' ' + job + ' ' + files + " 2>&1");
  }

  pid_t FindPellix() const {
    for (const fs::directory_entry& process : fs::directory_iterator("/proc")) {
      std::error_code error;
      if (fs::read_symlink(process.path() / "exe", error) != folder / "Pellix") continue;
      return std::stoi(process.path().filename());
    }
    return -1;
  }
  bool KillPellix() const {
    const pid_t pellix = FindPellix();
    return pellix > 0 && kill(pellix, SIGKILL) == 0;
  }

  const ProgramFolder folder;
  const test_support::TemporaryFolder work;
  const test_support::Variable noX{"DISPLAY", std::nullopt}, noWayland{"WAYLAND_DISPLAY", std::nullopt};
  const uint16_t port = LocalListener().Address().GetPort();
};

TEST_F(SlaveProgram, RendersForAMasterWhateverBecameOfOtherJobs) {
  const std::string reference = [&] {
    folder.Write("cube.geo", test_support::CubeGeometry());
    Output(folder / "render_control_file " + work.Write("reference.pxq", test_support::CubeJob()));
    fs::remove(folder / "cube.geo");
    return folder.Read("out.png");
  }();
  ASSERT_GT(reference.size(), 100u);
  const auto expectPicture = [&](const std::string& job) {
    fs::remove(work / "out.png");
    EXPECT_EQ(Render(job, "cube.pxq out.png cube.geo"), "");
    EXPECT_TRUE(work.Read("out.png") == reference) << job;
  };
  constexpr char kFailed[] = "Request 7 ends with code 12.\n";

  Process slave = Start();
  ASSERT_TRUE(Eventually([&] { return SlaveLinkBlock().IsSlaveAttached(); }));
  SetSlavePort(port + 1);  // for the next start
  expectPicture("first");
  EXPECT_EQ(Render("broken", "cube.pxq out.png"), kFailed);
  expectPicture("second");

  work.Write("long.pxq", LongJob());
  std::future<std::string> killed =
      std::async(std::launch::async, [&] { return Render("long", "long.pxq out.png"); });
  ASSERT_TRUE(Eventually([&] { return folder.Has("10_0_0_7/long/out.png"); }));
  EXPECT_NE(getsid(FindPellix()), getsid(0));  // or Ctrl-C in the slave's terminal would end it
  EXPECT_TRUE(KillPellix());
  EXPECT_EQ(killed.get(), kFailed);
  expectPicture("third");

  std::string blocks(2 * 260240, '\0');
  for (size_t i = 0; i < blocks.size(); ++i) blocks[i] = char(i >> 8 ^ i);
  work.Write("blocks", blocks);
  EXPECT_EQ(Render("fourth", "cube.pxq blocks cube.geo blocks"), "");
  EXPECT_TRUE(work.Read("blocks") == blocks);

  EXPECT_EQ(slave.Stop(SIGTERM), 0);
  const std::string told = work.Read("told");  // of the broken job
  EXPECT_TRUE(told.starts_with("Pellix Error: ") && told.ends_with("cube.geo\n")) << told;
}

// One job through everything, as on another machine than the master's.
TEST_F(SlaveProgram, GivesTheExampleMasterThePictureOfALocalRender) {
  WriteRoof(work, PROGRAM_FOLDER);
  Output(PROGRAM_FOLDER "/render_control_file " + work / "roof.pxq");
  const std::string reference = work.Read("roof.png");
  ASSERT_GT(reference.size(), 100u);
  fs::remove(work / "roof.png");

  for (const char* plugins : {"Zq Sockets", "Zq Shaders"}) {
    fs::copy(fs::path(PROGRAM_FOLDER) / plugins, folder / plugins, fs::copy_options::recursive);
  }
  fs::copy(RENDER_ON_SLAVES, work.Path());
  Process slave = Start();
  ASSERT_TRUE(Eventually([&] { return SlaveLinkBlock().IsSlaveAttached(); }));
  WriteRoof(work, "/another machine");
  EXPECT_EQ(Output("cd " + work.Path() + " && ./render_on_slaves 127.0.0.1:" + std::to_string(port) +
                   " roof.pxq 2>&1"),
            "roof.pxq was rendered by 127.0.0.1:" + std::to_string(port) + '\n');
  EXPECT_TRUE(work.Read("roof.png") == reference);
}

TEST_F(SlaveProgram, SaysWhyItCannotStart) {
  {
    const LocalListener other(port);
    EXPECT_EQ(Start().Wait(), 1);
  }
  {
    Process first = Start();
    ASSERT_TRUE(Eventually([&] { return SlaveLinkBlock().IsSlaveAttached(); }));
    // Far from the first, whose neighbours belong to the tests that run beside this one.
    SetSlavePort(LocalListener(uint16_t(port - 1000)).Address().GetPort());
    EXPECT_EQ(Start().Wait(), 1);
    SetSlavePort(port);
    EXPECT_EQ(first.Stop(SIGTERM), 0);
  }
  {
    SlaveLinkBlock pellix;
    pellix.SetRendererAttached(true);  // of version 0
    EXPECT_EQ(Start().Wait(), 1);
    EXPECT_FALSE(pellix.IsSlaveAttached());
  }
  {
    const fs::path link = folder / "Mem" + std::to_string(13159 + port);
    fs::create_directory(link);
    EXPECT_EQ(Start().Wait(), 1);
    fs::remove(link);
  }
  const std::string preferences = folder.Write("Preferences/TarvonaSlavePrefs", "damaged");
  EXPECT_EQ(Start().Wait(), 1);
  fs::remove(preferences);
  fs::remove(folder / "Tarvona Slave.rsrc");
  EXPECT_EQ(Start().Wait(), 1);
  EXPECT_EQ(work.Read("told"),
            "Tarvona Slave Error: The port " + std::to_string(port) +
                " is already in use.\n"
                "Tarvona Slave Error: Another Tarvona Slave works in this program folder.\n"
                "Error: Incorrect shared memory block format (incompatible Tarvona Slave/Pellix)\n"
                "Tarvona Slave Error: The program folder has no place for what Tarvona Slave shares with "
                "Pellix.\n"
                "Tarvona Slave Error: The preferences could not be read.  File: " +
                preferences + "\nUnable to locate application resource file \"Tarvona Slave.rsrc\".\n");
}

TEST_F(SlaveProgram, ShowsItsMasterAndTakesAnotherPortOnADisplay) {
  const test_support::Display display;
  const test_support::Variable leaks("ASAN_OPTIONS", "detect_leaks=0");  // the toolkit leaves memory behind
  const auto at = [&](int32_t h, int32_t v) { return display.Take().At(50 + 3 + h, 50 + 25 + v); };
  const auto row = [&](int32_t number) {
    const test_support::Display::Picture screen = display.Take();
    std::vector<uint32_t> pixels;
    for (int32_t i = 0; i < 300 * 14; ++i) {
      pixels.push_back(screen.At(53 + i % 300, 75 + 15 + 25 * number + i / 300));
    }
    return pixels;
  };

  Process first = Start();
  ASSERT_TRUE(Eventually([&] { return at(5, 5) == kBackground && row(3) != row(0); }));
  const auto slaveRow = row(0), masterRow = row(1), jobRow = row(2), statusRow = row(3);
  RTP_Client master({0x7F000001, port});
  ByteWriter request;
  RCP_WriteAcquire(request, {0x0A000007, "", "Shot1"});
  RCP_CheckResult(master.Exchange(BytesOf(request.Content())));
  EXPECT_TRUE(Eventually([&] { return row(1) != masterRow && row(2) != jobRow && row(3) != statusRow; }));
  EXPECT_EQ(row(0), slaveRow);

  // Another one on the same port offers to change it, and ends in any case.
  const auto showsDialog = [&] { return at(200, 90) == 0xCCCCCC; };
  Process second = Start();
  ASSERT_TRUE(Eventually(showsDialog));
  Output("xdotool key Escape");
  EXPECT_EQ(second.Wait(), 1);
  EXPECT_TRUE(SlaveLinkBlock().IsSlaveAttached());

  Output("xdotool mousemove 70 40 click 1 key Down Return");
  ASSERT_TRUE(Eventually(showsDialog));
  Output("xdotool type 2048 && xdotool key Return");
  EXPECT_TRUE(Eventually([&] { return GetSlavePort() == 2048; }));
  Output("xdotool key Return");
  EXPECT_EQ(first.Wait(), 0);
}

}  // namespace
