#include "engine/output/switcher/effect_converters.h"

#include <gtest/gtest.h>

#include <array>
#include <limits>

#include "engine/runtime/frame_state.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/shared_tables.h"

namespace engine {
namespace {

enum Target { toFile, toSink, toColors };

struct Sample {
  uint32_t type;
  Target target;
  ColorARGB color;
  float key;
  std::array<uint8_t, 3> live;  // how much each live picture covers
  int keyA, keyB;
  std::array<int, 3> fill;  // red, green, blue
  std::array<int, 3> masks = {};
  std::array<bool, 3> shown = {};
};

constexpr ColorARGB kBackground = {255, 40, 80, 120};
constexpr ColorARGB kBlack = {255, 0, 0, 0}, kBrown = {255, 100, 50, 20}, kRed = {255, 255, 50, 20};
constexpr std::array<int, 3> kNothing = {0, 0, 0}, kBrownFill = {100, 50, 20}, kRedFill = {255, 50, 20};
constexpr std::array<bool, 3> kFirst = {true}, kSecond = {false, true}, kThird = {false, false, true},
                              kFirstTwo = {true, true}, kAll = {true, true, true};

constexpr ColorARGB WithAlpha(ColorARGB color, uint8_t alpha) {
  color.alpha = alpha;
  return color;
}

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

// Worked out by hand.
const Sample kSamples[] = {
    {0, toFile, WithAlpha(kBrown, 10), 0.5f, {}, 127, 0, kNothing},
    {0, toFile, WithAlpha(kBrown, 200), 0.5f, {}, 200, 0, kNothing},
    {0, toSink, WithAlpha(kBrown, 10), 2, {}, 255, 0, kNothing},
    {0, toFile, WithAlpha(kBrown, 10), -1, {}, 10, 0, kNothing},
    {0, toFile, WithAlpha(kBrown, 10), kNaN, {}, 10, 0, kNothing},

    {1, toFile, WithAlpha(kBrown, 90), 0, {}, 0, 90, kBrownFill},

    {2, toFile, WithAlpha(kBrown, 90), 0, {}, 0, 90, kBrownFill},
    {2, toFile, kBrown, 0.5f, {}, 255, 127, kBrownFill},
    {2, toFile, WithAlpha(kBrown, 51), 0.25f, {}, 79, 51, kBrownFill},
    {2, toFile, WithAlpha(kBrown, 90), 1, {}, 255, 0, kBrownFill},
    {2, toFile, WithAlpha(kBrown, 0), 0.5f, {}, 127, 0, kBrownFill},
    {2, toFile, kBrown, 1e-9f, {}, 255, 255, kBrownFill},

    {3, toFile, kBrown, 0, {77}, 0, 0, kNothing, {77}, kFirst},
    {9, toSink, kBrown, 0, {0}, 0, 0, kNothing},
    {999, toSink, kBrown, 0, {77}, 0, 0, kNothing, {77}, kFirst},

    {4, toFile, kBrown, 0, {0, 50}, 0, 0, kNothing, {0, 50}, kSecond},
    {4, toSink, kBrown, 0, {0, 50}, 0, 0, kNothing, {50, 50}, kFirstTwo},
    {4, toSink, kBrown, 0, {200, 100}, 0, 0, kNothing, {255, 100}, kFirstTwo},

    {5, toFile, kBrown, 0, {100, 50, 255}, 0, 0, kNothing, {100, 50, 255}, kAll},
    {5, toSink, kBrown, 0, {100, 50, 0}, 0, 0, kNothing, {255, 255, 155}, kFirstTwo},
    {5, toSink, kBrown, 0, {0, 50, 0}, 0, 0, kNothing, {0, 255, 205}, kSecond},
    {5, toSink, kBrown, 0, {100, 50, 255}, 0, 0, kNothing, {205, 255, 255}, {false, true, true}},
    {5, toSink, kBrown, 0, {255, 50, 10}, 0, 0, kNothing, {255, 0, 10}, {true, false, true}},
    {5, toSink, kBrown, 0, {60, 20, 30}, 0, 0, kNothing, {60, 255, 30}, kAll},
    {5, toSink, kBrown, 0, {0, 0, 9}, 0, 0, kNothing, {0, 0, 9}, kThird},

    {6, toSink, kBrown, 0, {0}, 0, 255, kBrownFill},
    {6, toSink, kBrown, 0, {200}, 0, 100, {254, 127, 50}, {255}, kFirst},
    {6, toFile, kBrown, 0, {100}, 0, 155, {164, 82, 32}, {255}, kFirst},
    {6, toSink, WithAlpha(kBrown, 128), 0, {64}, 0, 191, {78, 93, 114}, {255}, kFirst},
    {6, toSink, WithAlpha(kBrown, 100), 0, {100}, 0, 155, {65, 131, 197}, {255}, kFirst},
    {6, toSink, kBlack, 0, {255}, 0, 0, kNothing, {255}, kFirst},
    {6, toSink, kBlack, 0, {0}, 0, 255, kNothing},
    {6, toSink, kRed, 0, {200}, 0, 255, kRedFill},
    {6, toColors, WithAlpha(kBrown, 128), 0, {9}, 0, 255, {70, 65, 70}, {255}, kFirst},
    {6, toColors, kBrown, 0, {0}, 0, 255, kBrownFill},

    {7, toSink, kBlack, 0, {60, 40}, 0, 155, kNothing, {153, 255}, kFirstTwo},
    {7, toSink, kBlack, 0, {200, 100}, 0, 0, kNothing, {200, 255}, kFirstTwo},
    {7, toSink, kBlack, 0, {0, 50}, 0, 205, kNothing, {0, 255}, kSecond},
    {7, toFile, kBlack, 0, {50, 0}, 0, 205, kNothing, {255, 0}, kFirst},
    {7, toSink, kRed, 0, {200, 100}, 0, 255, kRedFill},
    {7, toSink, kBlack, 0, {0, 0}, 0, 255, kNothing},
    {7, toColors, WithAlpha(kBrown, 0), 0, {9, 9}, 0, 255, {40, 80, 120}, {255, 255}, kFirstTwo},

    {8, toSink, WithAlpha(kBrown, 0), 0, {99}, 0, 0, kNothing},
    {8, toSink, WithAlpha(kBlack, 200), 0, {50}, 121, 150, kNothing, {255}, kFirst},
    {8, toFile, WithAlpha(kBlack, 200), 0, {50}, 121, 150, kNothing, {121}, kFirst},
    {8, toSink, kBlack, 0, {0}, 0, 255, kNothing},
    {8, toSink, WithAlpha(kBlack, 100), 0, {150}, 100, 0, kNothing, {255}, kFirst},
    {8, toSink, WithAlpha(kRed, 77), 0, {50}, 0, 77, kRedFill},
    {8, toSink, WithAlpha(kBrown, 200), 0, {50}, 121, 150, {132, 66, 26}, {255}, kFirst},
    {8, toFile, WithAlpha(kBrown, 200), 0, {200}, 175, 78, {254, 127, 50}, {175}, kFirst},
    {8, toColors, WithAlpha(kBrown, 200), 0, {9}, 0, 200, kBrownFill, {255}, kFirst},
    {8, toColors, WithAlpha(kBrown, 0), 0, {9}, 0, 0, kNothing},

    {11, toSink, kBrown, 0, {200}, 0, 100, {254, 127, 50}, {255}, kFirst},
    {11, toFile, WithAlpha(kBrown, 100), 0, {50}, 0, 255, {64, 68, 80}, {50}, kFirst},
    {11, toFile, WithAlpha(kBrown, 0), 0, {0}, 0, 255, {40, 80, 120}},
    {11, toColors, WithAlpha(kBrown, 100), 0, {50}, 0, 255, {63, 69, 81}, {255}, kFirst},
};

TEST(EffectConverters, TurnPixelsIntoKeysFillsAndMasks) {
  BuildByteFractionTable();
  frame.environment.background = kBackground;
  for (const Sample& sample : kSamples) {
    SCOPED_TRACE(&sample - kSamples);
    run.effects = {.active = sample.target == toSink,
                   .effectType = sample.type,
                   .coloredMasks = sample.target == toColors};
    RenderedPixel from;
    from.color = sample.color;
    from.key = sample.key;
    for (int i = 0; i < 3; ++i) from.live[i].alpha = sample.live[i];
    EffectPixel to;
    KindOfEffect().convert(from, to);
    EXPECT_EQ(to.keyA, sample.keyA);
    EXPECT_EQ(to.keyB, sample.keyB);
    EXPECT_EQ((std::array<int, 3>{to.fill.red, to.fill.green, to.fill.blue}), sample.fill);
    for (int i = 0; i < 3; ++i) {
      EXPECT_EQ(to.warps[i].mask, sample.masks[i]) << i;
      EXPECT_EQ(to.warps[i].isShown, sample.shown[i]) << i;
    }
  }
  run = RunState();
  frame = FrameState();
}

// No pixel may divide by zero.
TEST(EffectConverters, TakeEveryPixel) {
  constexpr uint8_t kBytes[] = {0, 1, 2, 127, 128, 253, 254, 255};
  for (uint32_t type = 0; type < 12; ++type) {
    for (const Target target : {toFile, toSink, toColors}) {
      run.effects = {.active = target == toSink, .effectType = type, .coloredMasks = target == toColors};
      const EffectKind kind = KindOfEffect();
      for (uint32_t choice = 0; choice < 8 * 8 * 8 * 8 * 8; ++choice) {
        const auto byte = [&](int place) { return kBytes[choice >> (3 * place) & 7]; };
        RenderedPixel from;
        from.color = {byte(0), byte(1), byte(1), 0};
        from.key = float(byte(2)) / 255;
        for (int i = 0; i < 3; ++i) from.live[i].alpha = byte(2 + i);
        EffectPixel to;
        kind.convert(from, to);
        // A key of 255 leaves nothing of the live pictures.
        if (to.keyB == 255 && (type == 6 || type == 7) && target != toColors) {
          ASSERT_FALSE(to.warps[0].isShown || to.warps[1].isShown);
        }
      }
    }
  }
  run = RunState();
}

}  // namespace
}  // namespace engine
