#pragma once

#include <memory>

#include "framework/desktop/native_side.h"

namespace desktop {

// The display of the machine; where there is none, the silent side.
std::unique_ptr<NativeSide> MakeNativeSide();

}  // namespace desktop
