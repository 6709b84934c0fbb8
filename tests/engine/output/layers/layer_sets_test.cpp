#include <gtest/gtest.h>

#include "common/byte_order.h"
#include "common/four_char_code.h"
#include "tests/support/engine_run.h"
#include "tests/support/sample_jobs.h"

TEST(LayerBlocks, StopTheRunWhenTheyAreDamaged) {
  const test_support::TemporaryFolder folder;
  folder.Write("cube.geo", test_support::CubeGeometry());
  const std::string job = test_support::LayerJob();
  const size_t frame = job.find("layr"), group = job.find("layr", frame + 1);
  ASSERT_NE(group, job.npos);
  const struct {
    const char* what;
    size_t place;
    uint32_t word;
    const char* error;
  } cases[] = {
      {"nothing", frame, FourCC("layr"), ""},
      {"a document that is not named", frame + 8, 99, "ANIO 26"},
      {"a negative count of sets", frame + 12, 0x80000000, "LAYR 22"},
      {"no shader where one should be", job.find("SHAD", frame), FourCC("SHAM"), "LAYR 22"},
      {"a negative count of shaders", job.find("SHAD", frame) - 4, 0xFFFFFFFF, "LAYR 22"},
      {"a group in a negative count of sets", group + 8, 0x80000000, "LAYR 22"},
      {"a group in more sets than the file has", group + 8, 0x7FFFFFFF, "LAYR 22"},
  };
  for (const auto& test : cases) {
    std::string damaged = job;
    StoreBigEndian(&damaged[test.place], test.word);
    EXPECT_EQ(test_support::RunEngine(folder, damaged).error, test.error) << test.what;
  }
}
