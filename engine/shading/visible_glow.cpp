#include "engine/shading/visible_glow.h"

#include "engine/lighting/visible_light/visible_light.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"
#include "engine/shading/pixel_fragment.h"
#include "engine/surfaces/projection.h"

namespace engine {

// ---- One view ray ----

// The part of a sample's view ray between two surfaces; without the first it starts at the eye, without the
// second it does not end.
struct RaySegment {
  Point start, end;
};

static RaySegment SegmentBetween(const FacetRec* front, const FacetRec* back, int32_t column, int32_t row) {
  const Projection& projection = frame.camera.projection;
  Point far{double(column), double(row), 1e100};
  if (projection.hasOffsetOrAspect) {
    far.x -= projection.offsetX;
    far.y -= projection.offsetY;
  }
  far.x *= projection.unprojectX;
  far.y *= projection.unprojectY;
  const Point eye = projection.perspective ? Point() : Point{far.x, far.y, 0};
  return {front ? ClcsProjectOnFacetPlane(*front, column, row) : eye,
          back ? ClcsProjectOnFacetPlane(*back, column, row) : far};
}

// ---- Fragments ----

struct GlowFragment {
  uint32_t frontWord = 0, backWord = 0;  // the surfaces that it lies between
  uint32_t color = 0, transmission = 0;
};

static void PackVisibleLight(const VisibleLight& light, GlowFragment& fragment) {
  const uint32_t dither = DrawDither();
  const auto channel = [&](float volume, float glow) {
    return RoundedByte(CodedValue(volume + light.opacity * glow), dither);
  };
  fragment.color = WordOfColor({255, channel(light.volume.red, light.glow.red),
                                channel(light.volume.green, light.glow.green),
                                channel(light.volume.blue, light.glow.blue)});
  const uint8_t passing = RoundedByte(LinearValue(1 - light.opacity), dither);
  fragment.transmission = WordOfColor({255, passing, passing, passing});
}

static GlowFragment GlowAtSample(uint32_t frontWord, uint32_t backWord, int32_t column, int32_t row) {
  GlowFragment fragment{frontWord, backWord};
  const auto facet = [](uint32_t word) { return word ? FacetOfWord(word) : nullptr; };
  const RaySegment ray = SegmentBetween(facet(frontWord), facet(backWord), column, row);
  const VisibleLight light = LightAlongRay(VolumeRay::view, ray.start, ray.end);
  if (light.found) PackVisibleLight(light, fragment);
  return fragment;
}

// The samples of a pixel that show the same surfaces share their glow. The last two are remembered.
class PixelGlow {
 public:
  const GlowFragment& At(uint32_t frontWord, uint32_t backWord, int32_t column, int32_t row) {
    for (const GlowFragment& glow : recent) {
      if (glow.frontWord == frontWord && glow.backWord == backWord) return glow;
    }
    recent[1] = recent[0];
    return recent[0] = GlowAtSample(frontWord, backWord, column, row);
  }

 private:
  static constexpr GlowFragment kNone{kShadedBit, kShadedBit};
  GlowFragment recent[2] = {kNone, kNone};
};

static void AddPixelGlow(BandRec& band, int32_t left, int32_t top, bool firstPass) {
  const int32_t size = frame.settings.raster.samplesPerSide;
  PixelGlow glow;
  for (int32_t row = top; row < top + size; ++row) {
    for (int32_t column = left; column < left + size; ++column) {
      const uint32_t front = firstPass ? 0 : band.previousRows[row][column];
      if (!firstPass && front == 0) continue;
      const GlowFragment& fragment = glow.At(front, band.surfaceRows[row][column],
                                             band.sampleRect.left + column, band.sampleRect.top + row);
      MergePixelFragment(band.colorRows[row][column], band.transmissionRows[row][column], fragment.color,
                         fragment.transmission);
    }
  }
}

void ShadeVisibleGlow(BandRec& band, bool firstPass) {
  const int32_t size = frame.settings.raster.samplesPerSide, height = band.sampleRect.height;
  for (int32_t top = 0; top < height; top += size) {
    for (int32_t left = 0; left < band.sampleRect.width && CheckHostCallback(); left += size)
      AddPixelGlow(band, left, top, firstPass);
    if (!WorkStep2(uint32_t(height), uint32_t(top + size), FrameFacetCount())) return;
  }
}

}  // namespace engine
