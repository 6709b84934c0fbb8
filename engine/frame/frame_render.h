#pragma once

// One frame, from its block in the control file to the image on disk.
namespace engine {

struct FileSpec;

void CtrlRenderFrame(FileSpec* output);

}  // namespace engine
