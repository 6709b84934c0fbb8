#pragma once

#include <gtest/gtest.h>

#include <array>

#include "slave/strips/strip_stitching.h"
#include "tests/support/temporary_folder.h"
#include "zavuv/startup.h"

class StripsFixture : public testing::Test {
 protected:
  StripsFixture() {
    std::filesystem::create_directory(folder / "joined");
    target.folder = At("joined");
    target.copyBuffer = buffer;
  }

  Zavuv::FS_Path At(const std::string& name) const {
    Zavuv::FS_Path path;
    path.SetFromString((folder / name).c_str());
    return path;
  }

  bool Join(const std::vector<std::string>& names) {
    std::vector<Zavuv::FS_Path> strips;
    for (const std::string& name : names) strips.push_back(At(name));
    return TarvUtils_II::StitchStrips(strips, target);
  }

  // Empty for success. A failure leaves nothing behind.
  std::string JoinOrWhyNot(const std::vector<std::string>& names) {
    if (Join(names)) return "";
    EXPECT_TRUE(std::filesystem::is_empty(folder / "joined")) << target.message.View();
    return std::string(target.message.View());
  }

  const Zavuv::FS_StartupGuard fileSystem;
  const test_support::TemporaryFolder folder;
  std::array<uint8_t, 7> buffer;
  StitchTarget target;
};
