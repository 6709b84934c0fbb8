#pragma once

namespace engine {

void RfrmPrepareFrame();  // from loaded to ready for its first band
void RfrmCleanupFrame();

// Lets go of the frame's groups, lights and tables. Their memory goes with the command that asked for the
// frame, so nothing may hold them any longer.
void ForgetScene();

}  // namespace engine
