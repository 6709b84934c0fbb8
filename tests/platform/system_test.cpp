#include "platform/system.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

TEST(System, MemoryIsInBytes) {
  EXPECT_GT(platform::AvailableMemory(), 16u << 20);
  EXPECT_LT(platform::AvailableMemory(), platform::PhysicalMemory());
}

TEST(System, ProgramPathIsThisProgram) {
  EXPECT_EQ(std::filesystem::path(platform::ProgramPath()).filename(), "platform_tests");
}

}  // namespace
