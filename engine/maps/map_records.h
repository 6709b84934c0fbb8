#pragma once

#include <cstdint>

#include "engine/maps/images/map_cache.h"
#include "engine/runtime/math_types.h"
#include "engine/scene/group_records.h"

namespace engine {

enum class MapWrap : uint32_t { none = 0, clamp = 1, repeat = 2, mirror = 3 };

// A cached map as a layer shows it. Pages and palettes are those of the cached map.
struct MapImageRec {
  CachedMapRec* cachedMap = nullptr;
  FileSpec* imageFile = nullptr;  // the two sources, until the image is loaded
  FileSpec* matteFile = nullptr;
  PageDesc* pages[CachedMapRec::kMaximumFaces] = {};
  AlphaColor* palettes[CachedMapRec::kMaximumFaces] = {};
  AlphaColor background;
  Rect imageRect;
  Rect cropRect;                // the part that the layer shows, inside the image once that is loaded
  float width = 0, height = 0;  // of the crop
  float cellFraction = 0;       // 1 / N, N samples on an axis of the filter
  float sampleWeight = 0;       // 1 / N²
  float exactFilterArea = 0;    // 1.5 N²: up to this many texels are averaged one by one
  int32_t frameNumber = 0;
  uint32_t faceCount = 1;
  uint32_t effectCode = 0;
  void* effectData = nullptr;
  uint32_t depthCode = 0;  // 0 until loaded
  uint32_t tilesAcross = 0;
  MapWrap wrapX = MapWrap::none, wrapY = MapWrap::none;
  uint32_t sampleCount = 5;  // N
  bool matted = false;       // colours carry their alpha already
  bool smoothClip = false;
  bool invertAny = false, invertAlpha = false, invertColor = false;
  ToneCurveRec* toneCurve = nullptr;
};

enum MapLayerFlag : uint32_t {
  kLayerEnabled = 1u << 0,    // on the facet at hand
  kLayerProjected = 1u << 1,  // the layer's points are map coordinates already
  kLayerDropped = 1u << 22,
  kLayerDisplaces = 1u << 23,
  kLayerFades = 1u << 24,
  kLayerCubeFaces = 1u << 25,  // the cube's side is chosen for each facet
  kLayerPerVertex = 1u << 26,  // a facet's vertices are always projected
  kLayerBumps = 1u << 27,
  kLayerOverrides = 1u << 28,
  kLayerNeighbors = 1u << 30,  // the neighbours of a sample tell the size of its footprint
  kLayerNoDepthFade = 1u << 31,
};

// The word that says what a map changes, and how.
enum MapTarget : uint32_t {
  kTargetCode = 31,
  kTargetObjectSpace = 1u << 5,  // or else the texture coordinates
  kTargetFacing = 1u << 6,       // only facets that face the map
  kTargetDrivesOpacity = 1u << 7,
  kTargetBlendMode = 15u << 8,
  kTargetLuminance = 1u << 12,
  kTargetAlphaSource = 1u << 13,
  kTargetAlphaWeighted = 1u << 14,
  kTargetBlends = 1u << 15,
};
constexpr int kTargetBlendModeShift = 8;

// Codes in the low bits of the word. The others name a channel of the material each.
enum MapTargetCode : uint32_t {
  kTargetLight = 0,   // of a map that a light projects: the light itself
  kTargetHeight = 1,  // bump and displacement
  kTargetClip = 3,
  kTargetOpacity = 4,
  kTargetSurface = 10,
  kTargetAddedColor = 16,
  kTargetNormal = 27,
  kTargetReflection = 28,
  kTargetMatte = 31,
};

enum MapProjection : int32_t {
  kPlanar = 0,
  kPlanarPerVertex = 1,
  kCylindrical = 2,
  kSpherical = 3,
  kCubic = 4,
  kScreen = 5,
  kPerspective = 6,
  kSphericalDome = 7,
  kAngularDome = 8,
  kCrossDome = 9,
};

// One texture, matte, clip, bump, displacement, video-source or reflection map of a group or light.
struct MapLayerRec : MapListEntry {
  uint32_t flags = 0;              // MapLayerFlag
  uint32_t target = kTargetMatte;  // MapTarget
  uint32_t blend = 0;
  MaterialRec* overrideMaterial = nullptr;
  MapImageRec image;
  Matrix4f transform;      // group space to the layer's frame; of a reflection map from camera space
  Matrix3f frameRotation;  // turns a normal into the layer's frame
  Matrix3f objectFrame, inverseFrame, groupRotation;  // made when the frame is prepared
  Vec3 offset;                                        // u, v, depth; in texels once the image is loaded
  Vec3 scale{1, 1, 1};
  Vec3 fadeExtents;
  float seamHalfPeriod = 0, seamPeriod = 0;  // of u, where the map goes around
  float bumpStrength = 0;
  float midLevel = 0;
  float displacementScale = 0;
  float clipThreshold = 0.5f;
  float filterSize = 1;
  float baseAmount = 1;
  uint32_t channels = 0;  // MaterialChannel
  int32_t matteKind = 1, matteSource = 1;
  int32_t projection = kPlanar;
  int32_t videoSource = 0;  // 0 a file, 1 main alpha or wipe, 2 to 4 effect channels

  // Working values of the facet and the sample at hand.
  int32_t faceProjection = 0;        // the projection, or the cube's side that was chosen
  Vec3 point, neighbor1, neighbor2;  // to the left and above; in the layer's frame, then u, v and depth
  float footprint[2] = {1, 1};       // width and height in texels
  Vec3 tangent{1, 0, 0}, bitangent{0, 1, 0};  // over the surface: where u grows and where v falls
  float minimumFootprint = 1;
  float amount = 1;
};

// Maps and shaders lie on the surface by its texture coordinates, or in the object.
inline bool FollowsTexture(const GroupRec& group, uint32_t target) {
  return group.flags & kGroupHasTextures && !(target & kTargetObjectSpace);
}

}  // namespace engine
