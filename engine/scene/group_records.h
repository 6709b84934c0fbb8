#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/runtime/math_types.h"
#include "engine/scene/facet_ref.h"
#include "engine/scene/material.h"
#include "engine/scene/scene_records.h"

// A group is one object of the frame: facets over vertices, with its transforms, surface and settings.
namespace engine {

struct BakedMesh;
struct CausticMapListEntry;
struct DeformationBlock;
struct GroupRec;
struct GroupLayerList;

// The head of every entry in the map list of a group or light.
struct MapListEntry {
  enum Kind : int32_t {
    kTextureMap = 0,
    kReflectionMap = 1,
    kSurfaceGradients = 2,  // for the entries behind it
    kFinishedMaterial = 3,  // shows the colour that the entries behind it make, and no light
    kShader = 4,
  };
  int32_t kind = kTextureMap;
  uint32_t size = 0;  // bytes of the whole entry, so that it can be copied without knowing it
  MapListEntry* next = nullptr;
};

// A vertex. The record goes on with the parts that its group has, at the group's places.
struct VertexRec {
  Point position;  // in object space while loading, then in camera space, then on the screen with its depth

  // Only in a ray-traced frame: where it stays in camera space.
  Point& InSpace() { return At<Point>(sizeof(VertexRec)); }
  const Point& InSpace() const { return At<Point>(sizeof(VertexRec)); }

  template <class Part>
  Part& At(int32_t place) {
    return *reinterpret_cast<Part*>(reinterpret_cast<uint8_t*>(this) + place);
  }
  template <class Part>
  const Part& At(int32_t place) const {
    return *reinterpret_cast<const Part*>(reinterpret_cast<const uint8_t*>(this) + place);
  }
};

enum FacetFlag : uint32_t {
  kFacetKind = 3,           // vertices less one
  kFacetClipped = 3u << 2,  // vertices behind the near or clip plane
  kFacetAxis = 3u << 4,     // along which the view-space normal is longest: 1 x, 2 y, 3 z
  kFacetPlain = 1u << 7,    // takes no maps: an edge line
  kFacetTransparent = 1u << 8,
  kFacetStreak = 1u << 9,  // a moving point, drawn along its way
  kFacetRemoved = 1u << 10,
  kFacetRetest = 1u << 11,   // the next layer of hidden surfaces considers it again
  kFacetFlipped = 1u << 12,  // the view-space normal was turned towards the eye
  kFacetFacing = 1u << 13,   // the normal of the depth plane has negative z
  kFacetEdgeOn = 1u << 14,
  kFacetOneSided = 1u << 15,  // a line that lies beside its centre line
  // Bits 16 to 31: the complex element that the facet belongs to.
};
constexpr int kFacetClippedShift = 2, kFacetAxisShift = 4, kFacetElementShift = 16;

// A point, line, triangle or quadrangle. The record may go on with parts at its group's places.
struct FacetRec {
  uint32_t flags = 0;     // FacetFlag
  uint32_t relation = 0;  // hidden surfaces: the FacetRef last compared with, and how it lies to it
  GroupRec* group = nullptr;
  ColorARGB color;
  FacetRef self = 0;
  int32_t firstRow = 0, lastRow = 0;  // scanlines covered, both included
  union {
    VertexRec* vertex[4] = {};
    struct {
      VertexRec* end[2];
      float width[2];
    } line;  // of points and lines
  };
  double depthPlane[3] = {};  // stored depth = A x + B y + C
  // Only in a ray-traced frame.
  double plane[4] = {};  // unit normal and d: normal · p + d = 0

  int VertexCount() const { return int(flags & 3) + 1; }
};
constexpr uint32_t kPlainFacetSize = offsetof(FacetRec, plane);

// Records of the group as read, for plug-ins that look at them or change them.
struct GroupSettingsRec {
  enum Change : uint32_t {
    kInfo = 1,
    kBlur = 2,
    kAttributes = 4,
    kTextureAttributes1 = 8,
    kTextureAttributes2 = 16,
    kTextureMap1 = 32,
    kTextureMap2 = 64,
    kReflectionMap = 128,
  };
  uint32_t changes = 0;
  uint32_t pad = 0;
  GroupInfoRec info;
  GroupBlurRec blur;
  AttributeRec attributes;
  AttributeRec textureAttributes[2] = {AttributeRec::OfTexture(), AttributeRec::OfTexture()};
  MapRec textureMap[2];
  MapRec reflectionMap;
  MapOptionRec textureOptions[2];
  MapOptionRec reflectionOptions;
};

// Records in blocks of 64 that never move, so that pointers to them last.
struct RecordBlock {
  static constexpr uint32_t kRecords = 64;
  uint32_t tag = 0;     // 'FACT' or 'CORD'
  uint32_t number = 0;  // of a facet block in the frame's table
  RecordBlock* next = nullptr;

  uint8_t* Record(uint32_t index, uint32_t stride) {
    return reinterpret_cast<uint8_t*>(this + 1) + uint64_t(index) * stride;
  }
};

struct BlockPlace {
  RecordBlock* block;
  uint32_t firstRecord;
};

struct RecordStore {
  uint32_t stride = 0;  // bytes a record
  uint32_t count = 0;
  RecordBlock* head = nullptr;
  RecordBlock* tail = nullptr;
  RecordBlock** index = nullptr;  // blocks by number
  uint32_t indexLength = 0;
  BlockPlace* places = nullptr;  // blocks by address, for those who know a record and want its number
  uint32_t placeCount = 0;
};

// Bits of GroupRec::flags that several parts of the engine read.
enum GroupFlag : uint32_t {
  kGroupCastsShadows = 1u << 0,  // which rays see the group: shadow,
  kGroupReflected = 1u << 1,     // reflection,
  kGroupRefracted = 1u << 2,     // refraction and transmission,
  kGroupVisible = 1u << 3,       // camera and gather rays
  kGroupDrawn = 1u << 4,         // in the current pass over hidden surfaces
  kGroupExtentsKnown = 1u << 5,  // the box is the camera-space extent of the vertices
  kGroupFacingKnown = 1u << 6,
  kGroupFrontFacing = 1u << 7,
  kGroupPluginGeometry = 1u << 8,
  kGroupInPass = 1u << 9,       // lit in this pass; without it only in the glow pass of another group
  kGroupPolylines = 1u << 10,   // sizes of points and lines are in world units
  kGroupSolidLines = 1u << 11,  // a rendering level of 0 becomes 3, and points and lines are lit
  kGroupWireframe = 1u << 12,
  kGroupVertexLight = 1u << 13,       // colour vertices carry light
  kGroupTransparencyPass = 1u << 14,  // drawn behind the opaque groups
  kGroupTransparent = 1u << 15,
  kGroupFacingTest = 1u << 16,  // shadow buffers tell the lit sides of its facets from the dark ones
  kGroupActive = 1u << 17,      // its geometry is read and rendered
  kGroupOverlay = 1u << 18,
  kGroupSplitQuads = 1u << 19,
  kGroupEdgeLines = 1u << 20,
  kGroupOwnColor = 1u << 21,  // facets take the group's colour
  kGroupGeometricBlur = 1u << 22,
  kGroupVectorBlur = 1u << 23,
  kGroupStreaks = 1u << 24,
  kGroupReadsColors = 1u << 25,
  kGroupReadsNormals = 1u << 26,
  kGroupReadsTextures = 1u << 27,
  kGroupHasColors = 1u << 28,  // parts that the vertices carry
  kGroupHasNormals = 1u << 29,
  kGroupHasTextures = 1u << 30,
  kGroupHasMotion = 1u << 31,
};

// Bits of GroupRec::featureFlags: what shading has to do. The flags of each sample start from them.
enum GroupFeature : uint32_t {
  kFeatureAmbientScaled = 1u << 0,  // by the ambient reflectance
  kFeatureSpecular = 1u << 1,
  kFeatureDiffuseKnee = 1u << 2,
  kFeatureAddedColor = 1u << 3,
  kFeatureDiffuseFactors = 1u << 4,
  kFeatureDiffuseExponent = 1u << 5,
  kFeatureSpecularIntensity = 1u << 6,
  kFeatureTranslucency = 1u << 7,  // light from behind counts
  kFeatureFog = 1u << 8,
  kFeatureCastsShadows = 1u << 9,  // on itself too: of its buffer texels only the near ones count
  kFeatureShadows = 1u << 10,
  kFeaturePlaneShadows = 1u << 11,
  kFeatureShadowOpacity = 1u << 12,    // a surface that shows only where there is shadow
  kFeatureShadowDarkening = 1u << 13,  // a surface that only shadows darken
  kFeatureFootprints = 1u << 14,
  kFeatureTintReflectivity = 1u << 15,
  kFeatureTintSpecular = 1u << 16,
  kFeatureTintAddedColor = 1u << 17,
  kFeatureSurfaceTransparency = 1u << 18,  // the transparency takes the surface colour
  kFeaturePremultiplied = 1u << 19,        // the opacity goes into the other terms
  kFeatureRestTransparency = 1u << 20,     // what is not opaque is clear
  kFeatureAlphaOpacity = 1u << 21,         // the surface's alpha acts as opacity
  kFeatureBoostTransmission = 1u << 22,
  kFeatureAngleFalloff = 1u << 23,
  kFeatureReflectsRays = 1u << 24,
  kFeatureReflectsRays2 = 1u << 25,
  kFeatureRefractsRays = 1u << 26,
  kFeatureShaderTraces = 1u << 27,    // some shader sends rays of its own,
  kFeatureShaderRefracts = 1u << 28,  // or bends them
  kFeatureLineGroup = 1u << 29,       // of a sample: on a line of a group with solid lines
  kFeatureVolume = 1u << 30,
  kFeatureNoSpecular = 1u << 31,  // of a sample
};

// Bits of GroupRec::mapFlags.
enum GroupMapFlag : uint32_t {
  kMapsWrapU = 1u << 24,  // texture coordinates go on across their seam
  kMapsWrapV = 1u << 25,
  kMapsTextureSpace = 1u << 27,  // some map follows the texture coordinates,
  kMapsObjectSpace = 1u << 26,   // or the object
  kMapsReflect = 1u << 28,
  kMapsDisplace = 1u << 29,
  kMapsBump = 1u << 30,
  kMapsTexture = 1u << 31,
};

// Which facets of a group are drawn: those whose kFacetFacing is set, those without it, or all.
enum class SeenSides : int32_t { both, facing, averted };
inline SeenSides Turned(SeenSides sides) {
  return sides == SeenSides::both     ? sides
         : sides == SeenSides::facing ? SeenSides::averted
                                      : SeenSides::facing;
}

// What a copy of a group takes over as it is.
struct GroupTraits {
  Matrix4d transform;  // object to camera
  Matrix4d inverseTransform;
  Matrix4d previousTransform;  // the transform at the previous point in time
  Matrix4d inversePreviousTransform;
  Matrix4d motionTransform;
  MaterialRec material;
  OutlineRec outline;

  uint32_t flags = 0;         // GroupFlag
  uint32_t featureFlags = 0;  // what shading has to do for the group; a sample's flags start from them
  uint32_t mapFlags = 0;      // GroupMapFlag
  uint32_t channels = 0;      // material channels that need work at each sample

  uint32_t shadingResolution = 1;  // samples on a pixel's side that are shaded as one
  float shadingStep = 1;           // the same
  float sampleWeight = 1;
  float lineWidth = 1;  // half of it, in samples or in world units
  float streakFactor = 0;
  uint32_t renderingLevel = 1;  // RenderingLevel
  float highlightCutoff = 0;    // cosine below which no highlight shows
  ColorARGB color{255, 255, 255, 255};
  SeenSides seenSides = SeenSides::both;
  int32_t glowGroup = 0;

  int32_t childCount = 0;
  int32_t descendantCount = 0;
  float photonReflectance = 0.65f;  // chance that a photon travels on

  void* pluginData = nullptr;  // shared by all copies, and freed with the frame
  int32_t pluginDataWord = 0;
};

// Byte places of the optional parts of a vertex; 0 for those that the group's vertices have no room for.
struct VertexLayout {
  int32_t normalPlace = 0, colorPlace = 0, texturePlace = 0, bumpPlace = 0, motionPlace = 0;
  int32_t vertexLightPlace = 0;  // of baked light
};

struct GroupRec : GroupTraits, VertexLayout {
  float box[6] = {};       // minimum, then maximum
  float widestStroke = 0;  // size of the largest point or line stored so far, as lineWidth

  GroupRec* next = nullptr;
  GroupRec* previous = nullptr;
  GroupRec* parent = nullptr;  // the plug-in group that was current when this one was made
  int32_t id = -1;             // from the group list, or the library of a plug-in group
  GroupSettingsRec* settings = nullptr;

  uint8_t* excludedLights = nullptr;  // light n is bit 7 - n mod 8 of byte n / 8
  uint8_t* linkedLights = nullptr;
  MapListEntry* maps = nullptr;
  MapListEntry* lastMap = nullptr;

  DataBlock pluginParameters;  // until the group's plug-in runs

  int32_t morphCount = 0;
  MorphTargetRec* morphs = nullptr;
  DeformationBlock* deformation = nullptr;
  DeformationBlock* previousDeformation = nullptr;  // may be the same block

  int32_t descendantsLoaded = 0;
  int32_t childLinks = 0;  // groups whose parent this is

  RecordStore facets;
  RecordStore vertices;

  int32_t facetBumpPlace = 0, facetLightPlace = 0;  // the same of a facet

  BakedMesh* bakedMesh = nullptr;
  CausticMapListEntry* causticMaps = nullptr;
  float bumpScale = 1;
  GroupLayerList* renderLayers = nullptr;
};

// The frame's groups, and the plug-in group that waits for its descendants.
struct GroupList {
  GroupRec* first = nullptr;
  GroupRec* last = nullptr;
  GroupRec* currentParent = nullptr;
};
inline GroupList groups;

}  // namespace engine
