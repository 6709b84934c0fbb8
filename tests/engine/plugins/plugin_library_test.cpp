#include "engine/plugins/plugin_library.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/runtime/file_spec.h"
#include "tests/support/temporary_folder.h"

using namespace engine;
namespace fs = std::filesystem;

namespace {

constexpr char kPlugin[] = TEST_PLUGINS "/test_geometry.plm", kShader[] = TEST_PLUGINS "/test_shader.shd",
               kOdd[] = TEST_PLUGINS "/test_odd_entries.shd";

int32_t StatusOf(const std::string& path) {
  plugin_protocol::PluginMain entry;
  void* library;
  int32_t status = kPluginLoaded;
  LoadPluginLibrary(path.c_str(), &entry, &library, &status);
  EXPECT_EQ(status == kPluginLoaded, entry && library) << path;
  EXPECT_EQ(status != kPluginLoaded, !entry && !library) << path;
  FreePluginLibrary(&library, &status);
  EXPECT_EQ(library, nullptr);
  return status;
}

int32_t ShaderStatusOf(const char* path) {
  ShaderModule module;
  const int32_t status = LoadShaderLibrary(path, module);
  EXPECT_EQ(FreeShaderLibrary(module), 0);
  return status;
}

class PluginLibrary : public testing::Test {
 protected:
  PluginLibrary() { AnioSetEngineFolder((program / "Pellix").c_str()); }
  ~PluginLibrary() override { AnioResetFolders(); }

  const test_support::TemporaryFolder folder;
  const fs::path program = fs::path(folder.Write("program/Pellix", "")).parent_path(),
                 outside = folder / "outside";
};

}  // namespace

TEST_F(PluginLibrary, BindsWhatALibraryExports) {
  EXPECT_EQ(StatusOf(kPlugin), kPluginLoaded);
  EXPECT_EQ(StatusOf(kOdd), kPluginLoaded);
  EXPECT_EQ(StatusOf(kShader), kPluginWithoutEntry);
  EXPECT_EQ(StatusOf("/missing.plm"), kPluginNotLoaded);
  EXPECT_EQ(ShaderStatusOf(kShader), 0);
  EXPECT_EQ(ShaderStatusOf(kOdd), 0);
  EXPECT_EQ(ShaderStatusOf(kPlugin), -1);
  EXPECT_EQ(ShaderStatusOf("/missing.shd"), -1);
}

TEST_F(PluginLibrary, ComesFromAPluginFolderOrFromOutsideTheProgramFolder) {
  for (const fs::path& place : {program / "Zq Sockets/more", program / "Zq Shaders",
                                program / "Jobs/1/Zq Sockets", program / "Zq Sockets 2", outside}) {
    fs::create_directories(place);
    fs::copy(kPlugin, place / "a.plm");
  }
  fs::copy(kPlugin, program / "a.plm");
  fs::create_symlink("../Jobs/1/Zq Sockets/a.plm", program / "Zq Sockets/link.plm");
  fs::create_symlink("../Jobs/1", program / "Zq Sockets/job");
  fs::create_directory_symlink(program / "Jobs", outside / "jobs");
  fs::create_directory_symlink(program, outside / "same program");

  const struct {
    fs::path library;
    bool loads;
  } kCases[] = {
      {program / "Zq Sockets/more/a.plm", true},
      {program / "Zq Shaders/a.plm", true},
      {program / "Jobs/../Zq Shaders/a.plm", true},
      {outside / "a.plm", true},
      {program / "a.plm", false},
      {program / "Jobs/1/Zq Sockets/a.plm", false},
      {program / "Zq Sockets 2/a.plm", false},
      {program / "Zq Sockets/../Jobs/1/Zq Sockets/a.plm", false},
      {program / "Zq Sockets/link.plm", false},
      {program / "Zq Sockets/job/Zq Sockets/a.plm", false},
      {outside / "jobs/1/Zq Sockets/a.plm", false},
  };
  for (const fs::path& name : {program, outside / "same program"}) {
    AnioSetEngineFolder((name / "Pellix").c_str());
    for (const auto& test : kCases) {
      EXPECT_EQ(StatusOf(test.library), test.loads ? kPluginLoaded : kPluginNotLoaded) << test.library;
    }
  }
}
