#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>

#include "platform/system.h"
#include "tests/support/display.h"

using test_support::Output;

// The next line but the one that comes when it likes.
static std::string ReadNote(std::FILE* program) {
  std::string note;
  for (int each; (each = std::fgetc(program)) != EOF && each != '\n';) note += char(each);
  return note == "progress ended" ? ReadNote(program) : note;
}

TEST(SampleProgram, IsUsedOnADisplay) {
  const test_support::Display display;
  const std::string path = std::filesystem::path(platform::ProgramPath()).parent_path() / "sample_program";
  const std::string command = "ASAN_OPTIONS=detect_leaks=0 timeout 100 '" + path + "'; echo ended with $?";
  std::FILE* const program = popen(command.c_str(), "r");  // the toolkit leaves memory behind
  ASSERT_TRUE(program);
  Output("timeout 100 xdotool search --sync --onlyvisible --name '^Sample$' windowfocus --sync");

  // The name field, and the button that asks.
  Output("xdotool mousemove 195 225 click 1 key A d a mousemove 438 225 click 1 key Return");
  EXPECT_EQ(ReadNote(program), "hello Ada");
  // The window with all controls: a check box, and a tab.
  Output("xdotool mousemove 115 90 click 1 key Up Up Up Return");
  Output("xdotool mousemove 151 173 click 1 mousemove 411 175 click 1");
  EXPECT_EQ(ReadNote(program), "options off");
  EXPECT_EQ(ReadNote(program), "page 1");
  // The menu opens at once, even before keys that wait: so only now. Its last item quits.
  Output("xdotool mousemove 115 90 click 1 key Up Return");
  EXPECT_EQ(ReadNote(program), "ended with 0");
  pclose(program);
}
