#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"
#include "engine/scene/group_records.h"

namespace engine {

struct CachedMapRec;
struct FileSpec;
struct PageDesc;

enum class MapWrap : uint32_t { none = 0, clamp = 1, repeat = 2, mirror = 3 };

struct AlphaColor {
  float alpha = 0, red = 0, green = 0, blue = 0;
};

// An image in the page cache, as a layer shows it.
struct MapImageRec {
  static constexpr int kMaximumFaces = 6;

  CachedMapRec* cachedMap = nullptr;
  FileSpec* imageFile = nullptr;  // the two sources, until the image is loaded
  FileSpec* matteFile = nullptr;
  PageDesc* pages[kMaximumFaces] = {};
  AlphaColor* palettes[kMaximumFaces] = {};  // 256 entries
  AlphaColor background;
  Rect imageRect;
  Rect cropRect;
  float width = 0, height = 0;  // of the crop
  float cellFraction = 0;       // 1 / N, N samples on an axis of the filter
  float sampleWeight = 0;       // 1 / N²
  float exactFilterArea = 0;    // 1.5 N²: up to this many texels are averaged one by one
  uint32_t frameNumber = 0;
  uint32_t faceCount = 1;
  uint32_t effectCode = 0;
  void* effectData = nullptr;
  uint32_t depthCode = 0;
  uint32_t tilesAcross = 0;
  MapWrap wrapX = MapWrap::none, wrapY = MapWrap::none;
  uint32_t sampleCount = 5;  // N
  bool matted = false;       // colours carry their alpha already
  bool smoothClip = false;
  bool invertAny = false, invertAlpha = false, invertColor = false;
  ToneCurveRec* toneCurve = nullptr;
};

enum MapLayerFlag : uint32_t {
  kLayerEnabled = 1u << 0,
  kLayerDropped = 1u << 22,
  kLayerDisplaces = 1u << 23,
  kLayerFades = 1u << 24,
  kLayerCubeFaces = 1u << 25,
  kLayerRound = 1u << 26,
  kLayerBumps = 1u << 27,
  kLayerOverrides = 1u << 28,
  kLayerReflects = 1u << 29,
  kLayerNeighbors = 1u << 30,
  kLayerNoDepthFade = 1u << 31,
};

// One texture, matte, clip, bump, displacement, video-source or reflection map of a group or light.
struct MapLayerRec : MapListEntry {
  uint32_t flags = 0;
  uint32_t blend = 0;
  MaterialRec* overrideMaterial = nullptr;
  MapImageRec image;
  Matrix4f transform;
  Matrix3f frameRotation;
  Matrix3f objectFrame, inverseFrame, groupRotation;
  Vec3 offset;  // u, v, depth
  Vec3 scale{1, 1, 1};
  Vec3 fadeExtents;
  float seamHalfPeriod = 0, seamPeriod = 0;
  float bumpStrength = 0;
  float midLevel = 0;
  float displacementScale = 0;
  float clipThreshold = 0.5f;
  float filterSize = 1;
  float baseAmount = 1;
  uint32_t channels = 0;
  int32_t matteKind = 1, matteSource = 1;
  int32_t projection = 0;
  uint32_t target = 31;
  int32_t videoSource = 0;  // 0 a file, 1 main alpha or wipe, 2 to 4 effect channels

  // Working values of the sample at hand.
  uint32_t faceOwner = 0;
  int32_t faceSlot = 0;
  Vec3 point, neighbor1, neighbor2;
  float footprint[2] = {1, 1};
  Vec3 tangent{1, 0, 0}, bitangent{0, 1, 0};
  float minimumFootprint = 1;
  float amount = 1;
  void* link = nullptr;
};

}  // namespace engine
