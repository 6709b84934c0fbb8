#include "engine/runtime/control_input.h"

#include <algorithm>

#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"

namespace engine {

void CtrlLoadDataPool() {
  CtrlReleaseDataPool();
  control.pool = static_cast<uint8_t*>(EngineAlloc(control.poolSize));
  if (!control.pool) return;

  const int64_t position = BfioTell(control.file);
  BfioSeek(control.file, control.poolOffset);
  for (uint64_t done = 0; done < control.poolSize;) {
    const uint64_t count = std::min<uint64_t>(run.settings.blockSize, control.poolSize - done);
    BfioReadBlock(control.file, control.pool + done, count);
    done += count;
    if (!CheckHostCallback()) break;
  }
  BfioSeek(control.file, position);
}

void CtrlReleaseDataPool() {
  EngineFree(control.pool);
  control.pool = nullptr;
}

}  // namespace engine
