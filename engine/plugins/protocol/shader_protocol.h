#pragma once

#include <cstddef>

#include "engine/plugins/protocol/plugin_codes.h"

// Shader plug-ins (.shd) export functions that the engine binds by name and calls for each shaded sample.
struct ZqDialog;  // see host_interface.h

namespace plugin_protocol {

struct Double3 {
  double x, y, z;
};
struct Float3 {
  float x, y, z;
};

// The sample being shaded, in camera space. A left or upper neighbour is one shading block away.
struct ShadedPoint {
  Double3 point, leftPoint, upPoint;
  Double3 surfacePoint, bumpLeftPoint, bumpUpPoint;
  Double3 footprintX, footprintY;
  float eyeDistance;
  Float3 eye;
  Float3 normal, baseNormal, leftNormal, upNormal;
  Float3 facetNormal;
  Float3 ambientMinimum, ambientLight;
  float alpha;
  Float3 color, transmission, reflection;
  float reflectionFootprint;
  float opacity;
  float reserved;
  float sampleX, sampleY;  // its place in the picture, in samples
  int32_t sampleColumn, sampleRow;
};
static_assert(offsetof(ShadedPoint, eye) == 196 && offsetof(ShadedPoint, facetNormal) == 256 &&
              offsetof(ShadedPoint, opacity) == 336 && offsetof(ShadedPoint, sampleRow) == 356);

struct ShadedSurface {
  Float3 color;
  Float3 ambientReflectance, specular, transparency, reflectivity, edgeTransparency;
  Float3 addedColor;
};
static_assert(offsetof(ShadedSurface, addedColor) == 72);

// What a shader asks for, and which of its results it wants to have applied.
enum ShaderNeed : uint32_t {
  kShaderTakesLighting = 1u << 0,  // wants the sample lit first, and takes over its lighting
  kShaderKeepsChannel = 1u << 1,
  kShaderPassKind = 15u << 4,  // during a call
  kShaderCoverage = 1u << 12,
  kShaderTransmission = 1u << 13,
  kShaderDisplaces = 1u << 14,
  kShaderReflection = 1u << 15,
  kShaderBumps = 1u << 16,
  kShaderRefracts = 1u << 17,
  kShaderTraces = 1u << 18,  // rays of its own
  kShaderSpecular = 1u << 19,
  kShaderRayColor = 1u << 20,
  kShaderFillsLayers = 1u << 21,      // has FillLayers called,
  kShaderReadsSlabs = 1u << 22,       // SlabLayers,
  kShaderProcessesLayers = 1u << 23,  // and ProcLayers
  kShaderGradients = 1u << 28,
  kShaderNeighborPoints = 1u << 29,
  kShaderReflectedNeighbors = 1u << 30,
  kShaderNeighbors = 1u << 31,  // wants the coordinates of the neighbours too
};
constexpr int kShaderPassKindShift = 4;

// Bits of ShaderCallRecord::target besides the channel, whose codes are those of maps.
enum ShaderTarget : uint32_t {
  kShaderChannel = 31,
  kShaderInObjectSpace = 1u << 5,
  kShaderDrivesOpacity = 1u << 7,
  kShaderInvertsColor = 1u << 13,
  kShaderInvertsAmount = 1u << 14,
};

using AllocateFunction = void* (*)(uint32_t size);
using ReleaseFunction = void (*)(void* block);
using IlluminateFunction = void (*)(void** cursor, int32_t* lit, int32_t* specular, float* cosine,
                                    float* directionX, float* directionY, float* directionZ, float* red,
                                    float* green, float* blue);
using LightCursorFunction = void (*)(void** cursor, void** light);
using TraceFunction = void (*)(float color[3], double* distance, double originX, double originY,
                               double originZ, double directionX, double directionY, double directionZ);
using LayerQueryFunction = int32_t (*)(int32_t kind, int32_t column, void* record);
using GeometryQueryFunction = int32_t (*)(uint32_t request, uint32_t size, void* block);

struct ShaderTransform {
  float m[16];         // shader space: x' = m0 x + m4 y + m8 z + m12, and so on
  float combined[16];  // the group's transform and the inverse of the shader's
  float frame[9];      // its rotation: the shader's three axes in camera space
};

// The record that Shade and FillLayers receive. Its parameters follow it in memory.
struct ShaderCallRecord {
  void* instance;
  IlluminateFunction illuminate;
  const ShadedPoint* point;
  ShadedSurface* surface;
  ShaderTransform* transformBlock;
  uint32_t outputFlags;
  uint32_t needFlags;

  Float3 displacement;
  Float3 bump;
  float coverage;
  Float3 transmission;
  Float3 reflection;
  float channelAmount;
  Float3 channelColor;
  TraceFunction trace;
  Float3 specular;
  Float3 rayColor;
  LayerQueryFunction queryLayers;
  GeometryQueryFunction queryGeometry;
  void* group;     // of the sample, for queries; null where there is none
  uint32_t facet;  // reference of the sample's facet, 0 where there is none

  ShaderTransform transform;
  float bumpScale;
  float amount;
  Float3 coordinates, leftCoordinates, upCoordinates;
  Float3 extents;
  uint8_t projects;  // the transform is more than affine
  float inverseRotation[9];
  float groupRotation[9];
  float tangentFrame[9];
  Float3 boxFade;
  float storedAmount;
  uint32_t target;
  uint32_t fadesInBox;
  uint32_t blend;
  uint32_t parameterSize;
  uint32_t informationWord;
  uint32_t initialized;
};

struct ShaderInformationRecord {
  uint32_t parameterSize;
  const void* parameters;
  uint32_t outputFlags;
  uint32_t needFlags;
  uint32_t word;
};

struct ShaderInitializeRecord {
  void* instance;
  AllocateFunction allocate;
  ReleaseFunction release;
  uint32_t parameterSize;
  const void* parameters;
  void* groupData;
  uint32_t groupDataWord;
  uint32_t groupDataSize;
  LightCursorFunction lightCursor;
  ShaderTransform* transformBlock;
};

struct ShaderFinishRecord {
  void* instance;
  AllocateFunction allocate;
  ReleaseFunction release;
};

struct ShaderHostRecord {
  uint32_t creator;
  uint32_t version;
};

struct ShaderInterfaceRecord {
  ZqDialog* dialog;
  uint32_t words[2];
};

// Where a parameter stands for data of any length, it holds how far behind the parameters' start these begin;
// 0 for none. Where it stands for a graph or a gradient, it holds the object's handle.
inline const void* DataOfParameter(const void* parameters, uint32_t parameter) {
  return parameter == 0 ? nullptr : static_cast<const uint8_t*>(parameters) + parameter;
}

// ---- Blocks of the geometry query; numbers count from 1, references stay valid during the call ----

struct QueryGroupBlock {  // GETG
  void* group;
  uint32_t vertexCount;
  uint32_t facetCount;
  uint32_t parts;
};
struct QueryReferencesBlock {  // FREF, VREF
  void* group;
  uint32_t first;
  uint32_t count;
  uint32_t* references;
};
struct QueryFacetBlock {  // GETF
  void* group;
  uint32_t facet;
  uint32_t color;
  uint32_t vertexCount;
  uint32_t vertices[4];
};
struct QueryVertexBlock {  // GETV
  void* group;
  uint32_t vertex;
  uint32_t color;
  double position[3];
  float normal[3];
  float texture[3];
  float motion[3];
};

}  // namespace plugin_protocol
