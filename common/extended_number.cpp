#include "common/extended_number.h"

#include <cmath>
#include <limits>

#include "common/byte_order.h"

constexpr int kSign = 0x8000, kInfinite = 0x7FFF;
constexpr int kBias = 16383 + 63;  // of a mantissa that counts as a whole number

static double Join(uint16_t signAndExponent, uint64_t mantissa) {
  const int exponent = signAndExponent & ~kSign;
  if (exponent == 0 && mantissa == 0) return 0;
  const double magnitude = exponent == kInfinite ? std::numeric_limits<double>::infinity()
                                                 : std::ldexp(double(mantissa), exponent - kBias);
  return signAndExponent & kSign ? -magnitude : magnitude;
}

// Every finite double has an exponent in range. What is no number becomes infinite.
static void Split(double value, uint8_t* signAndExponent, uint8_t* mantissa) {
  const int sign = std::signbit(value) && value != 0 ? kSign : 0;
  int exponent = 0;
  uint64_t bits = 0;
  if (!std::isfinite(value)) {
    exponent = kInfinite;
  } else if (value != 0) {
    bits = uint64_t(std::ldexp(std::frexp(std::fabs(value), &exponent), 64));
    exponent += kBias - 64;
  }
  StoreBigEndian(signAndExponent, uint16_t(sign | exponent));
  StoreBigEndian(mantissa, bits);
}

double FWExtendedToDouble(const uint8_t* bytes) {
  return Join(LoadBigEndian<uint16_t>(bytes), LoadBigEndian<uint64_t>(bytes + 2));
}

void FWDoubleToExtended(double value, uint8_t* bytes) { Split(value, bytes, bytes + 2); }

double FWExtended12ToDouble(const uint8_t* bytes) {
  return Join(LoadBigEndian<uint16_t>(bytes), LoadBigEndian<uint64_t>(bytes + 4));
}

void FWDoubleToExtended12(double value, uint8_t* bytes) {
  Split(value, bytes, bytes + 4);
  StoreBigEndian(bytes + 2, uint16_t(0));
}
