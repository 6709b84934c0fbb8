#include "framework/desktop/open_requests.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <atomic>
#include <cstdlib>
#include <filesystem>

#include "tests/support/temporary_folder.h"

namespace desktop {

class OpenRequestsTest : public testing::Test {
 protected:
  void SetUp() override { setenv("XDG_RUNTIME_DIR", folder.Path().c_str(), 1); }
  void TearDown() override { unsetenv("XDG_RUNTIME_DIR"); }

  // Where the only program listens.
  std::string Address() const {
    for (const auto& entry : std::filesystem::directory_iterator(folder.Path())) {
      if (entry.is_socket()) return entry.path().filename();
    }
    return "";
  }

  const test_support::TemporaryFolder folder;
};

TEST_F(OpenRequestsTest, ReachTheFirstProgramOfTheFolder) {
  const std::string house = "/" + std::string(300, 'a') + "/House";
  EXPECT_FALSE(SendRequest(house, kComeToFront));
  std::atomic<int32_t> calls = 0;
  auto first = std::make_unique<OpenRequests>(house, [&calls] { ++calls; });
  const std::string address = Address();
  struct stat status = {};
  stat((folder / address).c_str(), &status);
  EXPECT_EQ(status.st_mode & 0777, 0600u);
  first.reset();
  folder.Write(address, "left by a program that crashed");
  first = std::make_unique<OpenRequests>(house, [&calls] { ++calls; });
  ASSERT_TRUE(first->IsFirst());

  OpenRequests second(house, [] {});
  EXPECT_FALSE(second.IsFirst());
  EXPECT_TRUE(SendRequest(house, OpenCommand("/tmp/a b).pxq")));
  EXPECT_FALSE(SendRequest(house, std::string(100000, 'x')));
  EXPECT_TRUE(SendRequest(house, kComeToFront));
  EXPECT_FALSE(SendRequest("/other folder/House", kComeToFront));
  EXPECT_EQ(calls, 2);
  EXPECT_EQ(first->Take(), (std::vector<std::string>{"[Open(/tmp/a b).pxq)]", "[Front]"}));
  EXPECT_TRUE(first->Take().empty());

  first.reset();
  EXPECT_FALSE(SendRequest(house, kComeToFront));
  EXPECT_TRUE(OpenRequests(house, [] {}).IsFirst());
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
