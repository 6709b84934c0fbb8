#pragma once

#include <cstdint>
#include <cstdio>
#include <future>
#include <string>

#include "tests/support/temporary_folder.h"

namespace test_support {

// A screen of its own, on which xdotool plays the person.
class Display {
 public:
  Display();
  ~Display();
  Display(const Display&) = delete;

  // As it is at the moment.
  class Picture {
   public:
    explicit Picture(std::string newFile) : file(std::move(newFile)) {}
    uint32_t At(int32_t x, int32_t y) const;  // 0xRRGGBB

   private:
    const std::string file;
  };
  Picture Take() const { return Picture(folder.Read("Xvfb_screen0")); }

 private:
  const TemporaryFolder folder;
  std::FILE* server = nullptr;
  int32_t process = 0;
};

std::string Output(const std::string& command);
inline std::future<std::string> Begin(const std::string& command) {
  return std::async(std::launch::async, Output, command);
}

}  // namespace test_support
