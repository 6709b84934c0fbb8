#pragma once

#include <cstdint>
#include <string>

// A strip is named for its image, with its number from the top: "img_2.psd" is the third one of "img.psd".
namespace TarvUtils_II {

bool ParseWholeNumber(const std::string& text,
                      uint32_t& value);  // false when more than a number stands there
bool ParseNumberAfter(const std::string& text, char character, uint32_t& value);  // the last such character

bool IsSameImageStrip(const std::string& a, const std::string& b);  // names without extensions

// Leaves the image's name. One that says no number counts as 0.
void SplitStripName(std::string& name, uint32_t* number);

void ToLowerAscii(std::string& text);

}  // namespace TarvUtils_II
