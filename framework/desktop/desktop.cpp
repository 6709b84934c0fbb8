#include "framework/desktop/desktop.h"

#include "framework/desktop/silent_side.h"

namespace desktop {

// Stays when the process ends without End(), as it does when a display goes away: its windows still need it.
static std::unique_ptr<Desktop>& Current() {
  static auto& current = *new std::unique_ptr<Desktop>;
  return current;
}

void Begin(std::unique_ptr<NativeSide> native) { Current() = std::make_unique<Desktop>(std::move(native)); }

Desktop& Get() {
  if (!Current()) Begin(MakeSilentSide());
  return *Current();
}

void End() { Current().reset(); }

}  // namespace desktop
