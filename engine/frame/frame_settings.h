#pragma once

#include <cstdint>

namespace engine {

// As a control file gives them.
struct RenderParameters {
  uint32_t flags = 4;
  uint32_t format = 3;
  uint32_t quality = 0;
  uint32_t width = 640, height = 480;
  uint32_t lowLevel = 0, highLevel = 255;
  float lineWidth = 1;
};
void RfrmFrameDefaults();     // begins a frame
void CtrlReadRenderParams();  // from the control file
void RfrmSetRenderParams(const RenderParameters& parameters);
void RfrmReadGamma();  // builds the frame's gamma tables

}  // namespace engine
