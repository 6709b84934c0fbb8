#include "engine/shading/sample_result.h"

#include <algorithm>
#include <cmath>

#include "engine/lighting/indirect_light/gi_buffer.h"
#include "engine/raytracing/sample_rays.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/frame_state.h"
#include "engine/shading/effect_rows.h"
#include "engine/shading/illumination.h"
#include "engine/shading/interpolants.h"
#include "engine/shading/layer_samples.h"
#include "engine/shading/material_falloff.h"
#include "engine/shading/pixel_fragment.h"
#include "engine/surfaces/projection.h"

namespace engine {

static void LightSample(ShadingSampleRec& sample) {
  PrepareSampleLighting(sample);
  if (RaytTraceSample(sample)) IlluminateSample(sample);
}

// Only its alpha and its place count.
static void LeaveInTheDark(ShadingSampleRec& sample) {
  PrepareSampleLighting(sample);
  if (SampleTransparency(sample)) sample.alpha = sample.material->alpha;
}

static void ShowWithoutLight(ShadingSampleRec& sample) {
  if (sample.group->flags & kGroupTransparent) {
    if (sample.flags & kFeaturePremultiplied) PremultiplyMaterialOpacity(sample);
    SampleTransparency(sample);
  }
  ShowPlainColor(sample);
}

// Only lit surfaces will ask for the light of their places.
static void NoteInBuffer(const BandRec& band, ShadingSampleRec& sample) {
  if (band.switches.lit) GillStoreSample(sample);
  if (band.group->flags & kGroupTransparencyPass) sample.color = {};  // white would hide what lies behind
}

static uint32_t TransmissionWord(const Color3& passing) {
  if (passing.red <= 0 && passing.green <= 0 && passing.blue <= 0) return kNoTransmission;
  const uint32_t dither = DrawDither();
  return WordOfColor({255, RoundedByte(LinearValue(passing.red), dither),
                      RoundedByte(LinearValue(passing.green), dither),
                      RoundedByte(LinearValue(passing.blue), dither)});
}

// 0 when nothing is drawn.
static uint32_t ColorWord(float alpha, const Color3& color) {
  if (!(alpha > 0)) return 0;
  const uint32_t dither = DrawDither();
  const uint8_t alphaByte = RoundedByte(LinearValue(alpha), dither);
  if (alphaByte == 0) return 0;
  return WordOfColor({alphaByte, RoundedByte(CodedValue(color.red), dither),
                      RoundedByte(CodedValue(color.green), dither),
                      RoundedByte(CodedValue(color.blue), dither)});
}

// Where the surface point was, as the previous frame's camera saw it: when it was behind the near plane, the
// place where it came through. False when the point is behind it still.
static bool ProjectPreviousPoint(const Point& point, Point previous, double& x, double& y) {
  const double near = frame.camera.nearDistance;
  if (previous.z < near) {
    if (point.z < near) return false;
    const double way = (point.z - near) / (point.z - previous.z);
    previous = {point.x - (point.x - previous.x) * way, point.y - (point.y - previous.y) * way, near};
  }
  ClcsProjectPointAlt(previous.x, previous.y, previous.z);
  x = previous.x;
  y = previous.y;
  return true;
}

// The first sample of a pixel that moves far enough speaks for all of it.
static void TrackMotion(BandRec& band, const SurfacePosition& at) {
  const ShadingSampleRec& sample = band.sample;
  const int32_t pixel =
      (sample.sampleColumn - band.sampleRect.left) >> frame.settings.raster.oversamplingShift;
  MotionVector& motion = band.motionRow[pixel];
  const bool isKnown = motion.dx != 0 || motion.dy != 0;
  if (isKnown && !CapturesLayers()) return;

  const FacetInterpolant* position = sampleTables.interpolants + band.interpolantCount - 3;
  const bool affine = (band.facetSample.flags & FacetSampleRec::kAffine) != 0;
  Point previous{Interpolate<double>(position[0], at, affine), Interpolate<double>(position[1], at, affine),
                 Interpolate<double>(position[2], at, affine)};
  if (sample.facet->VertexCount() < 3) {  // the way from the sample
    previous = {sample.point.x + previous.x, sample.point.y + previous.y, sample.point.z + previous.z};
  }
  double x, y;
  if (!ProjectPreviousPoint(sample.point, previous, x, y)) return;
  const float dx = float(x - sample.sampleColumn), dy = float(y - sample.sampleRow);
  KeepForLayers(sample, LayerDesc::kMotion, {1, {dx, dy, 0}});
  if (!isKnown && (std::abs(dx) >= 0.1f || std::abs(dy) >= 0.1f)) {
    motion.dx = dx;
    motion.dy = dy;
  }
}

void FinishSample(BandRec& band, const SurfacePosition& at, bool needsLight) {
  const GroupRec& group = *band.group;
  ShadingSampleRec& sample = band.sample;
  const bool isForBuffer = frame.pass.indirectLight;
  if (needsLight && !isForBuffer) (band.isSampleHidden ? LeaveInTheDark : LightSample)(sample);
  if (!band.switches.lit || isForBuffer) ShowWithoutLight(sample);
  if (isForBuffer) NoteInBuffer(band, sample);
  if (sample.flags & kFeatureFog && !isForBuffer) ApplyFog(sample);
  if (frame.pass.glowGroup != 0) AddLuminousColor(sample);

  band.transmissionWord = kNoTransmission;
  if (group.flags & kGroupTransparent) {
    AddWhatLiesBehind(sample);
    if ((group.flags & kGroupTransparencyPass) && (group.featureFlags & kFeatureRefractsRays) == 0) {
      if (sample.opacity <= 0) {
        band.colorWord = WordOfColor(kOpaqueBlack);
        band.transmissionWord = kFullTransmission;
        return;
      }
      band.transmissionWord = TransmissionWord(sample.transmission);
    }
  }
  if (frame.settings.effectOutput) {
    AddEffectKey(sample);
    AddLivePictures(sample);
  }
  band.colorWord = ColorWord(sample.alpha, sample.color);
  if (band.colorWord == 0) return;
  if (band.motionRow) TrackMotion(band, at);
  if (CapturesLayers()) layerSamples.services->shade(sample);
}

}  // namespace engine
