#pragma once

#include <cstdint>

// The smallest size of text, in points, that a person wants to read. The application enlarges everything
// accordingly as it starts. Without a stored choice the default is used, 9.
void FWReadMinimumFontSize(bool* useDefault, int32_t* size);
void FWWriteMinimumFontSize(bool useDefault, int32_t size);  // as far as it can be stored
void FWResetMinimumFontSize();
