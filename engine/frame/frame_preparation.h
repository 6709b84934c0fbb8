#pragma once

namespace engine {

void RfrmPrepareFrame();  // from loaded to ready for its first band

}  // namespace engine
