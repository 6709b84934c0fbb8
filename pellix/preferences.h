#pragma once

#include <cstdint>

// The one setting of Pellix: the memory that the engine may use, from the next render on. Its file has 12
// bytes: "PPRF", the version and the number.

void LoadPreferences();  // without a sound file, 128 MB
void SavePreferences();  // if they have changed; after a failure the next call tries again

int32_t GetMemoryUsageMB();                // 0: the engine chooses
void SetMemoryUsageMB(int32_t megabytes);  // less than 0 is 0
