#include "tests/support/fixtures.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

namespace test_support {

std::string FixturePath(const std::string& name) {
  return std::filesystem::path(__FILE__).parent_path().parent_path() / "fixtures/pictures" / name;
}

std::string FixtureBytes(const std::string& name) {
  std::ifstream file(FixturePath(name), std::ios::binary);
  EXPECT_TRUE(file.is_open()) << name;
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace test_support
