#pragma once

namespace engine {

void LayrFinishFrame();  // lets shaders work on finished layers, and writes the document

}  // namespace engine
