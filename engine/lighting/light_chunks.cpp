#include "engine/lighting/light_chunks.h"

#include <algorithm>
#include <cmath>

#include "common/four_char_code.h"
#include "engine/lighting/area_lights/area_light_sampler.h"
#include "engine/lighting/falloff_curve.h"
#include "engine/lighting/light_accumulation.h"
#include "engine/lighting/photons/photon_display.h"
#include "engine/lighting/photons/photon_map.h"
#include "engine/lighting/response_curves.h"
#include "engine/lighting/sky/map_stack.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/scene/control_fields.h"

namespace engine {

constexpr uint32_t kTag = FourCC("CTRL");

// Settings may come in several chunks; the first one makes their record.
template <class Record>
static bool Ensure(Record*& record, int32_t errorNumber, int64_t chunkSize) {
  if (!record) record = EngineNew<Record>();
  if (!record) ReportOutOfMemory(kTag, errorNumber, chunkSize);
  return record;
}

// ---- Lights with a surface ----

static void ReadShapePart(uint32_t id, RecordReader in, AreaLightShape& shape) {
  uint32_t isTwoSided = shape.isTwoSided;
  switch (id) {
    case FourCC("ASIZ"):
      return in.Fields(shape.width, shape.height);
    case FourCC("APRO"):
      in.Fields(isTwoSided, shape.primarySamples, shape.raySamples, shape.exponentX, shape.exponentY);
      shape.isTwoSided = isTwoSided != 0;
      shape.primarySamples = std::max(shape.primarySamples, 0);
      shape.raySamples = std::max(shape.raySamples, 0);
      return;
    case FourCC("ABLK"):
      return in.Fields(shape.blockerDistance);
    case FourCC("AOPT"):
      return in.Fields(shape.groupingThreshold);
  }
}

static void ReadAreaLight(LightRec& light, uint32_t size) {
  constexpr uint32_t kHeadSize = 8;
  if (!Ensure(light.sampler, 47, 8)) return;
  auto* shape = light.sampler->shape = EngineNew<AreaLightShape>();
  if (!shape) return ReportOutOfMemory(kTag, 47, 8);
  light.flags3 |= kLightArea;
  const int64_t end = BfioTell(control.file) + size;
  while (!errors.AbortFlag && end - BfioTell(control.file) >= kHeadSize) {
    uint32_t id, partSize;
    ReadFields(id, partSize);
    if (partSize > end - BfioTell(control.file)) break;
    ReadShapePart(id, RecordReader(control.file, partSize), *shape);
  }
  BfioSeek(control.file, end);
  shape->halfDiagonal = std::hypot(shape->width / 2, shape->height / 2);
  shape->isShaped = shape->exponentX != 1 || shape->exponentY != 1;
}

static void ReadAreaOption(LightRec& light, RecordReader& in) {
  if (Ensure(light.sampler, 48, 4)) in.Fields(light.sampler->optimizationDistance);
}

static void ReadFalloff(LightRec& light, RecordReader& in) {
  constexpr double kNearest = 1e-6;
  if (!Ensure(light.falloff, 49, 12)) return;
  float distance = 0, centerValue = 1, shape = 0;
  in.Fields(distance, centerValue, shape);
  light.falloff->distance = std::max<double>(distance, kNearest);
  light.falloff->centerValue = std::max(centerValue, 1.0f);
  light.falloff->shape = std::clamp(shape, 0.0f, 1.0f);
}

// ---- The list ----

template <class Curve>
static void ReadCurve(Curve*& curve, Curve* (*read)(RecordReader&), int32_t errorNumber, RecordReader& in) {
  constexpr uint32_t kSize = 16;
  if (in.BytesLeft() < kSize) return;
  curve = read(in);
  if (!curve) ReportOutOfMemory(kTag, errorNumber, 12);
}

// Holds for the whole frame, whichever light brings it.
static void ReadPhotonDisplay(RecordReader& in) {
  uint32_t showsEdges = 0;
  ColorARGB color;
  in.Fields(photonDisplay.leastDistance, photonDisplay.edgeParts, showsEdges, color);
  photonDisplay.showsEdges = showsEdges != 0;
  photonDisplay.edgeColor = {float(color.red) / 255, float(color.green) / 255, float(color.blue) / 255};
}

// Layers of a gel are as those of groups, without a size of the whole chunk.
static bool IsGelLayer(uint32_t id) {
  return id == FourCC("RMAP") || id == FourCC("RMMN") || id == FourCC("SHAD");
}

static void ReadGelLayer(LightRec& light, uint32_t id) {
  if (!light.gel) light.gel = SkyNewEnvironmentObject();
  if (light.gel) SkyReadLayer(*light.gel, id);
}

static void ReadChunk(uint32_t id, RecordReader in, LightRec& light) {
  switch (id) {
    case FourCC("CSTD"):
      return ReadCurve(light.responseCurve, ReadResponseCurve, 51, in);
    case FourCC("CSTB"):
      return ReadCurve(light.accumulation, ReadAccumulationCurve, 52, in);
    case FourCC("PHGR"):
      return ReadPhotonDisplay(in);
    case FourCC("OPTM"):
      return ReadAreaOption(light, in);
    case FourCC("QDRP"):
      return ReadFalloff(light, in);
    case FourCC("PHMP"):
      return PhmpReadLightSettings(light, in);
    case FourCC("PHOT"):
      return in.Fields(light.causticStrength, light.causticDistance);
    case FourCC("DSAT"):
      return in.Fields(photonMap.saturation);  // for all lights: the last one that tells it
    case FourCC("LFL2"):
      return in.Fields(light.flags3);
  }
}

void ReadLightChunks(LightRec& light) {
  constexpr int64_t kHeadSize = 8;
  const int64_t length = BfioReadLong(control.file);
  const int64_t end = BfioTell(control.file) + length;
  const auto bytesLeft = [=] { return end - BfioTell(control.file); };
  while (!errors.AbortFlag && bytesLeft() >= kHeadSize) {
    const uint32_t id = BfioReadLong(control.file);
    if (IsGelLayer(id)) {
      ReadGelLayer(light, id);
      continue;
    }
    const uint32_t size = BfioReadLong(control.file);
    if (size > bytesLeft()) break;
    if (id == FourCC("AREA")) {
      ReadAreaLight(light, size);
    } else {
      ReadChunk(id, RecordReader(control.file, size), light);
    }
  }
  BfioSeek(control.file, end);

  // The flag is that of the chunk, in whatever order they came.
  const bool isArea = light.sampler && light.sampler->shape;
  light.flags3 = isArea ? light.flags3 | kLightArea : light.flags3 & ~(kLightArea | kLightMesh);
}

}  // namespace engine
