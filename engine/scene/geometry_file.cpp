#include "engine/scene/geometry_file.h"

#include <cstring>

#include "common/four_char_code.h"
#include "engine/plugins/plugin_runner.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/progress.h"
#include "engine/scene/deformations/morph_targets.h"
#include "engine/scene/geometry_elements.h"
#include "engine/scene/group_flags.h"
#include "engine/scene/group_geometry.h"
#include "engine/scene/group_lifecycle.h"
#include "engine/scene/number_rows.h"
#include "engine/scene/record_stores.h"

// A group is a FORM of type 'GRUP'. Each chunk is an id, a 32-bit size and that many bytes, without padding:
//   CORD, DCOR  vertices as three floats or three doubles
//   CVRT, NVRT, TVRT, BVRT  colour, normal, texture coordinates or bump matrix of every vertex
//   ELEM  facets
// Coordinates come first.
namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("RFAC");

// The group being read, and what has been seen of it.
struct GroupForm {
  FileSpec* file;
  GroupRec* group;
  bool hasColors = false, hasNormals = false, hasTextures = false, hasBumps = false;
  uint32_t vertexCount = 0;  // in camera space, ready for facets; streaks add others behind them

  bool Wants(uint32_t groupFlags) const { return (group->flags & groupFlags) == groupFlags; }
};

// ---- Vertices ----

template <Number T>
void ReadPoints(GroupForm& form, uint32_t size) {
  GrprFinishGroup(form.group, true);
  if (!form.Wants(kGroupActive)) return;
  const uint32_t count = size / NumberRows<T, 3>::kRowSize;
  NumberRows<T, 3> points(form.file, count);
  BeginProgress("Reading Coordinates", "Coordinate", count);
  for (uint32_t i = 0; i < count && WorkStep(i, int32_t(i)); ++i) {
    const T* point = points.Next();
    RrtnAddVertex(form.group, point[0], point[1], point[2]);
  }
  EndProgress();
}

void RfacReadCoordinates(GroupForm& form, uint32_t size) { ReadPoints<float>(form, size); }
void RfacReadDoubleCoordinates(GroupForm& form, uint32_t size) { ReadPoints<double>(form, size); }

struct VertexPart {
  const char* title;
  const char* unit;
  int32_t place;
  int32_t errorNumber;  // when there is not one for each vertex
};

// Answers whether the group has the part now.
template <Number T, int columns>
bool ReadVertexPart(GroupForm& form, uint32_t size, const VertexPart& part) {
  NumberRows<T, columns> rows(form.file, form.group->vertices.count);
  const uint32_t count = size / rows.kRowSize;
  if (count != form.group->vertices.count) {
    ReportInternalError(kModule, part.errorNumber, int32_t(count), form.file);
    return false;
  }
  BeginProgress(part.title, part.unit, count);
  uint32_t done = 0;
  ForEachRecord<VertexRec>(form.group->vertices, [&](VertexRec& vertex) {
    std::memcpy(&vertex.At<uint8_t>(part.place), rows.Next(), rows.kRowSize);
    ++done;
    return WorkStep(done, int32_t(done));
  });
  EndProgress();
  return true;
}

void RfacReadColorVertices(GroupForm& form, uint32_t size) {
  if (!form.Wants(kGroupActive | kGroupReadsColors)) return;
  form.hasColors =
      ReadVertexPart<uint8_t, 4>(form, size, {"Reading Color Vertices", "Vertex", form.group->colorPlace, 1});
}

void RfacReadNormalVertices(GroupForm& form, uint32_t size) {
  if (!form.Wants(kGroupActive | kGroupReadsNormals)) return;
  form.hasNormals =
      ReadVertexPart<float, 3>(form, size, {"Reading Normal Vertices", "Vertex", form.group->normalPlace, 2});
}

void RfacReadTextureVertices(GroupForm& form, uint32_t size) {
  if (!form.Wants(kGroupActive | kGroupReadsTextures)) return;
  form.hasTextures = ReadVertexPart<float, 3>(
      form, size, {"Reading Texture Vertices", "Vertex", form.group->texturePlace, 3});
}

void RfacReadBumpMatrices(GroupForm& form, uint32_t size) {
  if (!form.Wants(kGroupActive | kGroupReadsTextures)) return;
  if (!(form.group->mapFlags & (kMapsDisplace | kMapsBump))) return;
  form.hasBumps =
      ReadVertexPart<float, 9>(form, size, {"Reading Bump Matrices", "Matrix", form.group->bumpPlace, 4});
}

// ---- Facets ----

// Parts that the file did not bring are not there.
void RfacCheckVertexParts(const GroupForm& form) {
  uint32_t missing = 0;
  if (!form.hasColors) missing |= kGroupReadsColors | kGroupHasColors;
  if (!form.hasNormals) missing |= kGroupReadsNormals | kGroupHasNormals;
  if (!form.hasTextures || !form.hasBumps) missing |= kGroupReadsTextures;
  form.group->flags &= ~missing;
}

void ReadElements(GroupForm& form, uint32_t size) {
  if (!form.Wants(kGroupActive)) return;
  if (form.group->vertices.count == 0) {
    return ReportInternalError(kModule, 6, int32_t(BfioTell(form.file)), form.file);
  }
  if (form.vertexCount == 0) {
    form.vertexCount = form.group->vertices.count;
    RfacCheckVertexParts(form);
    RrtnApplyMorphs(form.group);
    RrtnTransformVertices(form.group);
  }
  RfacReadFacets(form.file, form.group, form.vertexCount, size);
}

// ---- The form ----

// What a group has no use for is left for the caller to skip.
void ReadChunk(GroupForm& form, uint32_t id, uint32_t size) {
  switch (id) {
    case FourCC("CORD"):
      return RfacReadCoordinates(form, size);
    case FourCC("DCOR"):
      return RfacReadDoubleCoordinates(form, size);
    case FourCC("CVRT"):
      return RfacReadColorVertices(form, size);
    case FourCC("NVRT"):
      return RfacReadNormalVertices(form, size);
    case FourCC("TVRT"):
      return RfacReadTextureVertices(form, size);
    case FourCC("BVRT"):
      return RfacReadBumpMatrices(form, size);
    case FourCC("ELEM"):
      return ReadElements(form, size);
  }
}

void RfacReadGeometryChunks(int64_t bytesLeft, int32_t groupId, FileSpec* file) {
  GroupForm form{file, GrprNewGroup(groupId, nullptr, false)};
  if (!form.group) return;
  while (bytesLeft != 0 && !errors.AbortFlag) {
    uint32_t id, size;
    BfioReadChunkHeader(file, &id, &size);
    bytesLeft -= 8 + int64_t(size);
    const int64_t end = BfioTell(file) + size;
    if (bytesLeft >= 0 && size > 0) ReadChunk(form, id, size);
    if (bytesLeft < 0 || BfioTell(file) > end) ReportInternalError(kModule, 8, int32_t(id), file);
    BfioSeek(file, end);
  }
  if (!errors.AbortFlag) GrprCompleteGroup(form.group);
  if (!errors.AbortFlag) RplgRunPending();
}

}  // namespace

void RfacReadGeometryFile(FileSpec* file, int32_t groupId, uint32_t offset) {
  if (offset >= BfioGetLength(file)) return ReportInternalError(kModule, 9, int32_t(offset), file);
  BfioSeek(file, offset);
  const uint32_t id = BfioReadLong(file);
  if (id != FourCC("FORM")) return ReportInternalError(kModule, 11, int32_t(id), file);
  const uint32_t size = BfioReadLong(file);
  if (BfioReadLong(file) != FourCC("GRUP")) return ReportInternalError(kModule, 10, int32_t(offset), file);
  RfacReadGeometryChunks(int64_t(size) - 4, groupId, file);
}

}  // namespace engine
