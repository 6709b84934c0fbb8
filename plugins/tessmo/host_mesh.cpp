#include "plugins/tessmo/host_mesh.h"

#include <algorithm>
#include <cmath>

#include "plugins/sdk/host.h"
#include "plugins/sdk/progress.h"
#include "plugins/tessmo/color_word.h"

namespace plugins {

using namespace plugin_protocol;

// ---- Space ----

// Rounding leaves an inverse even to a matrix that flattens space, but one that leads elsewhere.
static bool LeadsBack(const Matrix& there, const Matrix& back) {
  constexpr double kTolerance = 0.001;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      double sum = row == column ? -1 : 0;
      for (int i = 0; i < 3; ++i) sum += there.m[row][i] * back.m[i][column];
      if (!(std::abs(sum) < kTolerance)) return false;
    }
  }
  return true;
}

bool SpaceChange::SetOutwards(const Matrix& matrix) {
  outwards = matrix;
  return Invert(inwards, outwards) && LeadsBack(outwards, inwards);
}

Vector3 SpaceChange::Enter(const double (&vector)[3]) const {
  double moved[3] = {vector[0], vector[1], vector[2]};
  TransformPoint(moved, inwards);
  return {float(moved[0]), float(moved[1]), float(moved[2])};
}

void SpaceChange::Leave(const Vector3& vector, double (&out)[3]) const {
  out[0] = vector.x, out[1] = vector.y, out[2] = vector.z;
  TransformPoint(out, outwards);
}

bool HostSpace::Load() {
  PluginHostEnvironment& host = GetHostEnvironment();
  PluginSetMatrices(host, nullptr);
  if (!motion.SetOutwards(host.matrices.previousObject)) {  // the group grows from nothing
    SetIdentity(motion.inwards);
    SetIdentity(motion.outwards);
  }
  return places.SetOutwards(host.matrices.object) && normals.SetOutwards(host.matrices.objectNormals);
}

// ---- Reading ----

static Vector3 ToVector(const double (&vector)[3]) {
  return {float(vector[0]), float(vector[1]), float(vector[2])};
}

bool TessmoReadVertices(const GetGroupBlock& group, const HostSpace& space, TessmoMesh& mesh) {
  constexpr uint32_t kStep = 200, kParts[] = {kHasNormals, kHasTextures, kHasColors, kHasMotion};
  PluginProgressStart("Reading vertices", group.vertexCount);
  mesh.points.reserve(group.vertexCount);
  for (int i = 0; i < kVertexValues; ++i) {
    if (group.parts & kParts[i]) mesh.values[i].reserve(group.vertexCount);
  }
  GetVertexBlock vertex;
  vertex.group = group.group;
  for (vertex.number = 1; vertex.number <= group.vertexCount; ++vertex.number) {
    if (vertex.number % kStep == 0 && !PluginProgressStep(kStep)) return false;
    if (!PluginCallHost(Code("GETV"), vertex)) return false;
    mesh.points.push_back(space.places.Enter(vertex.position));
    if (group.parts & kHasNormals) mesh.values[kNormal].push_back(space.normals.Enter(vertex.normal));
    if (group.parts & kHasTextures) mesh.values[kTexture].push_back(ToVector(vertex.texture));
    if (group.parts & kHasColors) mesh.values[kColor].push_back(ColorOfWord(vertex.color));
    if (group.parts & kHasMotion) mesh.values[kMotion].push_back(space.motion.Enter(vertex.motion));
  }
  return true;
}

static bool IsMarker(const TessmoMesh& mesh, const TessmoFacet& quad) {
  if (!mesh.Has(kTexture)) return false;
  for (int i = 0; i < 4; ++i) {
    if (!AreInOnePlace(mesh.points[quad.corners[i]], mesh.points[quad.corners[(i + 1) % 4]])) return false;
  }
  return true;
}

static void TakeMarker(const TessmoFacet& quad, TessmoMesh& mesh) {
  mesh.marker.isThere = true;
  for (int i = 0; i < 4; ++i) {
    const uint32_t corner = quad.corners[i];
    mesh.marker.corners[i] = {mesh.points[corner],
                              mesh.Has(kNormal) ? mesh.values[kNormal][corner] : Vector3{0, 0, 1},
                              mesh.values[kTexture][corner]};
  }
}

static void AddFacet(const TessmoFacet& facet, bool splitQuads, TessmoMesh& mesh) {
  if (facet.count == 4 && IsMarker(mesh, facet)) return TakeMarker(facet, mesh);
  if (facet.count == 3 || !splitQuads) return mesh.facets.push_back(facet);
  const auto& corners = facet.corners;
  for (const int second : {1, 2}) {
    mesh.facets.push_back({{corners[0], corners[second], corners[second + 1]}, facet.color, 3});
  }
}

bool TessmoReadFacets(const GetGroupBlock& group, bool splitQuads, TessmoMesh& mesh) {
  constexpr uint32_t kStep = 100;
  PluginProgressStart("Reading facets", group.facetCount);
  mesh.facets.reserve(group.facetCount);
  GetFacetBlock stored;
  stored.group = group.group;
  for (stored.number = 1; stored.number <= group.facetCount; ++stored.number) {
    if (stored.number % kStep == 0 && !PluginProgressStep(kStep)) return false;
    if (!PluginCallHost(Code("GETF"), stored)) return false;
    if (stored.vertexCount != 3 && stored.vertexCount != 4) continue;  // points and lines
    TessmoFacet facet{.color = stored.color, .count = int16_t(stored.vertexCount)};
    for (int i = 0; i < facet.count; ++i) {
      facet.corners[i] = stored.vertices[i] - 1;
      if (facet.corners[i] >= mesh.points.size()) return CurrentCall().Fail(kBadRecord), false;
    }
    AddFacet(facet, splitQuads, mesh);
  }
  return true;
}

bool TessmoReadWeights(const GetGroupBlock& group, TessmoMesh& mesh) {
  GetWeightsBlock request;
  request.group = group.group;
  request.map = 1;
  if (!PluginCallHost(Code("GETW"), request) || !request.weights) {
    PluginForgive();
    return false;
  }
  mesh.weights.resize(mesh.points.size());
  std::transform(request.weights, request.weights + mesh.points.size(), mesh.weights.begin(),
                 [](uint8_t weight) { return float(weight) * (1 / 255.0f); });
  return true;
}

// ---- Writing ----

static bool WriteMarker(const MarkerQuad& marker, const HostSpace& space) {
  AddFacetBlock quad;
  quad.color = UINT32_MAX;
  quad.vertexCount = 4;
  for (int i = 0; i < 4; ++i) {
    const MarkerQuad::Corner& corner = marker.corners[i];
    AddVertexBlock vertex;
    vertex.color = UINT32_MAX;
    space.places.Leave(corner.position, vertex.position);
    space.normals.Leave(corner.normal, vertex.normal);
    std::ranges::copy(vertex.position, vertex.motion);
    vertex.texture[0] = corner.texture.x, vertex.texture[1] = corner.texture.y,
    vertex.texture[2] = corner.texture.z;
    if (!PluginCallHost(Code("ADDV"), vertex)) return false;
    quad.vertices[i] = vertex.number;
  }
  return PluginCallHost(Code("ADDF"), quad);
}

bool TessmoWriteGroup(const TessmoMesh& mesh, const LinkedVertices& linked, const HostSpace& space) {
  uint32_t firstNumber = 1;
  for (const LinkedVertices::Vertex& from : linked.vertices) {
    const auto value = [&](VertexValue kind) { return mesh.values[kind][from.values]; };
    AddVertexBlock vertex;
    space.places.Leave(mesh.points[from.place], vertex.position);
    vertex.color = mesh.Has(kColor) ? WordOfColor(value(kColor)) : UINT32_MAX;
    vertex.normal[2] = -1;
    if (mesh.Has(kNormal)) space.normals.Leave(value(kNormal), vertex.normal);
    if (mesh.Has(kMotion)) space.motion.Leave(value(kMotion), vertex.motion);
    if (mesh.Has(kTexture)) {
      const Vector3 texture = value(kTexture);
      vertex.texture[0] = texture.x, vertex.texture[1] = texture.y, vertex.texture[2] = texture.z;
    }
    if (!PluginCallHost(Code("ADDV"), vertex)) return false;
    if (&from == linked.vertices.data()) firstNumber = vertex.number;
  }
  for (const TessmoFacet& from : mesh.facets) {
    AddFacetBlock facet;
    facet.color = from.color;
    facet.vertexCount = uint16_t(from.count);
    for (int i = 0; i < from.count; ++i) facet.vertices[i] = firstNumber + linked.numberOf[from.corners[i]];
    if (!PluginCallHost(Code("ADDF"), facet)) return false;
  }
  return !mesh.marker.isThere || WriteMarker(mesh.marker, space);
}

}  // namespace plugins
