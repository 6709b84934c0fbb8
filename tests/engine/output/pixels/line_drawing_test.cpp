#include <string>

#include "engine/runtime/color_word.h"
#include "tests/engine/output/sample_band.h"

namespace engine {
namespace {

class LineDrawing : public SamplingTest {
 protected:
  LineDrawing() {
    frame.settings.lineMode = true;
    frame.environment.backgroundGrey = 255;
    PlixBuildDitherMatrix();
    const auto add = [this](uint32_t vertices, uint32_t element, uint8_t grey) {
      FacetRec facet;
      facet.flags = (vertices - 1) | element << kFacetElementShift;
      facet.color = {255, grey, grey, grey};
      return AddFacet(facet);
    };
    words['a'] = add(3, 0, 255);
    words['b'] = add(4, 0, 255);
    words['1'] = add(3, 1, 255);
    words['2'] = add(4, 1, 255);
    words['3'] = add(3, 2, 255);
    words['-'] = add(2, 0, 255);
    words['g'] = add(3, 0, 128);
    words['c'] = WordOfColor({255, 0, 0, 0});
    words['w'] = WordOfColor(kOpaqueWhite);
  }

  // Facets by letter, with a last row and column that are only looked at; answers '#' for black.
  std::vector<std::string> Drawn(const std::vector<std::string>& picture, uint32_t formatWord) {
    frame.settings.formatWord = formatWord;
    SampleBand band(int32_t(picture[0].size()), int32_t(picture.size()));
    OffsetRect(band.band.sampleRect, -3, -5);  // the view's middle is 0
    for (size_t y = 0; y < picture.size(); ++y) {
      for (size_t x = 0; x < picture[y].size(); ++x) band.colors[y][x] = words[uint8_t(picture[y][x])];
    }
    SamplePixels(band.band, nullptr);
    std::vector<std::string> drawn;
    for (size_t y = 0; y + 1 < picture.size(); ++y) {
      auto& line = drawn.emplace_back();
      for (size_t x = 0; x + 1 < picture[y].size(); ++x) {
        const ColorARGB color = ColorOfWord(band.colors[y][x]);
        line += color == kOpaqueBlack ? '#' : color == kOpaqueWhite ? '.' : '?';
      }
    }
    return drawn;
  }

  uint32_t words[256] = {};
};

constexpr uint32_t kPlain = 0, kHalfGrey = 1, kShaded = 2, kErrorSum = 3, kEdges = 4;
using Picture = std::vector<std::string>;

TEST_F(LineDrawing, DrawsLinesAndOutlines) {
  struct Case {
    const char* what;
    Picture picture, expected;
  };
  const Case cases[] = {
      {"a silhouette", {"      ", "  aa  ", "  aa  ", "      "}, {"..##.", ".#.#.", ".###."}},
      {"facets side by side", {"aabb ", "aabb ", "aabb "}, {".#.#", ".#.#"}},
      {"facets of one element", {"1122 ", "1122 ", "1122 "}, {"...#", "...#"}},
      {"two elements", {"1133 ", "1133 "}, {".#.#"}},
      {"lines, which have no outline", {" a-a ", " a-a "}, {"#.##"}},
      {"colours, which count as nothing", {"wwaa", "wwaa"}, {".#."}},
  };
  for (const Case& test : cases) {
    EXPECT_EQ(Drawn(test.picture, kShaded | kEdges), test.expected) << test.what;
  }
  EXPECT_EQ(Drawn({" aa-- ", "      "}, kShaded), (Picture{"...##"}));
  frame.environment.backgroundGrey = 0;
  EXPECT_EQ(Drawn({" aa-- ", "      "}, kPlain), (Picture{"###.."}));
}

TEST_F(LineDrawing, FillsSurfacesWithTheirGrey) {
  EXPECT_EQ(Drawn({"cwa ", "cwa "}, kShaded), (Picture{"#.."}));
  EXPECT_EQ(Drawn({"cca ", "cca "}, kPlain), (Picture{"..."}));

  // Thresholds repeat every eight samples, and let as many samples pass as the grey says.
  const Picture grey = Drawn(Picture(17, std::string(17, 'g')), kShaded);
  int light = 0;
  for (int y = 0; y < 16; ++y) {
    for (int x = 0; x < 16; ++x) {
      light += grey[y][x] == '.';
      EXPECT_EQ(grey[y][x], grey[y % 8][x % 8]);
    }
  }
  EXPECT_EQ(light, 128);
  EXPECT_EQ(Drawn(Picture(17, std::string(17, 'c')), kHalfGrey), grey);
}

TEST_F(LineDrawing, PassesErrorsOnToTheNextBand) {
  EXPECT_EQ(Drawn({"gggg", "gggg"}, kErrorSum), (Picture{"#.#"}));
  EXPECT_EQ(Drawn({"gggg", "gggg"}, kErrorSum), (Picture{".#."}));
}

}  // namespace
}  // namespace engine
