#include <bit>

#include "engine/plugins/group_description.h"
#include "engine/plugins/host_functions.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/progress.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/group_flags.h"
#include "engine/scene/group_lifecycle.h"
#include "engine/scene/record_stores.h"
#include "engine/surfaces/facet_sample.h"
#include "engine/surfaces/surface_passes.h"

// A plug-in builds one group at a time, its target. What it has built stays in camera space until the plug-in
// is done, so that it can be read and duplicated.
namespace engine {

using namespace plugin_protocol;

namespace {

// ---- Duplicates ----

// From the source in camera space to its duplicate, now and at the previous point in time.
struct DuplicateMoves {
  Matrix4d now, previous;
};

void PlaceDuplicate(const PluginCallRec& call, GroupRec* source) {
  GroupRec* target = call.target;
  target->transform = call.duplicateTransform;
  target->previousTransform = call.duplicatePreviousTransform;
  target->inverseTransform = MatrixInvert4d(target->transform);
  target->inversePreviousTransform = MatrixInvert4d(target->previousTransform);
  target->flags &= ~kGroupFacingKnown;
  const bool isMirrored = ClcsIsFrontFacing(*source) != ClcsIsFrontFacing(*target);
  if (isMirrored) target->seenSides = Turned(target->seenSides);
}

bool IsOutOfView(const PluginCallRec& call, const Matrix4d& move) {
  if (call.deformations.now || !GrprMayCull(call.target)) return false;
  ClcsCalcExtents(call.duplicated);
  return !ClcsGroupBoxVisible(call.duplicated, &move);
}

void MovePoint(Point& point, const Matrix4d& matrix) { TransformPoint4d(point.x, point.y, point.z, matrix); }

// Groups that plug-ins made themselves keep the share of the way that blurs in place of its start.
void RestorePreviousPosition(const GroupRec& source, WholeVertex& vertex) {
  if (source.flags & kGroupPluginGeometry || frame.motionFactor == 0) return;
  Point way;
  PointScale(way, PointSubtract(way, vertex.motion, vertex.position), 1 / frame.motionFactor);
  vertex.motion = {vertex.position.x + way.x, vertex.position.y + way.y, vertex.position.z + way.z};
}

void CopyVertices(PluginCallRec& call, const DuplicateMoves& moves) {
  const GroupRec& source = *call.duplicated;
  const Matrix4d normalMove = NormalTransform(MatrixInvert4d(moves.now));
  ForEachRecord<VertexRec>(source.vertices, [&](const VertexRec& stored) {
    WholeVertex vertex = ReadVertex(source, stored);
    RestorePreviousPosition(source, vertex);
    MovePoint(vertex.position, moves.now);
    MovePoint(vertex.motion, moves.previous);
    MovePoint(vertex.normal, normalMove);
    return AddVertex(call, vertex) && CheckHostCallback();
  });
}

// Half of a quadrangle also refers to the corner that it lost.
uint32_t CornersToCopy(const FacetRec& facet) {
  const auto count = uint32_t(facet.VertexCount());
  return count == 3 && facet.vertex[3] ? 4 : count;
}

void CopyFacets(const PluginCallRec& call, uint32_t firstVertex) {
  GroupRec *source = call.duplicated, *target = call.target;
  ForEachRecord<FacetRec>(source->facets, [=](const FacetRec& stored) {
    FacetRec facet = CopyOfFacet(stored);
    facet.flags &= kFacetStreak;
    for (uint32_t i = 0; i < CornersToCopy(stored); ++i) {
      facet.vertex[i] = ClcsVertexAt(target, firstVertex + ClcsVertexIndex(source, stored.vertex[i]));
      if (!facet.vertex[i]) return false;
    }
    AddFacet(target, facet, uint32_t(stored.VertexCount()));
    return CheckHostCallback();
  });
}

void HostBuildPluginGroup(PluginCallRec& call) {
  GroupRec* source = call.duplicated;
  const DuplicateMoves moves{
      MatrixProduct(source->inverseTransform, call.duplicateTransform),
      MatrixProduct(source->inversePreviousTransform, call.duplicatePreviousTransform)};
  PlaceDuplicate(call, source);
  GrprFinishGroup(call.target, false);
  if (!IsOutOfView(call, moves.now)) {
    const uint32_t firstVertex = call.target->vertices.count;
    CopyVertices(call, moves);
    if (!errors.AbortFlag) CopyFacets(call, firstVertex);
  }
}

// ---- One target after the other ----

void EndTarget(PluginCallRec& call) {
  if (call.duplicated && !errors.AbortFlag) HostBuildPluginGroup(call);
  if (call.target) GrprFinishGroup(call.target, false);
  call.target = call.duplicated = nullptr;
}

bool HostNewChildGroup(PluginCallRec& call, const GroupRec* model) {
  SetProgressEnabled(false);  // the display is the plug-in's
  EndTarget(call);
  call.target = GrprNewGroup(-1, model, false);
  SetProgressEnabled(true);
  if (!call.firstMade) call.firstMade = call.target;
  return call.target;
}

}  // namespace

int32_t HostCopyGroup(PluginCallRec& call, NewGroupBlock& block) {
  const GroupRec* model = block.model ? FindGroup(call, block.model) : call.plugin;
  if (!model) return kHostBadBlock;
  if (!HostNewChildGroup(call, model)) return kHostFailed;
  GrprSetGroupFlags(call.target, block.parts);
  return kHostDone;
}

int32_t HostAddGroup(PluginCallRec& call, NewGroupBlock& block) {
  const int32_t result = HostCopyGroup(call, block);
  if (result == kHostDone) block.group = call.target;
  return result;
}

int32_t HostDuplicateGroup(PluginCallRec& call, DuplicateGroupBlock& block) {
  GroupRec* source = FindGroup(call, block.source);
  if (!source) return kHostBadBlock;
  if (!HostNewChildGroup(call, source)) return kHostFailed;
  call.duplicated = source;
  call.duplicateTransform = std::bit_cast<Matrix4d>(block.object);
  call.duplicatePreviousTransform = std::bit_cast<Matrix4d>(block.previousObject);
  block.group = call.target;
  return kHostDone;
}

void HostCloseTarget(PluginCallRec& call) {
  EndTarget(call);
  GroupRec* next;
  for (GroupRec* group = call.firstMade; group; group = next) {
    next = group->next;
    GrprCompleteGroup(group);  // may free it
  }
  call.firstMade = call.lastNamed = nullptr;
}

}  // namespace engine
