#include <gtest/gtest.h>

#include <fstream>
#include <optional>
#include <sstream>

#include "examples/models.h"
#include "examples/shapes.h"
#include "pellix/link/slave_link_block.h"
#include "tests/pellix/program_folder.h"
#include "tests/support/display.h"
#include "tests/support/pages.h"
#include "tests/support/picture.h"
#include "tests/support/process.h"
#include "tests/support/sample_jobs.h"

// The program itself with the real engine, from a copy of its folder.
namespace {

namespace fs = std::filesystem;
using test_support::Eventually;
using test_support::Output;
using test_support::Process;
using namespace scene_writer;

std::string Job(const char* output, uint32_t frameCount = 1, const char* shader = nullptr) {
  scene_writer::Frame frame = test_support::SceneFrame();
  frame.settings.width = frame.settings.height = 240;
  frame.camera.projection.scale = frame.camera.motionProjection.scale = 240;
  if (shader) frame.groups[0].shaders = {{.library = TEST_PLUGINS "/test_shader.shd", .parameters = shader}};
  scene_writer::ControlFile job;
  job.pictures = scene_writer::Pictures::png;
  job.Init({.frameCount = frameCount, .output = output});
  for (uint32_t i = 0; i < frameCount; ++i) job.Main(output, frame);
  job.Quit();
  return job.Compose();
}

// A picture without objects. The plug-in asks a person for them.
std::string JobWithDialog() {
  scene_writer::Frame frame;
  frame.groups = {
      {.geometry = TEST_PLUGINS "/test_dialog.plm", .box = {}, .plugin = scene_writer::GeometryPlugin()}};
  scene_writer::ControlFile job;
  job.pictures = scene_writer::Pictures::png;
  job.Init({.output = "dialog.png"});
  job.Main("dialog.png", frame);
  job.Quit();
  return job.Compose();
}

std::string EndlessJob() { return Job("endless.png", 20000); }

std::string JobWithoutItsGeometry() {
  std::string job = Job("bad.png");
  return job.replace(job.find("cube.geo"), 8, "%s%n.geo");
}

class Program : public testing::Test {
 protected:
  Program() {
    for (const char* file : {"Pellix", "Pellix.rsrc", "libPellixLib.so", "render_control_file"}) {
      fs::copy(fs::path(PROGRAM_FOLDER) / file, folder.Path());
    }
    fs::create_directory(folder / "Zq Sockets");
    fs::copy(TEST_PLUGINS "/test_dialog.rsrc", folder / "Zq Sockets");
    folder.Write("cube.geo", test_support::CubeGeometry());
    Output(folder / "render_control_file " + work.Write("reference.pxq", Job("reference.png")));
    reference = folder.Read("reference.png");
    EXPECT_GT(reference.size(), 1000u);
  }

  // In the folder `work`, where "told" gets all that it writes.
  Process Start(const std::string& arguments = "") const {
    return Process("cd " + work.Path() + " && exec " + folder / "Pellix " + arguments + " >>told 2>&1");
  }

  const ProgramFolder folder;
  const test_support::TemporaryFolder work;
  const test_support::Variable noX{"DISPLAY", std::nullopt}, noWayland{"WAYLAND_DISPLAY", std::nullopt};
  std::string reference;
};

}  // namespace

TEST_F(Program, RendersTheFilesOfItsCommandLineSilently) {
  work.Write("my first.pxq", Job("first.png"));
  work.Write("below/second.pxq", Job("second.png"));
  EXPECT_EQ(Start("'my first.pxq' below/../below/second.pxq").Wait(), 0);
  EXPECT_EQ(work.Files(), (std::map<std::string, std::string>{{"told", ""}}));
  EXPECT_TRUE(folder.Read("first.png") == reference && folder.Read("second.png") == reference);
  EXPECT_TRUE(folder.data.Files().empty());
  EXPECT_EQ(Start().Wait(), 0);

  const std::string own = folder.Write("Pellix.pxq", Job("single.png"));
  EXPECT_EQ(Start(own).Wait(), 0);
  EXPECT_TRUE(folder.Read("single.png") == reference);
  EXPECT_FALSE(folder.Has("Pellix.pxq"));
}

TEST_F(Program, TellsWhatFailedAndRendersTheRest) {
  work.Write("bad.pxq", JobWithoutItsGeometry());
  work.Write("throws.pxq", Job("good.png", 1, "THRO"));
  folder.Write("missing.pxq", Job("namesake.png"));
  work.Write("good.pxq", Job("good.png"));
  EXPECT_EQ(Start("bad.pxq throws.pxq missing.pxq good.pxq").Wait(), 1);

  const std::string told = work.Read("told");
  EXPECT_TRUE(told.starts_with("Pellix Error: ")) << told;
  EXPECT_TRUE(
      told.ends_with("  File: %s%n.geo\nAn OS exception occurred inside Pellix.\n"
                     "Pellix Error: The control file could not be opened.  File: " +
                     work / "missing.pxq\n"))
      << told;
  EXPECT_TRUE(folder.Read("good.png") == reference);
  EXPECT_TRUE(work.Has("bad.pxq") && work.Has("throws.pxq") && !folder.Has("namesake.png"));
  EXPECT_FALSE(folder.HasTemporaryFiles());
}

TEST_F(Program, NamesTheFilesThatItPassesOver) {
  work.Write("JOB.PXQ", Job("upper.png"));
  EXPECT_EQ(Start("JOB.PXQ").Wait(), 0);
  EXPECT_TRUE(folder.Read("upper.png") == reference);

  EXPECT_EQ(Start("job --help").Wait(), 1);
  folder.Write("Pellix.pxq", Job("single.png"));
  work.Write("job.pxq", Job("never.png"));
  EXPECT_EQ(Start("job.pxq").Wait(), 1);
  EXPECT_TRUE(folder.Read("single.png") == reference);
  EXPECT_TRUE(work.Has("job.pxq"));

  const std::string passedOver = "Pellix Error: A file was passed over because ";
  const std::string strange = passedOver + "its name does not end in \".pxq\".  File: ";
  const std::string alone = passedOver + "a \"Pellix.pxq\" beside the program is rendered alone.  File: ";
  EXPECT_EQ(work.Read("told"), strange + "job\n" + strange + "--help\n" + alone + "job.pxq\n");
}

TEST_F(Program, RunsSideBySideWithoutAScreenAndStopsCleanly) {
  work.Write("endless.pxq", EndlessJob());
  work.Write("other.pxq", Job("other.png"));
  Process first = Start("endless.pxq");
  ASSERT_TRUE(Eventually([&] { return folder.Has("endless.png"); }));
  EXPECT_EQ(Start("other.pxq").Wait(), 0);
  EXPECT_TRUE(folder.Read("other.png") == reference);

  EXPECT_EQ(first.Stop(SIGTERM), 1);
  EXPECT_TRUE(work.Has("endless.pxq"));
  EXPECT_FALSE(folder.HasTemporaryFiles());
}

TEST_F(Program, LeavesTheFileBesideItToTheOneThatRendersIt) {
  folder.Write("Pellix.pxq", EndlessJob());
  work.Write("other.pxq", Job("other.png"));
  Process first = Start();
  ASSERT_TRUE(Eventually([&] { return folder.Has("endless.png"); }));
  EXPECT_EQ(Start().Wait(), 0);
  EXPECT_EQ(Start("other.pxq").Wait(), 0);
  EXPECT_TRUE(folder.Read("other.png") == reference);
  EXPECT_EQ(first.Stop(SIGTERM), 1);
  EXPECT_TRUE(folder.Has("Pellix.pxq"));
  EXPECT_EQ(work.Read("told"), "");
}

TEST_F(Program, SaysWhyItCannotStart) {
  const std::string preferences = folder.Write("Preferences/TarvonaSlavePrefs", "damaged");
  EXPECT_EQ(Start().Wait(), 1);
  fs::remove(preferences);
  {
    SlaveLinkBlock slave;
    slave.SetSlaveAttached(true);  // of version 0
    EXPECT_EQ(Start().Wait(), 1);
  }
  fs::remove(folder / "Pellix.rsrc");
  EXPECT_EQ(Start().Wait(), 1);
  EXPECT_EQ(work.Read("told"),
            "Pellix Error: The preferences of Tarvona Slave could not be read.  File: " + preferences +
                "\nError: Incorrect shared memory block format (incompatible Tarvona Slave/Pellix)"
                "\nUnable to locate application resource file \"Pellix.rsrc\".\n");
}

TEST_F(Program, ServesASlaveThroughStopErrorAndCrash) {
  SlaveLinkBlock slave;
  slave.AttachAsSlave();
  const auto commence = [&](const std::string& job) {
    folder.Write("Pellix.pxq", job);
    slave.RequestRender();
  };
  const auto hasStatus = [&] {
    std::string text;
    slave.GetStatusText(text);
    return !text.empty();
  };
  const auto hasError = [&] {
    int32_t number, kind;
    uint32_t module;
    std::string text;
    slave.GetError(number, module, kind, text);
    return text.ends_with("%s%n.geo");
  };

  commence(EndlessJob());
  Process first = Start();
  ASSERT_TRUE(Eventually(hasStatus));
  slave.SetAbortRequest(true);
  ASSERT_TRUE(Eventually([&] { return slave.GetUserAborted(); }));
  EXPECT_FALSE(slave.GetRenderDone());

  commence(JobWithoutItsGeometry());
  ASSERT_TRUE(Eventually(hasError));
  commence(Job("good.png"));
  ASSERT_TRUE(Eventually([&] { return slave.GetRenderDone(); }));
  EXPECT_TRUE(folder.Read("good.png") == reference);

  slave.SetStatusText({});
  commence(EndlessJob());
  ASSERT_TRUE(Eventually(hasStatus));
  first.Stop(SIGKILL);
  commence(Job("after.png"));
  Process second = Start();
  ASSERT_TRUE(Eventually([&] { return slave.GetRenderDone(); }));
  EXPECT_TRUE(folder.Read("after.png") == reference);
  EXPECT_EQ(second.Stop(SIGINT), 0);
  EXPECT_FALSE(slave.IsRendererAttached());
}

TEST_F(Program, TakesTheOKOfAPluginsDialogWithoutAScreen) {
  const test_support::Variable leaks("ASAN_OPTIONS", "detect_leaks=0");  // OpenGL's threads upset the search
  work.Write("dialog.pxq", JobWithDialog());
  EXPECT_EQ(Start("dialog.pxq").Wait(), 0) << work.Read("told");
  EXPECT_EQ(folder.Read("Zq Sockets/told.txt"), "lit ok");
  EXPECT_TRUE(folder.Has("dialog.png"));

  const test_support::Variable noOpenGL("__EGL_VENDOR_LIBRARY_FILENAMES", "none");
  work.Write("dialog.pxq", JobWithDialog());
  EXPECT_EQ(Start("dialog.pxq").Wait(), 0) << work.Read("told");
  EXPECT_EQ(folder.Read("Zq Sockets/told.txt"), "dark ok");
}

// They are compiled and used as a reader of the pages would do it.
TEST_F(Program, LoadsThePluginsThatThePagesShow) {
  fs::create_directory_symlink(test_support::SourceFolder() + "/engine", work / "engine");
  fs::create_directory(work / "build");
  fs::create_directory_symlink(folder.Path(), work / "build/bin");
  fs::create_directory(folder / "Zq Shaders");
  for (const char* page : {"plugins/README.md", "pellix/host/README.md"}) {
    const std::vector<std::string> sources = test_support::ExamplesIn(page, "cpp"),
                                   commands = test_support::ExamplesIn(page, "sh");
    ASSERT_FALSE(commands.empty());
    for (size_t i = 0; i < commands.size(); ++i) {
      std::istringstream words(commands[i]);
      std::string name;
      while (words >> name && !name.ends_with(".cpp")) {
      }
      work.Write(name, sources.at(i));
      EXPECT_EQ(Output("cd " + work.Path() + " && " + commands[i] + " 2>&1"), "");
    }
  }

  Models models("scene.geo");
  models.Add(shapes::Block({2, 2, 2}, {0, 0, 255}), {.specular = {}}, At({-1.5, 0, 6})).shaders = {
      {.library = {folder / "Zq Shaders/rings.shd", FileName::shader}}};
  for (const char* plugin : {"triangle.plm", "paint.plm"}) {
    models.groups.push_back({.geometry = {folder / "Zq Sockets/" + plugin, FileName::plugin},
                             .placement = At({1.5, -1, 5}),
                             .plugin = GeometryPlugin()});
  }
  Frame frame = StillFrame({}, 1, 100, 100);
  frame.lights = {{}};
  frame.groups = models.groups;
  work.Write("scene.geo", models.Geometry());
  work.Write("scene.pxq", JobOf("scene.png", frame).Compose(work.Path()));
  EXPECT_EQ(Start("scene.pxq").Wait(), 0) << work.Read("told");
  const test_support::Picture picture = test_support::ReadPng(work / "scene.png");
  ASSERT_EQ(picture.width, 100);
  EXPECT_GT(picture.At(80, 50).green, 250);  // the triangle
  int rings = 0;                             // from the block's middle to its side
  for (int column = 21; column < 38; ++column) {
    rings += (picture.At(column, 50).red > 100) != (picture.At(column - 1, 50).red > 100);
  }
  EXPECT_GE(rings, 3);
}

TEST(Pages, ShowTheFirstSceneAsItIs) {
  std::ifstream file(test_support::SourceFolder() + "/examples/scenes/first_scene.cpp");
  const std::string source{std::istreambuf_iterator(file), {}};
  EXPECT_EQ(test_support::ExamplesIn("examples/README.md", "cpp").at(0), source);
}

TEST_F(Program, ShowsAPluginsDialogOnADisplay) {
  const test_support::Display display;
  const test_support::Variable leaks("ASAN_OPTIONS", "detect_leaks=0");  // the toolkit leaves memory behind
  const auto colorAt = [&display](int32_t h, int32_t v) { return display.Take().At(153 + h, 149 + v); };
  const auto to = [](int32_t h, int32_t v) {
    return " mousemove " + std::to_string(153 + h) + ' ' + std::to_string(149 + v) + ' ';
  };
  work.Write("dialog.pxq", JobWithDialog());
  Process pellix = Start("dialog.pxq");
  const auto showsCube = [&] { return colorAt(225, 197) >> 16 > 100; };
  ASSERT_TRUE(Eventually([&] { return showsCube() && colorAt(29, 58) == 0; }));

  // Each step, and where it shows. A program that is still busy would see the mouse at the next one.
  const struct {
    std::string actions;
    int32_t h, v;
  } steps[] = {
      {to(30, 73) + "click 1", 29, 58},  // the radio button that was on
      {to(18, 14) + "click 1", 29, 73},  // dims the one that is on now
      {to(300, 47) + "click 1 type Ada && xdotool" + to(260, 81) + "click 1", 27, 205},  // one row more
      {to(32, 175) + "click 1", 24, 170},
  };
  for (const auto& [actions, h, v] : steps) {
    const uint32_t before = colorAt(h, v);
    Output("xdotool" + actions);
    ASSERT_TRUE(Eventually([&] { return colorAt(h, v) != before; })) << actions;
  }
  Output("xdotool" + to(225, 197) + "mousedown 1" + to(235, 197) + to(260, 197) + "mouseup 1");
  Output("xdotool" + to(394, 318) + "click 1");
  ASSERT_TRUE(Eventually([&] { return folder.Has("dialog.png"); }));
  EXPECT_EQ(folder.Read("Zq Sockets/told.txt"), "12 10 greeted 20 20 turned lit ok");
  Output("xdotool key ctrl+q");
  EXPECT_EQ(pellix.Wait(), 0);
}

TEST_F(Program, IsUsedOnADisplay) {
  const test_support::Display display;
  const test_support::Variable leaks("ASAN_OPTIONS", "detect_leaks=0");  // the toolkit leaves memory behind
  const auto at = [&](int32_t h, int32_t v) { return display.Take().At(50 + 3 + h, 50 + 25 + v); };
  Process pellix = Start();
  Output("timeout 100 xdotool search --sync --onlyvisible --name '^Brennic Pellix$' windowfocus --sync");
  ASSERT_TRUE(Eventually([&] { return at(5, 5) == 0x326496; }));
  EXPECT_EQ(at(495, 356), 0u);

  // Another start hands its file over, and the preview shows the orange cube.
  work.Write("endless.pxq", EndlessJob());
  EXPECT_EQ(Start("endless.pxq").Wait(), 0);
  EXPECT_TRUE(Eventually([&] { return at(495, 356) >> 16 > (at(495, 356) & 255) + 20; }));

  const uint32_t running = at(256, 45);
  Output("xdotool mousemove 70 40 click 1 key Down Return");
  EXPECT_TRUE(Eventually([&] { return at(256, 45) != running; }));
  Output("xdotool key ctrl+q");
  EXPECT_EQ(pellix.Wait(), 0);
  EXPECT_TRUE(work.Has("endless.pxq"));
  EXPECT_TRUE(folder.data.Has("applications/Pellix.desktop"));
}

TEST_F(Program, EndsWithItsDisplay) {
  std::optional<test_support::Display> display(std::in_place);
  work.Write("endless.pxq", EndlessJob());
  Process pellix = Start("endless.pxq");
  ASSERT_TRUE(Eventually([&] { return folder.Has("endless.png"); }));
  display.reset();
  EXPECT_EQ(pellix.Wait(), 1);
}
