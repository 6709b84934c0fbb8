#pragma once

// Programs call this first: window layouts then find every control by its name, and alerts look like dialogs.
void FWInstallControls();
