#pragma once

#include <memory>

#include "framework/desktop/message_queue.h"

namespace desktop {

// What the windows of this process live on.
struct Desktop {
  explicit Desktop(std::unique_ptr<NativeSide> side) : native(std::move(side)) {}

  const std::unique_ptr<NativeSide> native;
  WindowTree windows;
  MessageQueue messages{*native, windows};
};

// A program begins with the native side it wants. Without that, the silent side serves.
void Begin(std::unique_ptr<NativeSide> native);
Desktop& Get();
void End();

}  // namespace desktop
