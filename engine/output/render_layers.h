#pragma once

namespace engine {

void ReadLayersChunk();  // the render-layer block at the control file's position; nothing when there is none
void LayrFinishFrame();
void LayrEndRun();

}  // namespace engine
