#include <chrono>
#include <map>

#include "tests/engine/pictures/picture_of.h"

// However much a row, a pixel or a sample costs, the engine soon looks whether its host wants a turn. Here
// the host always does, and counts its turns by what the progress box shows.
namespace {

class Interrupts : public PictureOf {
 protected:
  static constexpr int kPixels = 3, kSamples = 64;  // on a side, and on that of a pixel

  // A mirror fills the view, and a light shows in the air before it.
  Interrupts() {
    frame.settings.width = frame.settings.height = kPixels;
    frame.settings.format = k32Bits | SamplesOnASide(6);
    frame.settings.quality = kRayTraced | kTransparency;
    frame.camera.projection.scale = kPixels;
    frame.lights.push_back({.kind = Light::point,
                            .intensity = 0,
                            .placement = At({0, 0, 3}),
                            .volume = VisibleLight{.outerRadius = 2}});
    Add(Square(20, 5, kWhite), Surface{.reflectivity = {99, 99, 99}, .tracesReflections = true});
  }

  std::map<std::string, int> CountTurns(int stopAt) {
    turns.clear();
    turnsLeft = stopAt;
    run = Run(Pictures::png, [](InterfaceRec& record) {
      host = &record;
      record.progressCallback = [] {
        ++turns[std::string(host->progressTitle.View())];
        host->abort = --turnsLeft == 0;
      };
    });
    return turns;
  }

  EngineRun run;
  static inline InterfaceRec* host;
  static inline std::map<std::string, int> turns;
  static inline int turnsLeft;
};

}  // namespace

TEST_F(Interrupts, ComeWithinRowsAndPixels) {
  const std::map<std::string, int> found = CountTurns(0);
  EXPECT_EQ(run.error, "") << run.message;
  const struct {
    const char* title;
    int fewest;
  } cases[] = {{"Hiding Surfaces", kPixels * kSamples},         // rows of the only facet
               {"Shading Glows", kPixels * kPixels},            // pixels
               {"Shading Surfaces", kSamples * kSamples / 4}};  // rays of the first pixel
  for (const auto& [title, fewest] : cases) {
    EXPECT_TRUE(found.contains(title) && found.at(title) >= fewest)
        << title << ": " << (found.contains(title) ? found.at(title) : 0);
  }
}

TEST_F(Interrupts, EndTheRunAtOnce) {
  int all = 0;
  for (const auto& [title, count] : CountTurns(0)) all += count;
  for (const int stop : {all / 4, all / 2, all * 3 / 4}) {
    CountTurns(stop);
    EXPECT_TRUE(run.aborted);
    EXPECT_FALSE(folder.Has("out.png"));
    EXPECT_GE(turnsLeft, -1) << "goes on after turn " << stop;  // the last one shows how the run ended
  }
}

namespace {

// A single sample of a wall, with a lamp before it that may ask for any number of samples itself.
class InterruptsOfLamps : public Interrupts {
 protected:
  InterruptsOfLamps() {
    frame.settings.width = frame.settings.height = 1;
    frame.settings.format = k32Bits | kNoAntialiasing;
    frame.groups.clear();
    Add(Square(20, 5, kWhite), Surface());
    Add(Square(1, 0, kWhite), Surface{.luminosity = 255});
    frame.groups.back().lights = {0};
  }

  std::map<std::string, int> CountTurns(const Light& lamp, int stopAt) {
    frame.lights = {lamp};
    frame.lights[0].kind = Light::point;
    return Interrupts::CountTurns(stopAt);
  }
};

}  // namespace

TEST_F(InterruptsOfLamps, ComeWithinASample) {
  constexpr int kSide = 400, kFewest = 100;
  const struct {
    const char* name;
    Light lamp;
  } cases[] = {
      {"groups", {.area = AreaLight{.samples = kSide * kSide, .source = AreaLight::groups}}},
      {"a rectangle", {.rayShadows = RayShadows(), .area = AreaLight{.samples = kSide * kSide}}},
      {"a ball", {.rayShadows = RayShadows(), .ball = BallLight{.samplesOnASide = kSide}}},
  };
  for (const auto& [name, lamp] : cases) {
    std::map<std::string, int> found = CountTurns(lamp, 0);
    EXPECT_EQ(run.error, "") << run.message;
    EXPECT_GE(found["Shading Surfaces"], kFewest) << name;
    if (lamp.rayShadows) {
      EXPECT_GE(found["Calculating Surfaces"], kFewest) << name << " is made";
    }
  }
}

TEST_F(InterruptsOfLamps, EndASampleAtOnce) {
  using Clock = std::chrono::steady_clock;
  const Clock::time_point start = Clock::now();
  CountTurns(
      {.rayShadows = RayShadows(), .area = AreaLight{.samples = INT32_MAX, .source = AreaLight::groups}},
      10'000);
  EXPECT_TRUE(run.aborted);
  EXPECT_LT(Clock::now() - start, std::chrono::seconds(10));
}
