#include <bit>
#include <cmath>
#include <limits>

#include "engine/surfaces/projection.h"
#include "tests/engine/output/sample_band.h"

namespace engine {
namespace {

constexpr float kInfinity = std::numeric_limits<float>::infinity();

class DepthSamples : public SamplingTest {
 protected:
  DepthSamples() { frame.settings.singleSample = true; }

  FacetRef AddPlane(double a, double b, double c) {
    FacetRec facet;
    facet.flags = 2;
    facet.depthPlane[0] = a;
    facet.depthPlane[1] = b;
    facet.depthPlane[2] = c;
    return AddFacet(facet);
  }

  // The depths of a band that starts at column -2 and the given row.
  static std::vector<std::vector<float>> Sampled(const std::vector<std::vector<FacetRef>>& rows, int32_t top,
                                                 bool hasSurfaces = true) {
    SampleBand band(int32_t(rows[0].size()), int32_t(rows.size()));
    OffsetRect(band.band.sampleRect, -2, top);
    band.band.hasSurfaces = hasSurfaces;
    for (size_t i = 0; i < rows.size(); ++i) std::ranges::copy(rows[i], band.colorRows[i]);
    SamplePixels(band.band, nullptr);
    std::vector<std::vector<float>> depths;
    for (const auto& row : band.colors) {
      auto& line = depths.emplace_back();
      for (size_t i = 0; i < rows[0].size(); ++i) line.push_back(std::bit_cast<float>(row[i]));
    }
    return depths;
  }
};

using Depths = std::vector<std::vector<float>>;

TEST_F(DepthSamples, BufferHoldsStoredDepths) {
  const FacetRef slope = AddPlane(0.5, -2, -10), wall = AddPlane(0, 0, -4);
  EXPECT_EQ(Sampled({{slope, slope, slope, wall}, {wall, slope, slope, slope}}, 1),
            (Depths{{-13, -12.5, -12, -4}, {-4, -14.5, -14, -13.5}}));
  EXPECT_EQ(samplingState.minimumDepth, -14.5);
  EXPECT_EQ(samplingState.maximumDepth, 0);

  // The range goes on in the next band, until something in a band is empty.
  samplingState.maximumDepth = -kInfinity;
  Sampled({{slope, slope}}, 3);
  EXPECT_EQ(samplingState.minimumDepth, -17);
  EXPECT_EQ(samplingState.maximumDepth, -16.5);
  EXPECT_EQ(Sampled({{slope, 0}}, 3), (Depths{{-17, 0}}));
  EXPECT_EQ(samplingState.maximumDepth, 0);
}

TEST_F(DepthSamples, BufferHasARangeWhateverTheOrderOfItsDepths) {
  samplingState.maximumDepth = -kInfinity;
  Sampled({{AddPlane(0, 0, -2), AddPlane(0, 0, -3), AddPlane(0, 0, -4)}}, 0);
  EXPECT_EQ(samplingState.minimumDepth, -4);
  EXPECT_EQ(samplingState.maximumDepth, -2);
}

// Levels that would turn a picture into distances have no meaning for it.
TEST_F(DepthSamples, BufferStaysOneWhateverTheLevels) {
  frame.settings.depthMode = frame.settings.invertedLevels = true;
  EXPECT_EQ(Sampled({{AddPlane(0, 0, -4), 0}}, 0), (Depths{{-4, 0}}));
}

TEST_F(DepthSamples, PictureHoldsDistances) {
  frame.settings.invertedLevels = true;
  const FacetRef wall = AddPlane(0, 0, -0.125), nearer = AddPlane(0, 0, -0.5);
  EXPECT_EQ(Sampled({{wall, 0, nearer}}, 0), (Depths{{8, kInfinity, 2}}));
  EXPECT_EQ(samplingState.minimumDepth, 0);
  EXPECT_EQ(samplingState.maximumDepth, 8);
  frame.camera.projection.perspective = false;
  EXPECT_EQ(Sampled({{wall}}, 0), (Depths{{-0.125}}));
}

// A sphere around the eye is equally far everywhere, whatever the projection.
TEST_F(DepthSamples, PictureHoldsDistancesFromTheEye) {
  frame.settings.invertedLevels = frame.settings.invertedHighLevels = true;
  Projection& projection = frame.camera.projection;
  projection.scale = 50;
  projection.inverseScale = 1 / projection.scale;
  projection.aspect = 1.25;
  projection.inverseAspect = 1 / projection.aspect;
  projection.offsetX = 7;
  projection.offsetY = -3;
  projection.hasOffsetOrAspect = true;
  for (const bool perspective : {true, false}) {
    projection.perspective = perspective;
    Point point{-0.6, 1.2, 3};
    ClcsProjectPoint(point.x, point.y, point.z);
    // The plane passes the point where the sample at column -2 shows it.
    const int32_t row = int32_t(std::lround(point.y));
    projection.offsetX += -2 - point.x;
    projection.offsetY += row - point.y;
    const float distance = Sampled({{AddPlane(0, 0, point.z)}}, row)[0][0];
    EXPECT_NEAR(distance, std::sqrt(0.36 + 1.44 + 9), 1e-5);
  }
}

TEST_F(DepthSamples, BandWithoutSurfacesIsEmpty) {
  samplingState.maximumDepth = 3;
  const std::vector<std::vector<FacetRef>> leftOver = {{123456, 7},
                                                       {8, 9}};  // nothing that refers to a facet
  EXPECT_EQ(Sampled(leftOver, 0, false), (Depths{{0, 0}, {0, 0}}));
  EXPECT_EQ(samplingState.maximumDepth, 0);
  samplingState.maximumDepth = 3;
  frame.settings.invertedLevels = true;
  EXPECT_EQ(Sampled(leftOver, 0, false), (Depths{{kInfinity, kInfinity}, {kInfinity, kInfinity}}));
  EXPECT_EQ(samplingState.maximumDepth, 3);
}

}  // namespace
}  // namespace engine
