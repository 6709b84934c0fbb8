#pragma once

// The blocks of a frame in the control file, each read at the file's position.
namespace engine {

void CtrlLoadFrame();  // all of them, and the preparation of what they describe

void CtrlReadFrameHeader();  // with the camera
void CtrlReadEnvironment();

}  // namespace engine
