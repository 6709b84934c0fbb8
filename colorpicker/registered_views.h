#pragma once

// Window layouts then find the controls that show colours. To be called beside FWInstallControls().
void FWInstallColorControls();
