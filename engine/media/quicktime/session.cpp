#include "engine/media/quicktime.h"
#include "engine/runtime/error_state.h"

namespace engine {

bool QtutStartQuickTime() { return !errors.AbortFlag; }

}  // namespace engine
