#pragma once

#include "engine/runtime/run_state.h"

// Takes the effect data of a run, line by line, for a video switcher.
namespace engine {

bool EFXSinkBegin(const EFXSettingsRec& settings);
void EFXSinkFinish();
void EFXSinkAbort();

}  // namespace engine
