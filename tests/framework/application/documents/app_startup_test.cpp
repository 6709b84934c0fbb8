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

TEST(AppStartup, TakesTheScaleOfTheDesktop) {
  struct DoubledSide : desktop::ScriptedSide {
    double DisplayScale() const override { return 2; }
  };
  const auto run = [] {  // which keeps the scale
    desktop::Begin(std::make_unique<DoubledSide>());
    const test_support::PlainApp app;
    std::exit(FWGetDisplayScale() == 2 ? 0 : 1);
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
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
