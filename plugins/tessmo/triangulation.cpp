#include "plugins/tessmo/triangulation.h"

#include "plugins/sdk/host.h"
#include "plugins/tessmo/host_mesh.h"
#include "plugins/tessmo/subdivision.h"

namespace plugins {

using namespace plugin_protocol;

static bool Applies(const TessmoInstance& settings) {
  if (IsInRenderer()) {
    return settings.weighting != TessmoInstance::kWeightMap &&
           settings.applyWhen != TessmoInstance::kOutsideRenderer;
  }
  return settings.applyWhen != TessmoInstance::kInRenderer;
}

// As set, as far as the group has what it takes.
static TessmoInstance::Weighting ChooseWeighting(const TessmoInstance& settings, const GetGroupBlock& group,
                                                 TessmoMesh& mesh) {
  using enum TessmoInstance::Weighting;
  switch (settings.weighting) {
    case kWeightMap:
      return TessmoReadWeights(group, mesh) ? kWeightMap : kUniform;
    case kVertexColors:
      return mesh.Has(kColor) ? kVertexColors : kUniform;
    case kFacetColors:
      return kFacetColors;
    default:  // of a damaged block, too
      return kUniform;
  }
}

// The source goes last of all, so that it is still there after a failure.
static bool ReplaceGroup(const TessmoInstance& settings, const GetGroupBlock& group, const TessmoMesh& mesh,
                         const HostSpace& space) {
  LinkedVertices linked;
  if (!mesh.facets.empty() && !TessmoLinkVertices(mesh, linked)) return false;
  if (IsInRenderer() || !settings.keepSource) {
    GroupBlock source;
    source.group = group.group;
    if (!PluginCallHost(Code("DELG"), source)) return false;
  }
  if (mesh.facets.empty()) return true;
  if (IsInRenderer()) {
    NewGroupBlock target;
    target.model = group.group;
    target.parts = group.parts;
    if (!PluginCallHost(Code("ADDG"), target)) return false;
  }
  return TessmoWriteGroup(mesh, linked, space);
}

static bool TriangulateGroup(const TessmoInstance& settings, const GetGroupBlock& group,
                             const HostSpace& space) {
  TessmoMesh mesh;
  if (!TessmoReadVertices(group, space, mesh)) return false;
  if (!TessmoReadFacets(group, settings.splitQuads, mesh)) return false;
  const TessmoInstance::Weighting weighting = ChooseWeighting(settings, group, mesh);
  TessmoRemoveDegenerateFacets(mesh);
  TessmoRemoveDuplicateFacets(mesh);
  if (settings.maximumSteps > 0 && !TessmoSubdivide(mesh, settings, weighting)) return false;
  return ReplaceGroup(settings, group, mesh, space);
}

void TessmoTriangulate(const TessmoInstance& settings, uint32_t groupCount) {
  HostSpace space;
  if (!Applies(settings) || !space.Load()) return;
  for (uint32_t index = 1; index <= groupCount; ++index) {
    GetGroupBlock group;
    group.index = index;
    if (!PluginCallHost(Code("GETG"), group)) {
      PluginForgive();
    } else if (group.vertexCount > 0 && group.facetCount > 0 && !TriangulateGroup(settings, group, space)) {
      return;
    }
  }
}

}  // namespace plugins
