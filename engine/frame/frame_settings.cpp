#include "engine/frame/frame_settings.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/frame/lifetimes.h"
#include "engine/output/pictures/output_choice.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/run_state.h"
#include "engine/scene/control_fields.h"

namespace engine {

void RfrmFrameDefaults() {
  BeginFrameStates();
  RfrmSetRenderParams({});
  RfrmReadGamma();
}

void CtrlReadRenderParams() {
  RenderParameters stored;
  ReadFields(stored.flags, stored.format, stored.quality, stored.width, stored.height, stored.lineWidth,
             stored.lowLevel, stored.highLevel);
  RfrmSetRenderParams(stored);
}

// ---- Render parameters ----

// Which bits of the quality word switch something off, and which switch it on.
enum QualityBit : uint32_t {
  kNoShadows = 1u << 4,
  kTransparencies = 1u << 5,
  kSky = 1u << 6,
  kGradient1 = 1u << 7,
  kOddField = 1u << 8,
  kFields = 1u << 9,
  kFogToColor = 1u << 10,
  kNoReflections = 1u << 11,
  kNoTextures = 1u << 12,
  kGradient2 = 1u << 13,
  kNoColorBlending = 1u << 14,
  kNoAttributeSwitch = 1u << 15,
  kDithering = 1u << 18,
  kGeometricBlur = 1u << 19,
  kVectorBlur = 1u << 20,
  kEdgeLines = 1u << 23,
};
constexpr uint32_t kNoAntialiasing = 1u << 2;  // of the format word

static uint32_t Bits(uint32_t word, int first, int count) { return word >> first & ((1u << count) - 1); }

// Effect data comes as a colour picture of its own size, sampled with the box filter.
static void FitToEffects(RenderParameters& parameters) {
  constexpr uint32_t kKindBits = 7u << 4, kBox = 1u << 3;
  parameters.flags = (parameters.flags & ~15u) | 4;
  parameters.format = (parameters.format & ~kKindBits) | kBox;
  if (!run.effects.active) return;
  parameters.width = run.effects.width;
  parameters.height = run.effects.height;
}

static void SetKind(FrameSettings& settings, const RenderParameters& parameters) {
  settings.imageKind = parameters.flags & 15;
  settings.lineMode = settings.imageKind == 0;
  settings.depthMode = settings.imageKind == 1;
  settings.invertedLevels = parameters.highLevel < parameters.lowLevel;
  settings.invertedHighLevels = settings.invertedLevels && parameters.highLevel >= 128;
  settings.singleSample = settings.depthMode || settings.invertedLevels;
}

static void SetChannels(FrameSettings& settings, uint32_t flags) {
  int bit = 31;  // a set bit switches its part off
  for (bool* allowed : {&settings.shadersAllowed, &settings.bumpMapsAllowed, &settings.clipMapsAllowed,
                        &settings.diffuseFactorsAllowed, &settings.specularAllowed,
                        &settings.addedColorAllowed, &settings.translucencyAllowed}) {
    *allowed = !Bits(flags, bit--, 1);
  }
}

static void SetRayTracing(FrameSettings& settings, uint32_t flags) {
  const EngineSettings& user = run.settings;
  settings.rayTracedShadows = user.rayTracedShadows && !Bits(flags, 24, 1);
  settings.rayTracedReflections = user.rayTracedReflection && !Bits(flags, 23, 1);
  settings.rayTracedRefractions = user.rayTracedRefraction && !Bits(flags, 22, 1);
  settings.rayTracedShaders = user.rayTracedShaders && !Bits(flags, 21, 1);
  settings.rayTracing = settings.rayTracedShadows || settings.rayTracedReflections ||
                        settings.rayTracedRefractions || settings.rayTracedShaders;
}

// Line drawings have no surfaces, and depth pictures need at most to know where one can be seen through.
static void SetPlainQuality(FrameSettings& settings, uint32_t quality) {
  settings.textures = settings.transparencies = settings.fullShading =
      !settings.lineMode && settings.renderingLevel != kWireframe && !(quality & kNoTextures) &&
      (quality & kTransparencies);
  if (!settings.fullShading)
    settings.renderingLevel = std::min<uint32_t>(settings.renderingLevel, kFlatShading);
}

static void SetColorQuality(FrameSettings& settings, const RenderParameters& parameters) {
  const uint32_t quality = parameters.quality, level = settings.renderingLevel;
  settings.raster.antialiasing = !(parameters.format & kNoAntialiasing);
  settings.dithering = quality & kDithering;
  settings.fogToAlpha = !(quality & kFogToColor);
  settings.textures = level != kWireframe && !(quality & kNoTextures);
  settings.reflections = level != kWireframe && !(quality & kNoReflections);
  settings.colorBlending = level != kWireframe && !(quality & kNoColorBlending);
  settings.transparencies = quality & kTransparencies;
  settings.shadows = level >= kPhongWithShadows && !(quality & kNoShadows);
  settings.attributeSwitch = !(quality & kNoAttributeSwitch);
  settings.edgeLines = quality & kEdgeLines;
  const bool effectsTakeBlur = !run.effects.present || run.effects.effectType == 1;
  settings.vectorBlur = (quality & kVectorBlur) && settings.raster.antialiasing && effectsTakeBlur;
  if (level >= kRayTracing) SetRayTracing(settings, parameters.flags);
  settings.fullShading = settings.textures || settings.reflections || settings.colorBlending ||
                         settings.transparencies || settings.vectorBlur || level > kFlatShading;
}

static void SetQuality(FrameSettings& settings, const RenderParameters& parameters) {
  const uint32_t quality = parameters.quality;
  settings.renderingLevel = (quality + 1) & 15;
  settings.raster.antialiasing = false;
  if (settings.lineMode || settings.singleSample) {
    SetPlainQuality(settings, quality);
  } else {
    SetColorQuality(settings, parameters);
  }
  settings.geometricBlur = (quality & kGeometricBlur) || settings.vectorBlur;
  settings.fieldRendering = (quality & kFields) && !settings.depthMode;
  settings.oddField = (quality & kOddField) && !settings.depthMode;
  settings.gradient1 = quality & kGradient1;
  settings.gradient2 = quality & kGradient2;
  settings.sky = quality & kSky;
  const uint32_t layers = Bits(quality, 24, 8);
  if (layers != 0) settings.transparencyLayerLimit = layers;
}

// Stored pictures give their edges in 16 bits with a sign.
static int32_t PictureSide(uint32_t wanted) { return int32_t(std::clamp(wanted, 1u, 32767u)); }

static void SetImage(FrameSettings& settings, const RenderParameters& parameters) {
  int32_t height = PictureSide(parameters.height);
  if (settings.fieldRendering) height = std::min((height + 1) & ~1, 32766);  // a row of each field
  SetRect(settings.raster.imageRect, 0, 0, PictureSide(parameters.width), height);
  settings.defaultLineWidth = settings.lineMode ? 0.5f : parameters.lineWidth / 2;
}

static void SetSampling(FrameSettings& settings, uint32_t format) {
  const uint32_t wanted = Bits(format, 8, 3);
  const uint32_t shift = !settings.raster.antialiasing ? 0 : wanted == 0 ? 2 : std::min(wanted, 6u);
  const int32_t samples = 1 << shift;
  settings.raster.oversamplingShift = shift;
  settings.raster.samplesPerSide = samples;
  settings.raster.sampleMask = samples - 1;
  settings.raster.sampleWeight = 1.0f / float(samples * samples);
  settings.minimumShadingResolution = std::max(samples >> std::min(Bits(format, 11, 3), 6u), 1);
}

// The adaptive filter takes its levels from the frame. At their ends it is one of the plain filters.
static void SetFilter(FrameSettings& settings, const RenderParameters& parameters) {
  constexpr uint32_t kWindow = 0, kBox = 1, kAdaptive = 3;
  settings.lowLevel = 0;
  settings.highLevel = 255;
  settings.raster.antialiasingKind = settings.raster.antialiasing ? Bits(parameters.format, 3, 4) : kWindow;
  if (settings.raster.antialiasingKind == kBox) settings.lowLevel = 255;
  if (settings.raster.antialiasingKind == kAdaptive) {
    settings.lowLevel = int32_t(std::min(parameters.lowLevel, 255u));
    settings.highLevel = int32_t(std::min(parameters.highLevel, 255u));
    if (settings.highLevel == 0) settings.raster.antialiasingKind = kWindow;
    if (settings.lowLevel == 255) settings.raster.antialiasingKind = kBox;
  }
  settings.levelRange = settings.highLevel - settings.lowLevel;
  settings.fullRange = settings.lowLevel == 0 && settings.highLevel == 255;
}

static void SetDepthFormat(FrameSettings& settings) {
  settings.formatWord = settings.colorType = settings.bitsPerPixel = 0;
  settings.fieldRendering = false;
}

static void SetLineFormat(FrameSettings& settings, const RenderParameters& parameters) {
  constexpr uint32_t kFilled = 1u << 1, kEdges = 1u << 2;
  settings.formatWord = parameters.format & 3;
  if (parameters.lineWidth > 0 || !(parameters.format & kFilled)) settings.formatWord |= kEdges;
  settings.bitsPerPixel = 1;
  ChooseOutput(settings, false);
}

static void SetColorFormat(FrameSettings& settings, uint32_t format) {
  constexpr uint32_t kGrey = 1, kDirect = 3;
  uint32_t type = format & 3;
  if (type == kGrey || type == kDirect) {
    const uint32_t depth = Bits(format, 14, 3);
    if (depth != 0) type = depth == 1 ? kGrey : kDirect;
    settings.bitsPerPixel = type == kGrey ? 8 : depth == 2 ? 16 : depth == 3 ? 24 : 32;
  } else {
    settings.bitsPerPixel = 24;  // a later command finds the palette
  }
  settings.formatWord = settings.colorType = type;
  ChooseOutput(settings, WritesEffects());
}

static void SetFormat(FrameSettings& settings, const RenderParameters& parameters) {
  if (settings.singleSample) {
    SetDepthFormat(settings);
  } else if (settings.lineMode) {
    SetLineFormat(settings, parameters);
  } else {
    SetColorFormat(settings, parameters.format);
  }
}

// Centred on the view axis. Filters reach into a margin of one pixel; line drawings compare each sample with
// its right and lower neighbour.
static void SetSampleRect(FrameSettings& settings) {
  const int32_t width = settings.raster.imageRect.width, height = settings.raster.imageRect.height;
  if (settings.raster.antialiasing) {
    const int32_t samples = settings.raster.samplesPerSide;
    const int32_t x = samples + samples * width / 2, y = samples + samples * height / 2;
    SetRect(settings.raster.sampleRect, -x, -y, x, y);
  } else {
    const int32_t margin = settings.lineMode ? 1 : 0;
    SetRect(settings.raster.sampleRect, -(width / 2), -(height / 2), width - width / 2 + margin,
            height - height / 2 + margin);
  }
}

void RfrmSetRenderParams(const RenderParameters& stored) {
  RenderParameters parameters = stored;
  if (WritesEffects()) FitToEffects(parameters);

  FrameSettings& settings = frame.settings = FrameSettings();
  SetKind(settings, parameters);
  SetChannels(settings, parameters.flags);
  SetQuality(settings, parameters);
  SetImage(settings, parameters);
  SetSampling(settings, parameters.format);
  SetFilter(settings, parameters);
  SetFormat(settings, parameters);
  SetSampleRect(settings);
}

// ---- Gamma ----

// From a byte to linear light, on a scale from 0 to 1 and on the one of integers.
static void BuildDecoding(double gamma, float (&fractions)[256], uint32_t (&integers)[256]) {
  for (uint32_t i = 0; i < 256; ++i) {
    const double linear = std::min(std::pow(i / 255.0, gamma), 1.0);
    fractions[i] = float(linear);
    integers[i] = std::max(uint32_t(std::lround(kLinearOne * linear)), i);
  }
}

// From linear light to a scale whose end is a multiple of 255.
static void BuildEncoding(double gamma, uint32_t end, uint32_t (&codes)[4097]) {
  codes[0] = 0;
  std::fill(codes + kLinearOne, std::end(codes), end);
  for (uint32_t i = 1; i < kLinearOne; ++i) {
    const auto code = uint32_t(std::lround(end * std::pow(i / double(kLinearOne), 1 / gamma) + 1));
    codes[i] = std::min({code, i * (end / 255), end});
  }
}

static void BuildConversion(double gamma, uint8_t (&codes)[256]) {
  for (int i = 1; i < 255; ++i) {
    codes[i] = uint8_t(std::min(std::lround(255 * std::pow(i / 255.0, gamma) + 1), 255L));
  }
  codes[0] = 0;
  codes[255] = 255;
}

void RfrmReadGamma() {
  const double sceneGamma = frame.sceneGamma, pictureGamma = frame.pictureGamma;
  FrameSettings& settings = frame.settings;
  const bool inUse = !settings.lineMode;

  GammaTables& gamma = gammaTables = GammaTables();
  gamma.mapGamma = inUse && sceneGamma != 1;
  gamma.outputGamma = inUse && pictureGamma != 1;
  gamma.converts = inUse && sceneGamma != pictureGamma;

  std::ranges::copy(tables.ByteFractionTable, gamma.mapDecode);
  std::ranges::copy(tables.ByteFractionTable, gamma.outputDecode);
  if (gamma.mapGamma) {
    BuildDecoding(sceneGamma, gamma.mapDecode, gamma.mapExpand);
    BuildEncoding(sceneGamma, 255, gamma.mapEncode);
    gamma.logarithmScale = float(sceneGamma / std::numbers::ln10);
  }
  if (gamma.outputGamma) {
    BuildDecoding(pictureGamma, gamma.outputDecode, gamma.SampleToLinear);
    BuildEncoding(pictureGamma, kLinearOne, gamma.SampleFromLinear);
    for (int32_t* level : {&settings.lowLevel, &settings.highLevel, &settings.levelRange}) *level *= 16;
  }
  if (gamma.converts) BuildConversion(sceneGamma / pictureGamma, gamma.conversion);
}

}  // namespace engine
