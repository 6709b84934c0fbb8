#include "tests/plugins/test_geometry.h"

#include <algorithm>

#include "engine/plugins/protocol/plugin_entry.h"
#include "tests/plugins/served_calls.h"

// Builds a tetrahedron. A group with descendants takes or duplicates their geometry instead, and moves it.
using namespace plugin_protocol;

namespace {

// The engine serves one group after the other, so what SETM brings can wait here for GENM.
Matrix objectToCamera, previousToCamera;

// ---- The tetrahedron ----

void Place(double (&point)[3], const double (&corner)[3], const double (&offset)[3], const Matrix& matrix) {
  for (int axis = 0; axis < 3; ++axis) {
    point[axis] = matrix.m[3][axis];
    for (int i = 0; i < 3; ++i) point[axis] += (corner[i] + offset[i]) * matrix.m[i][axis];
  }
}

AddVertexBlock VertexAt(const double (&corner)[3], const double (&offset)[3]) {
  AddVertexBlock vertex;
  Place(vertex.position, corner, offset, objectToCamera);
  Place(vertex.motion, corner, offset, previousToCamera);
  return vertex;
}

int32_t BuildTetrahedron(const PluginRecordHeader& call, const TestGeometry& order) {
  constexpr double kCorners[4][3] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  constexpr uint32_t kFacets[4][3] = {{1, 2, 3}, {1, 2, 4}, {1, 3, 4}, {2, 3, 4}};

  StatusBlock progress;
  progress.title = {.length = 13, .characters = "Test geometry"};
  for (const auto& corner : kCorners) {
    AddVertexBlock vertex = VertexAt(corner, order.offset);
    if (const int32_t failure = Ask(call, Code("ADDV"), vertex)) return failure;
    progress.fraction = float(vertex.number) / 4;
    if (const int32_t failure = Ask(call, Code("STAT"), progress)) return failure;
  }
  for (const auto& corners : kFacets) {
    AddFacetBlock facet;
    facet.color = order.color;
    facet.vertexCount = 3;
    std::copy_n(corners, 3, facet.vertices);
    if (const int32_t failure = Ask(call, Code("ADDF"), facet)) return failure;
  }
  return kDone;
}

// ---- Descendants ----

int32_t TakeGeometry(const PluginRecordHeader& call, const GetGroupBlock& from, const double (&offset)[3]) {
  uint32_t numbersBefore = 0;  // of the vertices that this group has already
  for (uint32_t i = 1; i <= from.vertexCount; ++i) {
    GetVertexBlock vertex;
    vertex.group = from.group;
    vertex.number = i;
    if (const int32_t failure = Ask(call, Code("GETV"), vertex)) return failure;
    AddVertexBlock moved;
    for (int axis = 0; axis < 3; ++axis) {
      moved.position[axis] = vertex.position[axis] + offset[axis];
      moved.motion[axis] = vertex.motion[axis] + offset[axis];
    }
    if (const int32_t failure = Ask(call, Code("ADDV"), moved)) return failure;
    numbersBefore = moved.number - i;
  }
  for (uint32_t i = 1; i <= from.facetCount; ++i) {
    GetFacetBlock facet;
    facet.group = from.group;
    facet.number = i;
    if (const int32_t failure = Ask(call, Code("GETF"), facet)) return failure;
    AddFacetBlock copy;
    copy.color = facet.color;
    copy.vertexCount = facet.vertexCount;
    for (int corner = 0; corner < 4; ++corner) copy.vertices[corner] = facet.vertices[corner] + numbersBefore;
    if (const int32_t failure = Ask(call, Code("ADDF"), copy)) return failure;
  }
  GroupBlock taken;
  taken.group = from.group;
  return Ask(call, Code("DELG"), taken);
}

int32_t Duplicate(const PluginRecordHeader& call, const GetGroupBlock& from, const TestGeometry& order) {
  DuplicateGroupBlock copy;
  copy.source = from.group;
  copy.object = from.object;
  copy.previousObject = from.previousObject;
  for (int axis = 0; axis < 3; ++axis) {
    copy.object.m[3][axis] += order.offset[axis];
    copy.previousObject.m[3][axis] += order.offset[axis];
  }
  const int32_t failure = Ask(call, Code("DUPG"), copy);
  if (failure || !order.looksAtCopies) return failure;
  GroupRecordBlock information;
  information.group = copy.group;
  return Ask(call, Code("GINF"), information);
}

int32_t MoveDescendants(const PluginRecordHeader& call, const TestGeometry& order) {
  GetGroupBlock group;
  for (group.index = 1; Ask(call, Code("GETG"), group) == kDone; ++group.index) {
    const int32_t failure =
        order.duplicates ? Duplicate(call, group, order) : TakeGeometry(call, group, order.offset);
    if (failure) return failure;
  }
  return kDone;
}

// ---- The calls ----

int32_t SetMatrices(const SetMatricesRecord& record, const TestGeometry& order) {
  objectToCamera = record.object;
  previousToCamera = record.previousObject;
  return order.leavesMemory ? LeaveMemory(record.header) : int32_t(kDone);
}

int32_t Generate(const GenerateRecord& record, const TestGeometry& order) {
  return record.descendants ? MoveDescendants(record.header, order) : BuildTetrahedron(record.header, order);
}

}  // namespace

int32_t ServeHost(uint32_t selector, uint32_t, void* record) {
  return Serve<TestGeometry>(selector, record, [=](const TestGeometry& order) -> int32_t {
    if (selector == Code("SETM")) return SetMatrices(*static_cast<const SetMatricesRecord*>(record), order);
    if (selector == Code("GENM")) return Generate(*static_cast<const GenerateRecord*>(record), order);
    return kUnsupported;
  });
}
