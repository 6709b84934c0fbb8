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
