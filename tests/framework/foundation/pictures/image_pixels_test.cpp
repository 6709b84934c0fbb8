#include "framework/foundation/pictures/image_pixels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>
#include <vector>

namespace {

int Channel(uint32_t pixel, int shift) { return int(pixel >> shift & 255); }

uint32_t PerChannel(uint32_t s, uint32_t d, int channels, const std::function<int(int, int)>& rule) {
  uint32_t result = 0;
  for (int i = 0; i < channels; ++i) {
    result |= uint32_t(rule(Channel(s, 8 * i), Channel(d, 8 * i))) << 8 * i;
  }
  return result;
}

TEST(ImagePixels, FollowTheirRules) {
  constexpr uint32_t kKey = 0x80FF0001;
  const struct {
    const char* name;
    void (*combine)(const ImageBuffer&, ImageBuffer&);
    std::function<uint32_t(uint32_t, uint32_t)> rule;
  } cases[] = {
      {"copy", CopyImagePixels, [](uint32_t s, uint32_t) { return s; }},
      {"except",
       [](const ImageBuffer& s, ImageBuffer& d) {
         CopyImagePixelsExcept(s, d, {0x80, 0xFF, 0, 1});
       },
       [](uint32_t s, uint32_t d) { return s == kKey ? d : s; }},
      {"except clear", [](const ImageBuffer& s, ImageBuffer& d) { CopyImagePixelsExcept(s, d); },
       [](uint32_t s, uint32_t d) { return s == 0 ? d : s; }},
      {"visible", CopyVisibleImagePixels, [](uint32_t s, uint32_t d) { return Channel(s, 24) ? s : d; }},
      {"blend", BlendImagePixels,
       [](uint32_t s, uint32_t d) {
         const int a = Channel(s, 24);
         if (a == 0 || a == 255) return a ? s : d;
         return PerChannel(s, d, 3, [a](int from, int to) { return (to * (255 - a) + from * a) / 255; });
       }},
      {"add", AddImagePixels,
       [](uint32_t s, uint32_t d) {
         return PerChannel(s, d, 3, [](int from, int to) { return std::min(255, from + to); });
       }},
      {"mix 0", [](const ImageBuffer& s, ImageBuffer& d) { MixImagePixels(s, d, 0); },
       [](uint32_t, uint32_t d) { return d; }},
      {"mix 100", [](const ImageBuffer& s, ImageBuffer& d) { MixImagePixels(s, d, 100); },
       [](uint32_t s, uint32_t d) {
         return PerChannel(s, d, 4, [](int from, int to) { return to + int((from - to) * 100 / 255.0); });
       }},
      {"mix 255", [](const ImageBuffer& s, ImageBuffer& d) { MixImagePixels(s, d, 255); },
       [](uint32_t s, uint32_t) { return s; }},
  };

  // Every alpha meets many colours, among them the extremes.
  ImageBuffer source(FWRect(0, 0, 256, 500)), before(source.GetBounds());
  std::mt19937 random(1);
  for (int32_t y = 0; y < 500; ++y) {
    for (int32_t x = 0; x < 256; ++x) {
      const uint32_t color = y == 0 ? 0 : y == 1 ? 0xFFFFFF : random() & 0xFFFFFF;
      source.Row<uint32_t>(y)[x] = uint32_t(x) << 24 | color;
      before.Row<uint32_t>(y)[x] = y < 4 ? 0u - (random() & 1) : uint32_t(random());
    }
  }
  source.Row<uint32_t>(7)[7] = kKey;

  for (const auto& [name, combine, rule] : cases) {
    SCOPED_TRACE(name);
    ImageBuffer image(before.GetBounds());
    image.CopyPixels(before);
    combine(source, image);
    for (int32_t y = 0; y < 500; ++y) {
      for (int32_t x = 0; x < 256; ++x) {
        const uint32_t s = source.Row<uint32_t>(y)[x], d = before.Row<uint32_t>(y)[x];
        ASSERT_EQ(image.Row<uint32_t>(y)[x], rule(s, d)) << std::hex << s << " on " << d;
      }
    }
  }
}

TEST(ImagePixels, KeepPairsTogetherWhenRectanglesAreCut) {
  ImageBuffer source(FWRect(100, 100, 104, 104));
  for (int32_t i = 0; i < 16; ++i) source.Row<uint32_t>(i / 4)[i % 4] = uint32_t(i + 1);

  const struct {
    FWRect from, to;
    std::vector<uint32_t> expected;  // 3 x 3
  } cases[] = {
      {{100, 100, 102, 102}, {11, 11, 13, 13}, {0, 0, 0, 0, 1, 2, 0, 5, 6}},
      {{99, 100, 102, 102}, {10, 10, 13, 12}, {0, 1, 2, 0, 5, 6, 0, 0, 0}},     // left of the source
      {{102, 103, 106, 106}, {10, 10, 14, 13}, {15, 16, 0, 0, 0, 0, 0, 0, 0}},  // right of it and below
      {{100, 100, 104, 104}, {8, 9, 12, 13}, {7, 8, 0, 11, 12, 0, 15, 16, 0}},  // off the destination
      {{100, 100, 102, 102}, {10, 10, 13, 12}, {0, 0, 0, 0, 0, 0, 0, 0, 0}},    // of different sizes
      {{100, 100, 102, 102}, {500, 10, 502, 12}, {0, 0, 0, 0, 0, 0, 0, 0, 0}},  // nowhere
      {{-32768, 100, 32767, 104}, {-32768, 10, 32767, 14}, {0, 0, 0, 0, 0, 0, 0, 0, 0}},
  };
  for (const auto& [from, to, expected] : cases) {
    ImageBuffer image(FWRect(10, 10, 13, 13));
    CopyImageRect(source, image, from, to);
    const uint32_t* pixels = image.Row<uint32_t>(0);
    EXPECT_EQ(std::vector<uint32_t>(pixels, pixels + 9), expected) << &expected - &cases[0].expected;
  }
}

TEST(ImagePixels, SetAlphaInsideARectangle) {
  ImageBuffer image(FWRect(10, 10, 13, 12));
  image.Fill(FWColor(9, 1, 2, 3));
  SetImageAlphaInRect(image, FWRect(12, 11, 50, 50), 200);
  const uint32_t* pixels = image.Row<uint32_t>(0);
  EXPECT_EQ(std::vector<uint32_t>(pixels, pixels + 6),
            (std::vector<uint32_t>{0x09010203, 0x09010203, 0x09010203, 0x09010203, 0x09010203, 0xC8010203}));
  SetImageAlpha(image, 255);
  EXPECT_TRUE(image.IsOpaque());
}

TEST(ImagePixels, ComeFromMemoryWithItsOwnStride) {
  const uint32_t memory[] = {1, 2, 99, 3, 4, 99};
  ImageBuffer image(FWRect(0, 0, 2, 2));
  CopyMemoryToImage(memory, 12, image);
  const uint32_t* pixels = image.Row<uint32_t>(0);
  EXPECT_EQ(std::vector<uint32_t>(pixels, pixels + 4), (std::vector<uint32_t>{1, 2, 3, 4}));
}

}  // namespace
