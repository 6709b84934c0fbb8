#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/runtime/math_types.h"

namespace engine {

struct FacetRec;
struct GroupRec;
struct LightSampleState;
struct MapLayerRec;
struct MaterialRec;

// The media that a ray travels in: pair 0 is the surrounding one, the others are the objects around the ray,
// the oldest first.
struct InsideList {
  static constexpr uint32_t kPairs = 100;
  struct Medium {
    const GroupRec* group = nullptr;
    float refractiveIndex = 1;
  };
  uint32_t count = 0;  // objects, the surrounding medium not counted
  Medium media[kPairs];
};

// What the map that a light projects shows at a sample.
struct LightMapSlot {
  AlphaColor value;
  bool waits = false;                         // to be looked up,
  float x = 0, y = 0, width = 0, height = 0;  // with this footprint
};

// One point of a surface, seen by the camera or by a ray, on its way through everything that decides its
// colour. Positions and directions are in camera space; a left or upper neighbour is one shading block away.
struct ShadingSampleRec {
  Point pixelQuad[4];  // corners of the shading block: centre, up, up-left, left

  // Shader plug-ins read from here on, at fixed offsets up to `sampleRow`.
  Point point;
  Point leftPoint, upPoint;
  Point surfacePoint;  // the sample's own, where `point` is that of its block
  Point bumpLeftPoint, bumpUpPoint;
  Point footprintX, footprintY;  // how far the surface moves to the next column and row
  float eyeDistance = 0;
  Vec3 eye;  // unit vector towards the camera
  Vec3 normal;
  Vec3 baseNormal;  // before any bump
  Vec3 leftNormal, upNormal;
  Vec3 facetNormal;
  Color3 ambientMinimum;
  Color3 ambientLight;
  float alpha = 1;
  Color3 color;
  Color3 transmission;  // how much of what lies behind shows through
  Color3 reflection;
  float reflectionFootprint = 1;
  float opacity = 1;

  float cameraValue = 0;
  float sampleX = 0, sampleY = 0;
  int32_t sampleColumn = 0, sampleRow = 0;
  Rect rasterRect;
  float samplesPerPixel = 1;
  float groupSampling = 1;
  float projection[4] = {};  // scale and centre
  uint32_t perspective = 1;
  Color3 specularSum;
  float environmentIndex = 1;
  float mediumIndex = 1;
  Color3 behind;
  int32_t pixelColumn = 0, pixelRow = 0;
  float fogDistance = 0;
  MaterialRec* material = nullptr;     // the working copy
  ShadingSampleRec* parent = nullptr;  // the sample whose ray led here
  uint8_t* coverageMask = nullptr;
  GroupRec* group = nullptr;
  FacetRec* facet = nullptr;
  uint32_t flags = 0;  // the group's feature flags, changed for the facet and by rays
  uint32_t listWord = 0;
  float specularCutoff = 0;
  float sampleWeight = 1;
  Color3 filterColor{1, 1, 1};
  Color3 diffuseLight{1, 1, 1};
  MapLayerRec* currentLayer = nullptr;
  AlphaColor mapResult;  // of the last lookup
  // How much of the sample the live pictures of an effect cover, and which of their points it shows.
  struct Warp {
    float amount = 0, u = 0, v = 0;
  };
  Warp warp[3];
  float effectKey = 0;
  int32_t firstPass = 1;
  LightSampleState* lightAnswers = nullptr;  // by the numbers of the lights
  LightMapSlot* lightSlots = nullptr;        // results of the maps that lights project
  int32_t lastPixelColumn = INT32_MAX, lastPixelRow = INT32_MAX;
  bool shadersMayAsk = true;  // for light, or what a ray sees
  struct Translucency {
    float sum = 0;
    uint32_t count = 0;
  };
  Translucency* translucency = nullptr;
  float pathLength = 0;  // inside the object, over pathCount segments
  uint32_t pathCount = 0;
  float transmissionScale = 1;
  float rayFactor = 1;  // what the object that the ray came through has left of the light
  Rect bandRect;
  InsideList insideList;   // before the surface
  InsideList crossedList;  // behind it
  float inheritedIndex = 1;
  Color3 photonLight;  // the part of `ambientLight` that photons have brought
  bool hasPhotonLight = false;
  float rayWeight = 1;             // the share that the ray has in the picture: weak ones end
  Color3 rayWeightColor{1, 1, 1};  // the same by colour
};
static_assert(offsetof(ShadingSampleRec, surfacePoint) - offsetof(ShadingSampleRec, point) == 72 &&
              offsetof(ShadingSampleRec, eye) - offsetof(ShadingSampleRec, point) == 196 &&
              offsetof(ShadingSampleRec, facetNormal) - offsetof(ShadingSampleRec, point) == 256 &&
              offsetof(ShadingSampleRec, opacity) - offsetof(ShadingSampleRec, point) == 336 &&
              offsetof(ShadingSampleRec, sampleRow) - offsetof(ShadingSampleRec, point) == 356);

}  // namespace engine
