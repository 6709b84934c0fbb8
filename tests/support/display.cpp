#include "tests/support/display.h"

#include <signal.h>

#include <cstdlib>
#include <stdexcept>

#include "common/byte_order.h"

namespace test_support {

Display::Display() {
  const std::string command = "echo $$; exec Xvfb -displayfd 1 -screen 0 1024x768x24 -nolisten tcp -fbdir " +
                              folder.Path() + " 2>/dev/null";
  server = popen(command.c_str(), "r");
  int32_t number;
  if (!server || std::fscanf(server, "%d %d", &process, &number) != 2) throw std::runtime_error("no display");
  setenv("DISPLAY", (":" + std::to_string(number)).c_str(), 1);
}

Display::~Display() {
  kill(process, SIGTERM);
  pclose(server);
}

// The server keeps its screen in a file: a header, whose size comes first, colours of 12 bytes and the rows.
uint32_t Display::Picture::At(int32_t x, int32_t y) const {
  const auto field = [this](size_t index) { return LoadBigEndian<uint32_t>(file.data() + 4 * index); };
  const size_t rows = field(0) + 12 * field(19), rowBytes = field(12);
  uint32_t pixel;
  std::memcpy(&pixel, file.data() + rows + size_t(y) * rowBytes + 4 * size_t(x), 4);
  return pixel & 0xFFFFFF;
}

std::string Output(const std::string& command) {
  std::string output;
  std::FILE* pipe = popen(command.c_str(), "r");
  for (int each; pipe && (each = std::fgetc(pipe)) != EOF;) output += char(each);
  if (pipe) pclose(pipe);
  return output;
}

}  // namespace test_support
