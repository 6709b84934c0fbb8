#include "engine/lighting/light_volume_reader.h"

#include <algorithm>
#include <cmath>

#include "common/four_char_code.h"
#include "engine/lighting/visible_light/light_volumes.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/hsv_color.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/control_fields.h"

namespace engine {
namespace {

// Bits of the light's flags that say what a record has.
struct RecordSwitches {
  uint32_t noise, shadows, mixesRgb, adds, noLengthLimit;
};
constexpr RecordSwitches kOfVolume = {1u << 24, 1u << 26, 1u << 28, 1u << 31, 1u << 22};
constexpr RecordSwitches kOfGlow = {1u << 23, 1u << 25, 1u << 27, 0, 1u << 21};

constexpr int32_t kMostSteps = 4096;  // of a ray; a pixel still ends with so many

// ---- Colors ----

// The hue takes the short way from one color to the other, and greys have none of their own.
void JoinHues(LightVolumeRec::Hsv& a, LightVolumeRec::Hsv& b) {
  if (b.saturation == 0) {
    b.hue = a.hue;
  } else if (a.saturation == 0) {
    a.hue = b.hue;
  } else if (std::fabs(a.hue - b.hue) >= 3) {
    (a.hue < b.hue ? a : b).hue += 6;
  }
}

void ReadColors(LightVolumeRec& volume) {
  ReadFields(volume.outerColor, volume.innerColor);
  const auto toHsv = [](const Color3& color) {
    const auto [hue, saturation, value] = RgbToHsv(color);
    return LightVolumeRec::Hsv{hue, saturation, value};
  };
  volume.outerHsv = toHsv(volume.outerColor);
  volume.innerHsv = toHsv(volume.innerColor);
  JoinHues(volume.outerHsv, volume.innerHsv);
}

// ---- Shape ----

void ReadRadii(LightVolumeRec& volume) {
  float a, b;
  ReadFields(a, b);
  volume.outerRadius = std::max(a, b);
  volume.innerRadius = std::min(a, b);
}

// Where the light shows is told by the signs of its exponent and its intensity.
void ReadFalloff(LightVolumeRec& volume) {
  float exponent;
  ReadFields(exponent, volume.intensity);
  if (exponent == 0) {
    volume.flags |= kVolumeRing;
    return;
  }
  if (exponent < 0) {
    volume.flags |= volume.intensity < 0 ? kVolumeEndsAtSurface : kVolumeSpill;
    volume.intensity = std::fabs(volume.intensity);
    exponent = -exponent;
  }
  if (exponent != 1) volume.flags |= kVolumePower;
  if (exponent > 1) volume.flags |= kVolumePowerAbove1;
  volume.exponent = exponent > 1 ? exponent : 1 / exponent;
}

void ReadLengthLimit(LightVolumeRec& volume) {
  float length;
  ReadField(length);
  if (!(length > 0)) return;
  volume.flags |= kVolumeLengthLimit;
  volume.inverseLengthLimit = 1 / length;
  volume.squaredLengthLimit = length * length;
}

// ---- What breaks it up ----

void ReadShadowSteps(const LightRec& light, LightVolumeRec& volume) {
  ReadFields(volume.shadowSteps, volume.shadowExponent);
  volume.shadowSteps = std::min(volume.shadowSteps, uint32_t(kMostSteps));
  if (volume.shadowExponent != 1) volume.flags |= kVolumeShadowPower;
  const bool hasBuffer = frame.settings.shadows && light.flags & kLightShadowBuffer;
  if (hasBuffer && volume.shadowSteps > 0) volume.flags |= kVolumeShadows;
}

void ReadNoise(LightVolumeRec& volume) {
  NoiseTextureRec& noise = volume.noise;
  int32_t linearOctaves;
  ReadFields(noise.flags, noise.gain, noise.threshold, noise.exponent, noise.blend, noise.bandAmplitude,
             noise.amplitude, noise.phase, noise.samplesPerUnit, noise.maximumSamples, noise.smoothOctaves,
             linearOctaves);
  noise.matrix = MatrixProduct(frame.camera.inverseWorld, ReadMatrix4d(control.file));
  noise.octaves = TruncateToInt(double(noise.smoothOctaves) + linearOctaves);
  noise.maximumSamples = std::min(noise.maximumSamples, kMostSteps);
  if (noise.flags != 0 && noise.amplitude > 0 && noise.octaves > 0) volume.flags |= kVolumeNoise;
  FixNoiseTexture(noise);
}

// ---- The record ----

LightVolumeRec* ReadRecord(const LightRec& light, const RecordSwitches& switches) {
  LightVolumeRec volume;
  if (light.flags & switches.mixesRgb) volume.flags |= kVolumeMixesRgb;
  if (light.flags & switches.adds) volume.flags |= kVolumeAdds;
  ReadColors(volume);
  ReadRadii(volume);
  ReadFalloff(volume);
  if (!(light.flags & switches.noLengthLimit)) ReadLengthLimit(volume);
  if (light.flags & switches.shadows) ReadShadowSteps(light, volume);
  if (light.flags & switches.noise) ReadNoise(volume);
  if (errors.AbortFlag || light.flags2 & kLightAmbient) return nullptr;

  auto* stored = EngineNew<LightVolumeRec>();
  if (!stored) {
    ReportOutOfMemory(FourCC("CTRL"), 4, sizeof volume);
    return nullptr;
  }
  *stored = volume;
  return stored;
}

}  // namespace

void ReadLightVolume(LightRec& light) { light.volume = ReadRecord(light, kOfVolume); }
void ReadLightGlow(LightRec& light) { light.glow = ReadRecord(light, kOfGlow); }

void SetConeQuadric(LightRec& light) {
  const double square = double(light.outerCosine) * light.outerCosine;
  const double axis[3] = {light.direction.x, light.direction.y, light.direction.z};
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      light.coneQuadric[row][column] = float(axis[row] * axis[column] - (row == column ? square : 0));
    }
  }
  light.coneNearDistance = float(std::fabs(light.position.z) * 1e-9);
}

}  // namespace engine
