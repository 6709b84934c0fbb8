#pragma once

#include <vector>

#include "common/byte_order.h"
#include "engine/media/picture_import.h"
#include "tests/engine/runtime/engine_files.h"
#include "tests/support/fixtures.h"

// Pictures that other programs have written, all from the same few drawings of 33 × 21 pixels.
class ImportFiles : public EngineFiles {
 protected:
  using Info = bool(engine::FileSpec*, engine::PictureInfo&);
  using Texel = std::vector<uint32_t>;  // its channels in the order of their bytes

  static constexpr int kWidth = 33, kHeight = 21;

  engine::FileSpec* Picture(const std::string& name) {
    return Stored(name, test_support::FixtureBytes(name));
  }
  engine::FileSpec* Stored(const std::string& name, const std::string& bytes) {
    folder.Write(name, bytes);
    return Spec(name);
  }

  // ---- The drawings ----

  // Alpha, red, green, blue in 16 bits; the pictures of 8 bits have the high bytes.
  static Texel Colors(int x, int y) {
    return {x * y * 65535u / 640, x * 65535u / 32, y * 65535u / 20, 65535 - (x + y) * 65535u / 52};
  }
  static Texel HalfCovered(int x, int y) {
    Texel texel = Colors(x, y);
    texel[0] = 0x8080;
    return texel;
  }
  static Texel Greys(int x, int y) {
    const uint32_t grey = (x + y) * 65535u / 52;
    return {Colors(x, y)[0], grey, grey, grey};
  }
  // Twelve colours beside a white edge that is transparent.
  static Texel Palette(int x, int y) {
    if (x < 3) return {0, 0xFFFF, 0xFFFF, 0xFFFF};
    return {0xFFFF, x / 9 * 85 * 257u, y / 7 * 127 * 257u, 51 * 257u};
  }
  static Texel Bits(int x, int y) {
    const uint32_t value = x * y % 3 == 0 ? 0xFFFF : 0;
    return {0xFFFF, value, value, value};
  }
  using Drawing = Texel (*)(int x, int y);

  // What a picture of that depth holds of a drawing.
  static Texel Expected(const engine::PictureInfo& info, Drawing drawing, int x, int y) {
    Texel texel = drawing(x, y);
    if (!info.hasAlpha) texel[0] = 0xFFFF;
    switch (info.depthCode) {
      case 16:
        return {texel[1]};
      case 33:
        return {texel[0], texel[1]};
      case 48:
        return {texel[1], texel[2], texel[3]};
      case 64:
        return texel;
    }
    for (uint32_t& channel : texel) channel >>= 8;
    return texel;
  }

  static void ExpectPixels(const engine::PictureInfo& info, const std::vector<uint8_t>& pixels,
                           Drawing drawing, int tolerance = 0) {
    const uint8_t* at = pixels.data();
    for (int y = 0; y < info.height; ++y) {
      for (int x = 0; x < info.width; ++x) {
        for (const uint32_t expected : Expected(info, drawing, x, y)) {
          const int found = info.depthCode == 32 ? *at : LoadBigEndian<uint16_t>(at);
          ASSERT_NEAR(found, int(expected), tolerance) << x << ", " << y;
          at += info.depthCode == 32 ? 1 : 2;
        }
      }
    }
  }
};
