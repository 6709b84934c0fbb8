#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/runtime/math_types.h"

// Records of a group as a control file stores them, in the layout that they have in memory. Plug-ins edit
// them in place, so every field keeps its offset. A new record holds the defaults of what a file leaves out.
namespace engine {

struct ShortName {
  uint8_t length = 0;  // never above 31
  char text[31] = {};
};

struct GroupInfoRec {
  uint32_t reserved[3] = {};
  float box[6] = {};  // minimum x, y, z, then maximum, in object space
  uint32_t flags = 0x40000000;
  ShortName name;
  uint32_t word72 = 0;
  uint16_t word76 = 0;
  Matrix4d transform;  // object to world
  Matrix4d transform2, transform3, transform4;
  uint32_t word592 = 0;
  uint32_t childCount = 0;       // non-zero: a plug-in group waits for its children
  uint32_t descendantCount = 0;  // how many groups behind it are its descendants
};
static_assert(offsetof(GroupInfoRec, name) == 40 && offsetof(GroupInfoRec, transform) == 80 &&
              offsetof(GroupInfoRec, childCount) == 596 && sizeof(GroupInfoRec) == 608);

struct GroupBlurRec {
  uint32_t flags = 0;
  float streakFactor = 0;
  uint32_t word8 = 0;
  uint32_t spare = 0;
  Matrix4d transform;  // object to world at the previous point in time
};
static_assert(sizeof(GroupBlurRec) == 144);

struct OutlineRec {
  enum Flag : uint32_t {
    kSilhouette = 1u << 29,
    kBorders = 1u << 30,  // edges that one facet has, or more than two
    kAllEdges = 1u << 31,
  };
  struct Line {
    ColorARGB color{255, 0, 0, 0};
    float width = 1;
  };
  uint32_t flags = 0;
  Line line[3];  // of all edges, of borders, of the silhouette
};
static_assert(sizeof(OutlineRec) == 28);

// Surface attributes. Colours are bytes, led by a scalar that belongs to the same term. A term's falloff by
// the viewing angle has a power, 0 for none, and a weight.
struct AttributeRec {
  uint16_t flags = 0x2200;                           // AttributeFlag
  alignas(4) ColorARGB surface{255, 255, 255, 255};  // alpha
  ColorARGB ambientReflectance{255, 255, 255, 255};  // opacity that transparent surfaces start from
  ColorARGB specular{255, 255, 255, 255};            // diffuse knee
  float specularExponent = 200;
  ColorARGB transparency{255, 0, 0, 0};  // opacity
  float refractionIndex = 1;
  ColorARGB reflectivity{255, 0, 0, 0};
  ColorARGB addedColor;  // colour mix
  float lineWidth = 0;
  float transparencyPower = 0;
  ColorARGB edgeTransparency{255, 0, 0, 0};      // edge opacity
  ColorARGB diffuseFactors{255, 255, 255, 255};  // opacity in depth pictures
  float diffuseExponent = 1;
  float specularIntensity = 1;
  float termWeights[5] = {1, 1, 1, 1, 1};  // diffuse factors, specular, reflectivity, ambient, added colour
  uint16_t materialFlags = 0;              // MaterialFlag
  alignas(4) ColorARGB translucency{255, 0, 0, 0};
  float translucencyWeight = 1;
  ColorARGB luminous;        // luminous threshold
  float termPowers[6] = {};  // as the weights, then translucency
  float transparencyWeight = 1;

  struct Glossy {
    uint32_t flags = 0;  // bit 0: jitter seeded from the screen position
    uint32_t rays = 8;
    float coneAngle = 5;  // degrees
  };
  float reflectionBlur = 0, refractionBlur = 0;
  Glossy glossyReflection, glossyRefraction;

  struct Caustic {
    float source = 0, spread = 1, exponent = 1, receiver = 1;
  };
  Caustic refractionCaustic;
  float reflectionCausticSource = 0;
  ColorARGB causticTint{255, 255, 255, 255};
  float reflectionCausticRest[3] = {1, 1, 1};  // spread, exponent, receiver

  float volumeTransmission = 0;   // of the surface; above 0 it encloses a volume that takes light
  float volumeScale = 0;          // path inside the volume
  ColorARGB volumeColor;          // left after that path
  float scattering = 0;           // share of the transmitted light that leaves the surface evenly,
  float scatteringDepth = 0;      // and path inside the volume after which all of it does
  float absorptionThickness = 0;  // path inside the object that takes half of the light

  // Of a texture map, which replaces all terms unless the file says otherwise.
  static AttributeRec OfTexture() {
    AttributeRec attributes;
    attributes.flags = 0x7FFF;
    return attributes;
  }
};
static_assert(offsetof(AttributeRec, surface) == 4 && offsetof(AttributeRec, lineWidth) == 36 &&
              offsetof(AttributeRec, termWeights) == 60 && offsetof(AttributeRec, translucency) == 84 &&
              offsetof(AttributeRec, termPowers) == 96 && offsetof(AttributeRec, glossyReflection) == 132 &&
              offsetof(AttributeRec, causticTint) == 176 &&
              offsetof(AttributeRec, volumeTransmission) == 192 &&
              offsetof(AttributeRec, volumeColor) == 200 && sizeof(AttributeRec) == 216);

struct MapRec {
  uint16_t flags = 0;
  uint16_t target = 0;
  char reserved4[32] = {};
  uint16_t projection = 0;
  char reserved38[32] = {};
  Matrix4d transform;  // group space to the layer's frame
  ShortName fileName;
  Rect16 crop;  // in texels
  Point offset;
  Point scale{1, 1, 1};
  uint32_t fileReference = 0;
  ShortName folderName;
  double amount = 1;  // bump strength
  Matrix4d transform2;
  int32_t frameNumber = 1;
  uint32_t word468 = 0;
  float filterSize = 1;  // a reflection map's blur; below 0 the map replaces reflected rays
  uint16_t sampleCount = 0;
  struct Span {
    Point offset;
    Point scale{1, 1, 1};
  };
  Span spans[5];
};
static_assert(offsetof(MapRec, transform) == 72 && offsetof(MapRec, crop) == 232 &&
              offsetof(MapRec, amount) == 328 && offsetof(MapRec, frameNumber) == 464 &&
              offsetof(MapRec, spans) == 480 && sizeof(MapRec) == 720);

// The short form of a map, without what few maps need.
struct CompactMapRec {
  uint16_t flags = 0;
  uint16_t target = 0;
  uint16_t projection = 0;
  Matrix4d transform;
  Rect16 crop;
  uint32_t reserved142[8] = {};
  Point offset;
  Point scale{1, 1, 1};
  double amount = 1;
  double reserved230[2] = {};
  uint32_t fileReference = 0;
  float filterSize = 1;
  uint16_t sampleCount = 0;
};

struct ToneCurveRec;

struct MapOptionRec {
  float fadeExtents[3] = {};
  float opacity = 1;
  int32_t blend = 0;
  float displacementScale = 0;
  float midLevel = 0;
  float clipThreshold = 0.5f;
  int32_t matteReference = 0;
  uint32_t effectCode = 0;
  void* effectData = nullptr;
  ToneCurveRec* toneCurve = nullptr;
};

// A shader's place in a group, with its parameters as the shader alone understands them.
struct ShaderHeaderRec {
  float transform[16] = {};
  uint32_t libraryReference = 0;
  uint32_t target = 0;  // low five bits: the material channel
  float amount = 1;
  float bumpScale = 1;
  uint32_t parameterSize = 0;
  uint8_t* parameters = nullptr;  // of the general heap
};

struct MorphTargetRec {
  float positionWeight = 0;
  float motionWeight = 0;
  uint32_t fileReference = 0;
  uint32_t coordinateOffset = 0;  // of the chunks in the target's geometry file
  uint32_t normalOffset = 0;
};

// A block of the general heap with its length.
struct DataBlock {
  uint8_t* bytes = nullptr;
  uint64_t size = 0;
};

// Where a camera or a light stands, now and at the previous point in time.
struct TransformPairRec {
  Matrix4d transform;
  Matrix4d motionTransform;
};

}  // namespace engine
