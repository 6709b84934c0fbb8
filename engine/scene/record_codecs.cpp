#include "engine/scene/record_codecs.h"

#include <algorithm>
#include <cmath>

#include "common/four_char_code.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"

namespace engine {

// ---- RecordReader ----

bool RecordReader::ReadBytes(void* destination, uint64_t count) {
  if (count > left) {
    SkipRest();
    return false;
  }
  if (memory) {
    std::memcpy(destination, memory, count);
    memory += count;
  } else if (position == kAtReadPosition) {
    BfioReadBlock(file, destination, count);
  } else {
    BfioReadAt(file, destination, count, position);
    position += int64_t(count);
  }
  left -= count;
  return true;
}

void RecordReader::SkipRest() {
  if (file && position == kAtReadPosition && left > 0) BfioSkip(file, int64_t(left));
  left = 0;
}

// Later readers use the name as a string with a length.
void RecordReader::Read(ShortName& name) {
  ReadNumbers<uint8_t>(name);
  name.length = std::min<uint8_t>(name.length, sizeof name.text);
}

// ---- The records of a scene ----

// Everything that a matrix places must have a place, or the loops over space have no end.
static void RequirePlace(const RecordReader& in, const Matrix4d& matrix) {
  if (!std::all_of(matrix[0], matrix[0] + 16, [](double element) { return std::isfinite(element); })) {
    ReportInternalError(FourCC("GRPR"), 2, int32_t(in.Length()));
  }
}

void Decode(RecordReader& in, GroupInfoRec& info, bool compact) {
  if (compact) {
    in.Fields(info.transform, Whole{info.box}, info.flags, info.name, info.childCount, info.descendantCount);
  } else {
    in.Fields(info.reserved, Whole{info.box}, info.flags, info.name, info.word72, info.word76,
              Extended{info.transform}, Extended{info.transform2}, Extended{info.transform3},
              Extended{info.transform4}, info.word592, info.childCount, info.descendantCount);
  }
  RequirePlace(in, info.transform);
}

void Decode(RecordReader& in, GroupBlurRec& blur, bool compact) {
  in.Fields(blur.flags, blur.streakFactor, blur.word8);
  if (compact) {
    in.Fields(blur.transform);
  } else {
    in.Fields(Extended{blur.transform});
  }
  RequirePlace(in, blur.transform);
}

void Decode(RecordReader& in, OutlineRec& outline) {
  in.Fields(outline.flags);
  for (OutlineRec::Line& line : outline.line) in.Fields(line.color, line.width);
}

static void Decode(RecordReader& in, AttributeRec::Glossy& glossy) {
  in.Fields(glossy.flags, glossy.rays, glossy.coneAngle);
}

void Decode(RecordReader& in, AttributeRec& a) {
  in.Fields(a.flags, a.surface, a.ambientReflectance, a.specular, a.specularExponent, a.transparency,
            a.refractionIndex, a.reflectivity, a.addedColor, a.lineWidth, a.transparencyPower,
            a.edgeTransparency, a.diffuseFactors, a.diffuseExponent, a.specularIntensity, a.termWeights,
            a.materialFlags, a.translucency, a.translucencyWeight, a.luminous, a.termPowers,
            a.transparencyWeight, a.reflectionBlur, a.refractionBlur);
  Decode(in, a.glossyReflection);
  Decode(in, a.glossyRefraction);
  AttributeRec::Caustic& caustic = a.refractionCaustic;
  in.Fields(caustic.source, caustic.spread, caustic.exponent, caustic.receiver, a.reflectionCausticSource,
            a.causticTint, a.reflectionCausticRest, a.volumeTransmission, a.volumeScale, a.volumeColor,
            a.scattering, a.scatteringDepth, a.absorptionThickness);
}

void Decode(RecordReader& in, MapRec& map) {
  in.Fields(map.flags, map.target, Whole{map.reserved4}, map.projection, Whole{map.reserved38},
            Extended{map.transform}, map.fileName, map.crop, Extended{map.offset}, Extended{map.scale},
            map.fileReference, map.folderName, Extended{map.amount}, Extended{map.transform2},
            map.frameNumber, map.word468, map.filterSize, map.sampleCount);
  for (MapRec::Span& span : map.spans) in.Fields(Extended{span.offset}, Extended{span.scale});
  RequirePlace(in, map.transform);
}

void Decode(RecordReader& in, CompactMapRec& map) {
  in.Fields(map.flags, map.target, map.projection, map.transform, map.crop, map.reserved142, map.offset,
            map.scale, map.amount, map.reserved230, map.fileReference, map.filterSize, map.sampleCount);
  RequirePlace(in, map.transform);
}

void Decode(RecordReader& in, TransformPairRec& pair) {
  in.Fields(pair.transform);
  pair.motionTransform = pair.transform;
  in.Fields(pair.motionTransform);
  RequirePlace(in, pair.transform);
  RequirePlace(in, pair.motionTransform);
}

void Decode(RecordReader& in, ShaderHeaderRec& header) {
  in.Fields(Whole{header.transform}, header.libraryReference, header.target, header.amount, header.bumpScale,
            header.parameterSize);
  header.parameters = nullptr;
  if (header.parameterSize > in.BytesLeft()) return;
  header.parameters = static_cast<uint8_t*>(EngineAlloc(header.parameterSize));
  if (header.parameters) in.ReadBytes(header.parameters, header.parameterSize);
}

// ---- Single values ----

namespace {

template <class Value>
Value ReadValue(FileSpec* file) {
  Value value;
  RecordReader(file, sizeof value).Fields(value);
  return value;
}

}  // namespace

void ReadRaw4(FileSpec* file, void* bytes) { BfioReadBytes(file, bytes, 4); }
void WriteRaw4(FileSpec* file, const void* bytes) { BfioWriteBytes(file, bytes, 4); }

Rect16 ReadRect16(FileSpec* file) { return ReadValue<Rect16>(file); }
Vec3 ReadFloat3(FileSpec* file) { return ReadValue<Vec3>(file); }
Point ReadDouble3(FileSpec* file) { return ReadValue<Point>(file); }
Matrix4d ReadMatrix4d(FileSpec* file) { return ReadValue<Matrix4d>(file); }

void WriteMatrix4d(FileSpec* file, const Matrix4d& matrix) {
  for (const auto& row : matrix.m) {
    for (const double& value : row) BfioWriteReversed(file, &value, sizeof value);
  }
}

ShortLong ReadShortLong(FileSpec* file) {
  const uint16_t first = BfioReadShort(file);
  return {first, BfioReadLong(file)};
}

ImageInfoRec ReadImageInfo(FileSpec* file) {
  uint8_t stored[sizeof(ImageInfoRec)];
  BfioReadBlock(file, stored, sizeof stored);
  return DecodeImageInfo(stored);
}

}  // namespace engine
