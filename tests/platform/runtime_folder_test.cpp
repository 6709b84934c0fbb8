#include "platform/runtime_folder.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "tests/support/environment.h"
#include "tests/support/temporary_folder.h"

namespace fs = std::filesystem;
using platform::RuntimeFolder;
using test_support::Variable;

TEST(RuntimeFolder, IsThatOfTheLoginOrAPrivateOneThatNobodyElseHasPrepared) {
  const test_support::TemporaryFolder login, temporary;
  const Variable temporaryFiles("TMPDIR", temporary.Path());
  {
    const Variable given("XDG_RUNTIME_DIR", login.Path());
    EXPECT_EQ(RuntimeFolder(), login.Path());
  }
  const Variable gone("XDG_RUNTIME_DIR", login / "gone");
  const fs::path own = RuntimeFolder();
  ASSERT_EQ(own.parent_path(), temporary.Path());
  EXPECT_EQ(fs::status(own).permissions(), fs::perms::owner_all);
  const Variable none("XDG_RUNTIME_DIR", std::nullopt);
  EXPECT_EQ(RuntimeFolder(), own);

  fs::permissions(own, fs::perms::all);
  EXPECT_EQ(RuntimeFolder(), "");
  fs::remove(own);
  fs::create_directory_symlink(login.Path(), own);
  EXPECT_EQ(RuntimeFolder(), "");
}
