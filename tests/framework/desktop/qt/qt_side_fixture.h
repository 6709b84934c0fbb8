#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "framework/desktop/qt/qt_side.h"
#include "tests/support/display.h"

namespace desktop {

// The toolkit and what it loads leave memory behind.
inline bool hasUsedToolkit = false;

using test_support::Begin;
using test_support::Output;

class QtSideTest : public testing::TestWithParam<const char*> {
 protected:
  void SetUp() override {
    hasUsedToolkit = true;
    side->OpenFrame("House", {});
    side->PlaceFrame({100, 80, 500, 380});
    side->ShowFrame(false);
    ReadWhile(Begin("xdotool search --sync --onlyvisible --name House"));
    messages.clear();
  }

  // What comes until the person is done.
  void ReadWhile(std::future<std::string> person) {
    const auto put = [this](Message message) { messages.push_back(std::move(message)); };
    while (person.wait_for(std::chrono::seconds(0)) != std::future_status::ready) side->ReadInput(put, 20);
    for (int32_t i = 0; i < 5; ++i) side->ReadInput(put, 20);
    answer = person.get();
  }

  // Fails when it does not come at all.
  void ReadUntil(const Message& wanted) {
    const auto isWanted = [&wanted](const Message& each) {
      return each.kind == wanted.kind && each.inFrame == wanted.inFrame;
    };
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    while (std::ranges::none_of(messages, isWanted)) {
      ASSERT_LT(std::chrono::steady_clock::now(), end) << "message " << int32_t(wanted.kind);
      side->ReadInput([this](Message message) { messages.push_back(std::move(message)); }, 20);
    }
    messages.clear();
  }

  std::string PlaceInFrame(int32_t x, int32_t y) const {
    const Rect inside = side->FrameInside();
    return std::to_string(inside.left + x) + " " + std::to_string(inside.top + y);
  }

  struct Scale {
    explicit Scale(const char* factor) { setenv("QT_SCALE_FACTOR", factor, 1); }
    ~Scale() { unsetenv("QT_SCALE_FACTOR"); }
  };

  const Scale scale{IsParameterized() ? GetParam() : "1"};
  const test_support::Display display;
  const std::unique_ptr<NativeSide> side = MakeNativeSide();
  std::vector<Message> messages;
  std::string answer;

 private:
  static bool IsParameterized() {
    return testing::UnitTest::GetInstance()->current_test_info()->value_param() != nullptr;
  }
};

}  // namespace desktop
