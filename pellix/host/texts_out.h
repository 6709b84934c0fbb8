#pragma once

#include <cstdint>
#include <string_view>

// Texts go out in two calls: the first tells how much room the second one needs.
int32_t StringOutSize(std::string_view text);  // with the 0 at its end

// `size` is the room in the buffer, and becomes what was written. A text that is too long is cut. Null in
// either does nothing.
void CopyStringOut(std::string_view text, char* buffer, int32_t* size);
