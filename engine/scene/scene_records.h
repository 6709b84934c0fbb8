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
  struct Line {
    ColorARGB color{255, 0, 0, 0};
    float width = 1;
  };
  uint32_t flags = 0;
  Line line[3];
};
static_assert(sizeof(OutlineRec) == 28);

// Surface attributes. Colours are bytes, led by a scalar that belongs to the same term.
struct AttributeRec {
  uint16_t flags = 0x2200;
  alignas(4) ColorARGB surface{255, 255, 255, 255};
  ColorARGB ambientReflectance{255, 255, 255, 255};
  ColorARGB specular{255, 255, 255, 255};
  float specularExponent = 200;
  ColorARGB transparency{255, 0, 0, 0};  // scalar 255: opaque
  float refractionIndex = 1;
  ColorARGB reflectivity{255, 0, 0, 0};
  ColorARGB addedColor;
  float lineWidth = 0;
  float transparencyAmount = 0;
  ColorARGB edgeTransparency{255, 0, 0, 0};
  ColorARGB diffuseFactors{255, 255, 255, 255};
  float diffuseExponent = 1;
  float specularIntensity = 1;
  float values60[5] = {1, 1, 1, 1, 1};
  uint16_t flags2 = 0;
  alignas(4) ColorARGB translucency{255, 0, 0, 0};
  float value88 = 1;
  ColorARGB luminous;
  float termAmounts[6] =
      {};  // of diffuse factors, specular, reflectivity, ambient, added colour, translucency
  float values120[3] = {1, 0, 0};
  uint32_t word132 = 0;
  uint32_t word136 = 8;
  float value140 = 5;
  uint32_t word144 = 0;
  uint32_t word148 = 8;
  float values152[6] = {5, 0, 1, 1, 1, 0};
  ColorARGB color176{255, 255, 255, 255};
  float values180[5] = {1, 1, 1, 0, 0};
  ColorARGB absorption;
  float values204[3] = {};
};
static_assert(offsetof(AttributeRec, surface) == 4 && offsetof(AttributeRec, lineWidth) == 36 &&
              offsetof(AttributeRec, translucency) == 84 && offsetof(AttributeRec, termAmounts) == 96 &&
              offsetof(AttributeRec, color176) == 176 && offsetof(AttributeRec, absorption) == 200 &&
              sizeof(AttributeRec) == 216);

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
  uint32_t frameNumber = 1;
  uint32_t word468 = 0;
  float filterSize = 1;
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

struct CompactMapRec {
  uint16_t flags = 0;
  uint16_t target = 0;
  uint16_t projection = 0;
  Matrix4d transform;
  Rect16 crop;
  uint32_t words[8] = {};
  double reals[9] = {};
  uint32_t words2[2] = {};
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
