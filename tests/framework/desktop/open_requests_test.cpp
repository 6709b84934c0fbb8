#include "framework/desktop/open_requests.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <atomic>
#include <cstdlib>

#include "tests/support/temporary_folder.h"

namespace desktop {

class OpenRequestsTest : public testing::Test {
 protected:
  void SetUp() override { setenv("XDG_RUNTIME_DIR", folder.Path().c_str(), 1); }
  void TearDown() override { unsetenv("XDG_RUNTIME_DIR"); }

  const test_support::TemporaryFolder folder;
};

TEST_F(OpenRequestsTest, ReachTheFirstProgramOfTheName) {
  EXPECT_FALSE(SendRequest("House", kComeToFront));
  folder.Write("House.requests", "left by a program that crashed");
  std::atomic<int32_t> calls = 0;
  auto first = std::make_unique<OpenRequests>("House", [&calls] { ++calls; });
  ASSERT_TRUE(first->IsFirst());
  struct stat status = {};
  stat((folder / "House.requests").c_str(), &status);
  EXPECT_EQ(status.st_mode & 0777, 0600u);

  OpenRequests second("House", [] {});
  EXPECT_FALSE(second.IsFirst());
  EXPECT_TRUE(SendRequest("House", OpenCommand("/tmp/a b).pxq")));
  EXPECT_FALSE(SendRequest("House", std::string(100000, 'x')));
  EXPECT_TRUE(SendRequest("House", kComeToFront));
  EXPECT_FALSE(SendRequest("Garden", kComeToFront));
  EXPECT_EQ(calls, 2);
  EXPECT_EQ(first->Take(), (std::vector<std::string>{"[Open(/tmp/a b).pxq)]", "[Front]"}));
  EXPECT_TRUE(first->Take().empty());

  first.reset();
  EXPECT_FALSE(SendRequest("House", kComeToFront));
  EXPECT_TRUE(OpenRequests("House", [] {}).IsFirst());
}

TEST(OpenCommand, NamesAPath) {
  EXPECT_EQ(PathToOpen(OpenCommand("/a (1).pxq")), "/a (1).pxq");
  EXPECT_EQ(PathToOpen("[OPEN(x)]"), "x");
  EXPECT_EQ(PathToOpen("[open(x)][open(y)]"), "x)][open(y");  // one command each time
  for (const char* wrong :
       {"", "[", "[Open(", "[Open()]", "Open(x)]", "[Open(x)", "[Open(x) ]", "[Print(x)]"}) {
    EXPECT_EQ(PathToOpen(wrong), std::nullopt) << wrong;
  }
}

}  // namespace desktop
