#pragma once

#include <cstdint>

#include "engine/runtime/math_types.h"
#include "engine/scene/group_records.h"

namespace engine {

struct AreaLightSampler;
struct FalloffRec;
struct FlareRec;
struct LightAccumulation;
struct LightResponseCurve;
struct LightSampleState;
struct LightVolumeRec;
struct MapLayerRec;
struct ShadowSettingsRec;

enum LightFlag : uint32_t {
  kLightRange = 1u << 0,
  kLightSpot = 1u << 1,
  kLightVolume = 1u << 2,
  kLightGlow = 1u << 3,
  kLightShadowBuffer = 1u << 4,
  kLightLine = 1u << 5,
  kLightFlare = 1u << 6,
  kLightFlareHideable = 1u << 7,  // until an object hides it
  kLightProjectedMap = 1u << 8,
  kLightFlareOnScreenOnly = 1u << 9,
  kLightFlareTakesIntensity = 1u << 10,  // the light's, and its falloff
  kLightFlareScaled = 1u << 11,          // by the distance
  kLightFlareInFog = 1u << 12,
  kLightFlareBehindObjects = 1u << 13,  // and before the background; else it shines over everything
  kLightExtendedMap = 1u << 14,
  kLightRayTracedShadows = 1u << 16,
  kLightParallel = 1u << 17,
  kLightShadowRange = 1u << 18,
  kLightSampledShadows = 1u << 19,
  kLightInverseVolumeShadows = 1u << 20,
  kLightNoDiffuse = 1u << 29,
  kLightNoSpecular = 1u << 30,
};

enum LightFlag2 : uint32_t {
  kLightAmbient = 1u << 0,
  kLightHidden = 1u << 1,  // its lens flare does not show
  kLightInverseSquare = 1u << 2,
  kLightConeShaped = 1u << 3,    // the cone's exponent is not 1
  kLightConeSoft = 1u << 4,      // the exponent is 1 or more
  kLightTranslucency = 1u << 5,  // light passes translucent occluders
  kLightPassMode = 7u << 6,  // 1: always active, 2 and 3: without and with gather rays, 4: for reflections
};

enum LightFlag3 : uint32_t {
  kLightGlobal = 1u << 0,
  kLightImageBased = 1u << 1,
  kLightMesh = 1u << 2,
  kLightArea = 1u << 3,
  kLightGelPerReceiver = 1u << 4,
  kLightMeshFlipped = 1u << 5,
  kLightOwnsGroups = 1u << 6,
};

// One light of the frame, in camera space.
struct LightRec {
  Matrix4d transform;
  Matrix4d motionTransform;
  Point position;
  Point motionPosition;
  Point reference;             // in the world; the aim point is stored relative to it
  double otherValues[3] = {};  // these follow it in the stored light, for lens flares,
  float lastValue = 0;         // and this one, which nothing reads
  Point direction;
  Point motionDirection;
  Point axis;  // of a line light: from the point it aims at, where the line ends, back to the light
  float axisLength = 0;

  Color3 color;  // times intensity
  float intensity = 1;
  ColorARGB colorBytes;
  static constexpr uint32_t kNoNumber = UINT32_MAX;  // light that comes from all around the scene
  uint32_t number = 0;                               // place in the scene's list, ambient lights counted

  uint32_t flags = 0;   // LightFlag
  uint32_t flags2 = 0;  // LightFlag2
  uint32_t flags3 = 0;  // LightFlag3

  float range = 0;
  float inverseSquareReference = 0;
  float shadowRange = 0, inverseShadowRange = 0;
  float radius = 0;
  uint32_t sampleGrid = 0;      // samples on a side of the disc
  uint32_t subSampleIndex = 0;  // into the ray tracer's table of sampled shadows

  float coneExponent = 1;
  float innerCosine = 0, outerCosine = 0;
  Matrix3f coneQuadric;        // v M v' is positive for directions v in the cone and in its mirror image
  float coneNearDistance = 0;  // what is this near to a light that shows in its cone is taken to be at it

  LightVolumeRec* volume = nullptr;
  LightVolumeRec* glow = nullptr;
  ShadowSettingsRec* shadow = nullptr;
  MapLayerRec* map = nullptr;  // projected onto the scene
  uint32_t mapSlot = 0;        // its place in a sample's results of light maps
  uint32_t mapChannels = 0;    // of the surfaces that it falls on, MaterialChannel
  FlareRec* flare = nullptr;
  GroupRec* gel = nullptr;  // holds the maps and shaders that colour the light itself
  AreaLightSampler* sampler = nullptr;
  FalloffRec* falloff = nullptr;
  LightResponseCurve* responseCurve = nullptr;
  LightAccumulation* accumulation = nullptr;

  float causticStrength = 0, causticDistance = 0;
  int32_t photonSettings = -1;  // place in the frame's photon lights, negative for none
  enum class Baking : uint8_t { none, inVertices, inFacets };
  Baking baking = Baking::none;  // keeps its light on the surfaces

  LightRec* next = nullptr;  // in the list the light belongs to
  LightRec* nextFlare = nullptr;
  LightRec* nextMap = nullptr;
  LightRec* nextOfAll = nullptr;
};

inline bool ShdwLightExcludedFromGroup(const GroupRec& group, const LightRec& light) {
  return group.excludedLights && (group.excludedLights[light.number / 8] & 128 >> light.number % 8) != 0;
}

// Whether the group stands in the light's way. Lights of the scene that cast no shadows have switched the
// feature off for them all.
inline bool ThrowsShadow(const GroupRec& group, const LightRec& light) {
  if (light.number == LightRec::kNoNumber) return !(group.material.attributeFlags & kAttributeNoShadow);
  return group.featureFlags & kFeatureCastsShadows && !ShdwLightExcludedFromGroup(group, light);
}

struct LightList {
  LightRec* first = nullptr;
  LightRec* firstFlare = nullptr;
  LightRec* firstMap = nullptr;
  LightRec* firstGlobal = nullptr;      // shine on the places of global illumination's buffer only
  LightRec* firstOfAll = nullptr;       // in the order of the scene
  LightSampleState* answers = nullptr;  // to one sample at a time; those of rays have their own
};
inline LightList lights;

}  // namespace engine
