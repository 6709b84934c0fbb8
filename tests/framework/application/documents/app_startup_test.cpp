#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "framework/application/windows/app_state.h"
#include "framework/foundation/pictures/screens.h"
#include "platform/system.h"
#include "tests/support/scripted_application.h"
#include "tests/support/temporary_folder.h"
#include "zavuv/special_folders.h"

namespace {

// Started by the test below.
TEST(AppStartup, DISABLED_Program) {
  test_support::ScriptedApplication app;
  if (GetWin32AppState().GetResourceFile() > 0) {
    app.Run();
    std::puts("ready");
  } else {
    FWEventManager::Instance().Run();  // ends at once
  }
  for (const std::string& alert : app.side->alerts) std::puts(alert.c_str());
}

// What a program says that has a folder of its own.
std::string RunProgram(const char* resourceName, const std::string& resources) {
  const test_support::TemporaryFolder folder;
  folder.Write(resourceName, resources);
  const std::string program = folder / "Version 1.0/Framework";
  std::filesystem::create_directory(folder / "Version 1.0");
  std::filesystem::copy_file(platform::ProgramPath(), program);
  const std::string command =
      "'" + program + "' --gtest_also_run_disabled_tests --gtest_filter=AppStartup.DISABLED_Program";
  FILE* const output = popen(command.c_str(), "r");
  std::string text;
  std::array<char, 256> line;
  while (std::fgets(line.data(), int(line.size()), output)) text += line.data();
  EXPECT_EQ(pclose(output), 0) << text;
  return text;
}

TEST(AppStartup, TakesTheScaleOfTheDesktopUnlessAFontSizeIsChosen) {
  struct DoubledSide : desktop::ScriptedSide {
    double DisplayScale() const override { return 2; }
  };
  using namespace std::string_view_literals;
  const test_support::TemporaryFolder folder;
  const auto run = [&](float expected) {  // which keeps the scale
    Zavuv::FS_Path preferences;
    preferences.SetFromString(folder.Path().c_str());
    Zavuv::FS_RemoveSpecialFolder(Zavuv::kFS_Preferences);
    Zavuv::FS_SetSpecialFolder(Zavuv::kFS_Preferences, preferences);
    desktop::Begin(std::make_unique<DoubledSide>());
    const test_support::PlainApp app;
    std::exit(FWGetDisplayScale() == expected ? 0 : 1);
  };
  EXPECT_EXIT(run(2), testing::ExitedWithCode(0), "");
  folder.Write("MinimumFontSize.prf", "\0\x1B"sv);
  EXPECT_EXIT(run(4), testing::ExitedWithCode(0), "");  // at 96 dots per inch
  folder.Write("MinimumFontSize.prf", "\0\xFF"sv);
  EXPECT_EXIT(run(2), testing::ExitedWithCode(0), "");  // it is damaged
}

TEST(AppStartup, NeedsTheResourceFileBesideTheProgram) {
  std::ifstream file(platform::ProgramPath() + ".rsrc", std::ios::binary);
  const std::string resources((std::istreambuf_iterator<char>(file)), {});
  const struct {
    const char* name;
    std::string resources, answer;
  } cases[] = {
      {"Version 1.0/Framework.rsrc", resources, "ready"},
      {"Version 1.0/Framework.rsrc", "none", "Unable to load application resource file."},
      {"Version 1.rsrc", resources, "Unable to locate application resource file \"Framework.rsrc\"."},
  };
  for (const auto& wanted : cases) {
    const std::string text = RunProgram(wanted.name, wanted.resources);
    EXPECT_NE(text.find("\n" + wanted.answer + "\n"), text.npos) << text;
  }
}

}  // namespace
