#pragma once

namespace engine {

// Effect output is set up by the control file's own block, read at its position, or else by "EFXSettings.txt"
// in the engine folder, when there is one. Both start the effect sink when an output path is given.
void ReadEffectSettings();
void ReadEffectSettingsText();

}  // namespace engine
