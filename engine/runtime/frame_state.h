#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"

// What holds for one frame: its settings, camera and environment, and what was counted in it. The frame's
// loading and preparation fill it; every other part of the engine reads it.
namespace engine {

// The grid of pixels and samples that is rendered. O is the number of samples on a pixel's side.
struct RasterSettings {
  bool antialiasing = true;       // pixels have several samples
  uint32_t antialiasingKind = 0;  // filter: 1 box, 3 adaptive, all others window
  uint32_t oversamplingShift = 2;
  int32_t samplesPerSide = 4;  // O
  int32_t sampleMask = 3;
  float sampleWeight = 1.0f / 16;  // 1 / O²
  Rect imageRect;                  // in pixels
  Rect sampleRect;  // in samples, centred on the view axis, with a margin when pixels are filtered
};

enum RenderingLevel : uint32_t { kWireframe, kFlatShading, kPhongShading, kPhongWithShadows, kRayTracing };

// From a frame's render parameters.
struct FrameSettings {
  uint32_t imageKind = 4;  // 0 black-and-white lines, 1 depth, 4 to 7 colour
  bool lineMode = false;
  bool depthMode = false;
  bool singleSample = false;
  bool invertedLevels = false;
  bool invertedHighLevels = false;

  uint32_t formatWord = 0;
  uint32_t colorType = 3;  // 1 grey shades, 3 direct colour, 0 and 2 a palette of 256
  uint32_t bitsPerPixel = 32;

  RasterSettings raster;
  int32_t minimumShadingResolution = 4;
  int32_t lowLevel = 0, highLevel = 255, levelRange = 255;
  bool fullRange = true;

  uint32_t renderingLevel = kFlatShading;
  bool textures = false, reflections = false, colorBlending = false, transparencies = false, shadows = false;
  bool fogToAlpha = false, attributeSwitch = false, edgeLines = false;
  bool vectorBlur = false, geometricBlur = false;
  bool dithering = false;
  bool fieldRendering = false, oddField = false, secondField = false;
  bool gradient1 = false, gradient2 = false, sky = false;
  uint32_t transparencyLayerLimit = INT32_MAX;

  bool shadersAllowed = true, bumpMapsAllowed = true, clipMapsAllowed = true;
  bool diffuseFactorsAllowed = true, specularAllowed = true, addedColorAllowed = true,
       translucencyAllowed = true;
  bool rayTracedShadows = false, rayTracedReflections = false, rayTracedRefractions = false;
  bool rayTracedShaders = false, rayTracing = false;
  bool fullShading = false;

  bool effectOutput = false, movieOutput = false, pictOutput = false, pngOutput = false;
  float defaultLineWidth = 0.5f;
};

// What sets one pass over the scene apart from the others that make a picture.
struct RenderPass {
  int32_t glowGroup = 0;       // the group whose glow is rendered, 0 for the scene as it is
  bool indirectLight = false;  // the buffer of global illumination is being filled
  int32_t gatherDepth = 0;     // how many rays that gather indirect light led here
  bool Gathers() const { return gatherDepth > 0; }
};

// One projection of the view onto the samples.
struct Projection {
  bool perspective = true;
  double scale = 1, inverseScale = 1;
  double aspect = 1, inverseAspect = 1;
  double offsetX = 0, offsetY = 0;
  bool hasOffsetOrAspect = false;
  double unprojectX = 1, unprojectY = 1;
  double plainScale = 1;  // as the control file gives it
};

struct Camera {
  Matrix4d world;         // world to camera
  Matrix4d inverseWorld;  // camera to world
  Matrix4d motionWorld;   // world to camera at the previous point in time
  Projection projection;
  Projection motionProjection;
  double nearDistance = 0.1f;
  double nearDepthLimit = -10;  // -1 / near distance
  bool hasClipPlane = false;    // points on one side of z = A x + B y + C are cut away
  double clipA = 0, clipB = 0, clipC = 0;
  bool clipSide = false;          // true: what lies behind the plane is cut away
  double angleFactor = 1;         // turns stored cone angles into radians
  double farthestDepth = 0;       // of any vertex
  double depthTolerance = 1e-10;  // stored depths that differ by less are equal
};

struct Gradient {
  float value = 0;
  Color3 base, difference;
};

struct Environment {
  ColorARGB background;
  uint8_t backgroundGrey = 0;
  uint32_t fogKind = 0;  // 1 linear, 2 exponential, 3 power, 4 circular
  Color3 fogColor;
  float fogStart = 0, fogEnd = 0, fogStartAmount = 0, fogAmountRange = 0, fogInverseLength = 0;
  float fogExponent = 1;
  Gradient gradient[2];
  // A pixel's direction for the gradients: centre and step on the image plane, and the steps' share of up.
  double gradientCenterX = 0, gradientCenterY = 0, gradientStepX = 0, gradientStepY = 0;
  double gradientUpX = 0, gradientUpY = 0;
  Color3 ambient;       // the frame's own
  Color3 ambientTotal;  // summed over the ambient lights
  float refractiveIndex = 1.0003f;
};

// What is counted while groups get their surfaces.
struct SurfaceCounters {
  uint32_t coordinates = 0, elements = 0;
  uint32_t points = 0, lines = 0, triangles = 0, quadrangles = 0;
  uint32_t purgedFacets = 0, xyClippedFacets = 0, zClippedFacets = 0;
  uint32_t activeCoordinates = 0, activeFacets = 0;
  uint32_t reducedResolutionGroups = 0, colorBlendedGroups = 0, transparentGroups = 0;
};

// Shown in the host's statistics.
struct FrameCounters : SurfaceCounters {
  uint32_t groupsMade = 0, groups = 0, inactiveGroups = 0;
  uint32_t complexElements = 0, bentFacets = 0, addedCoordinates = 0, addedFacets = 0;
  uint32_t textures = 0, reflections = 0;
  uint32_t lights = 0, shadowLights = 0, tracedShadowLights = 0, projectedMaps = 0;
  uint32_t hideableFlares = 0;  // that no object hides so far
};

struct FrameState {
  FrameSettings settings;
  RenderPass pass;
  Camera camera;
  Environment environment;
  FrameCounters counters;
  int32_t number = 0;
  double time = 0;             // seconds
  double duration = 1.0 / 30;  // seconds
  double motionFactor = 0.5;   // share of the movement since the previous frame that blurs
  uint32_t motionSampleLimit = 0;
  float sceneGamma = 1, pictureGamma = 1;

  // Samples keep colour and transmission in rows of their own, and surfaces are found layer by layer: for
  // transparent groups, visible light volumes and flares behind objects.
  bool layeredSamples = false;
  bool keepsTransmission = false;  // pixels are put over something that differs from one to the next
  bool visibleVolumes = false;     // lights show in the space that they shine through
  bool needsRayTracer = false;

  bool globalIllumination = false;
};
inline FrameState frame;

// Progress displays count the frame's work in facets.
inline int32_t FrameFacetCount() { return int32_t(frame.counters.activeFacets); }

}  // namespace engine
