#include "engine/scene/packed_color.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace engine {

void PackColorExp(uint8_t* packed, float red, float green, float blue) {
  std::memset(packed, 0, 4);
  const float brightest = std::min(std::max({red, green, blue}), 32767.0f);
  if (!(brightest > 0)) return;
  int exponent;
  std::frexp(brightest, &exponent);
  if (exponent < -15) return;

  const float steps = std::ldexp(512.0f, -exponent);
  packed[0] = uint8_t(exponent + 16);
  const float channels[3] = {red, green, blue};
  for (int i = 0; i < 3; ++i) {
    const int mantissa = channels[i] > 0 ? int(std::min(channels[i], brightest) * steps) : 0;
    packed[0] |= (mantissa >> 8) << (7 - i);
    packed[i + 1] = uint8_t(mantissa);
  }
}

Color3 UnpackColorExp(const uint8_t* packed) {
  if (packed[0] == 0) return {};
  const float step = float(1u << (packed[0] & 31)) * 0x1p-25f;
  const auto channel = [&](int i) {
    const int mantissa = (packed[0] << (i + 1) & 256) | packed[i + 1];
    return step * (float(mantissa) + 0.5f);
  };
  return {channel(0), channel(1), channel(2)};
}

}  // namespace engine
