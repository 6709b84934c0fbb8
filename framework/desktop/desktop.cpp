#include "framework/desktop/desktop.h"

#include "framework/desktop/silent_side.h"

namespace desktop {

static std::unique_ptr<Desktop> current;

void Begin(std::unique_ptr<NativeSide> native) { current = std::make_unique<Desktop>(std::move(native)); }

Desktop& Get() {
  if (!current) Begin(MakeSilentSide());
  return *current;
}

void End() { current.reset(); }

}  // namespace desktop
