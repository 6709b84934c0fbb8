#pragma once

#include <cstdint>

// The 80-bit numbers of the 68K processors, most significant byte first: the sign, 15 bits of exponent, and
// 64 of mantissa with its integer bit. In memory, and in most files, two bytes of padding follow the
// exponent.

double FWExtendedToDouble(const uint8_t* bytes);  // 10 bytes
void FWDoubleToExtended(double value, uint8_t* bytes);

double FWExtended12ToDouble(const uint8_t* bytes);  // with the padding
void FWDoubleToExtended12(double value, uint8_t* bytes);
