#include <algorithm>
#include <bit>

#include "common/four_char_code.h"
#include "engine/plugins/host_functions.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/group_flags.h"
#include "engine/scene/group_geometry.h"
#include "engine/scene/record_stores.h"

// Numbers of vertices and facets count from 1.
namespace engine {

using namespace plugin_protocol;

// A plug-in that names its own group means the one that it is building. There may be none.
static GroupRec* GroupToRead(const PluginCallRec& call, GroupRec& named) {
  return &named == call.plugin ? call.target : &named;
}

static bool IsNumberOf(const RecordStore& store, uint32_t number) {
  return number > 0 && number <= store.count;
}

// ---- Vertices ----

static void StorePoint(double (&to)[3], const Point& point) {
  to[0] = point.x, to[1] = point.y, to[2] = point.z;
}

WholeVertex ReadVertex(const GroupRec& group, const VertexRec& vertex) {
  const Point& position = vertex.position;
  WholeVertex whole{
      .position = position, .normal = {}, .motion = position, .texture = position, .color = group.color};
  if (group.flags & kGroupHasColors) whole.color = vertex.At<ColorARGB>(group.colorPlace);
  if (group.flags & kGroupHasNormals) whole.normal = PointFromVec3(vertex.At<Vec3>(group.normalPlace));
  if (group.flags & kGroupHasMotion) whole.motion = PointFromVec3(vertex.At<Vec3>(group.motionPlace));
  if (group.flags & kGroupHasTextures) {
    whole.texture = PointFromVec3(vertex.At<Vec3>(group.texturePlace));
  } else {
    Point& texture = whole.texture;
    TransformPoint4d(texture.x, texture.y, texture.z, group.inverseTransform);
  }
  return whole;
}

int32_t HostGetVertex(PluginCallRec& call, GroupRec& named, GetVertexBlock& block) {
  GroupRec* group = GroupToRead(call, named);
  if (!group || !IsNumberOf(group->vertices, block.number)) return kHostBadBlock;
  const VertexRec* stored = ClcsVertexAt(group, block.number - 1);
  if (!stored) return kHostFailed;
  const WholeVertex vertex = ReadVertex(*group, *stored);
  block.color = std::bit_cast<uint32_t>(vertex.color);
  StorePoint(block.normal, vertex.normal);
  StorePoint(block.position, vertex.position);
  StorePoint(block.motion, vertex.motion);
  StorePoint(block.texture, vertex.texture);
  return kHostDone;
}

bool AddVertex(PluginCallRec& call, const WholeVertex& vertex) {
  GroupRec* target = call.target;
  const Point& position = vertex.position;
  VertexRec* added = RrtnAddVertex(target, position.x, position.y, position.z);
  if (!added) return false;
  const uint32_t flags = target->flags;
  if (flags & kGroupHasColors) added->At<ColorARGB>(target->colorPlace) = vertex.color;
  if (flags & kGroupHasNormals) Vec3FromPoint(added->At<Vec3>(target->normalPlace), vertex.normal);
  if (flags & kGroupHasMotion) Vec3FromPoint(added->At<Vec3>(target->motionPlace), vertex.motion);
  if (flags & kGroupHasTextures) Vec3FromPoint(added->At<Vec3>(target->texturePlace), vertex.texture);

  if (call.deformations.now) RrtnDeformViewSpacePoint(call.plugin, call.deformations, target, added);
  if ((flags & (kGroupHasMotion | kGroupPluginGeometry)) == kGroupHasMotion) {
    RrtnSetMotionPosition(call.plugin, target, added);
  }
  return !errors.AbortFlag;
}

int32_t HostAddVertex(PluginCallRec& call, AddVertexBlock& block) {
  if (!call.target) return kHostFailed;
  GrprFinishGroup(call.target, false);
  const WholeVertex vertex{.position = std::bit_cast<Point>(block.position),
                           .normal = std::bit_cast<Point>(block.normal),
                           .motion = std::bit_cast<Point>(block.motion),
                           .texture = std::bit_cast<Point>(block.texture),
                           .color = std::bit_cast<ColorARGB>(block.color)};
  if (!AddVertex(call, vertex)) return kHostFailed;
  block.number = call.target->vertices.count;
  return kHostDone;
}

// ---- Reading facets ----

// Points and lines whose sizes are not in world units have them in pixels here, and in samples inside.
static float SizeUnit(const GroupRec& group) {
  return group.flags & kGroupPolylines ? 1 : float(frame.settings.raster.samplesPerSide);
}

int32_t HostGetFacet(PluginCallRec& call, GroupRec& named, GetFacetBlock& block) {
  GroupRec* group = GroupToRead(call, named);
  if (!group || !IsNumberOf(group->facets, block.number)) return kHostBadBlock;
  const FacetRec* facet = ClcsFacetAt(group, block.number - 1);
  if (!facet) return kHostFailed;
  const auto numberOf = [=](const VertexRec* vertex) {
    return vertex ? ClcsVertexIndex(group, vertex) + 1 : 0;
  };
  const int count = facet->VertexCount();
  block.color = std::bit_cast<uint32_t>(facet->color);
  block.vertexCount = uint16_t(count);
  for (int i = 0; i < 4; ++i) {
    const bool isSize = count <= 2 && i >= 2;
    block.vertices[i] = isSize ? std::bit_cast<uint32_t>(facet->line.width[i - 2] / SizeUnit(*group))
                               : numberOf(facet->vertex[i]);
  }
  return kHostDone;
}

// ---- Adding facets ----

void AddFacet(GroupRec* target, FacetRec& facet, uint32_t vertexCount) {
  if ((target->flags & (kGroupGeometricBlur | kGroupPluginGeometry)) == kGroupGeometricBlur) {
    RrtnMakeStreak(target, facet, vertexCount);
  }
  RrtnAddFacet(target, facet, vertexCount, QuadSplit::none);
}

// How many corners the facet has: a number of 0 ends their list. 0 when one does not exist.
static uint32_t FindCorners(const PluginCallRec& call, const plugin_protocol::AddFacetBlock& block,
                            FacetRec& facet) {
  for (uint32_t i = 0; i < block.vertexCount; ++i) {
    const uint32_t number = block.vertices[i];
    if (number == 0) return i;
    if (!IsNumberOf(call.target->vertices, number)) {
      ReportInternalError(FourCC("HOST"), 1, int32_t(number), call.file);
      return 0;
    }
    facet.vertex[i] = ClcsVertexAt(call.target, number - 1);
    if (!facet.vertex[i]) return 0;
  }
  return block.vertexCount;
}

// Sizes come as the bits of floats. What is no size becomes the usual one.
static void SetSizes(const GroupRec& group, const uint32_t* bits, FacetRec& facet) {
  const bool worldUnits = group.flags & kGroupPolylines;
  for (int i = 0; i < 2; ++i) {
    float size = std::bit_cast<float>(bits[i]);
    if (bits[0] == 0 || (worldUnits && !(size > 0))) {
      size = group.lineWidth;
    } else if (!worldUnits) {
      size = (size > 0.01f ? size : 0.5f) * SizeUnit(group);
    }
    facet.line.width[i] = size;
  }
}

// Of a quadrangle with two corners in one place these become the last and the first.
static void TurnFlatCorner(FacetRec& quad) {
  VertexRec** corners = quad.vertex;
  for (int i = 1; i < 4; ++i) {
    if (corners[i - 1]->position != corners[i]->position) continue;
    std::rotate(corners, corners + i, corners + 4);
    return;
  }
}

int32_t HostAddFacet(PluginCallRec& call, plugin_protocol::AddFacetBlock& block) {
  GroupRec* target = call.target;
  if (!target) return kHostFailed;
  if (block.vertexCount < 1 || block.vertexCount > 4) return kHostBadBlock;
  FacetRec facet;
  const uint32_t vertexCount = FindCorners(call, block, facet);
  if (vertexCount == 0) return kHostBadBlock;

  if (vertexCount <= 2) SetSizes(*target, &block.vertices[2], facet);
  if (vertexCount == 4) TurnFlatCorner(facet);
  facet.color = std::bit_cast<ColorARGB>(block.color);
  for (const GroupRec* group : {target, call.plugin}) {
    if (group->flags & kGroupOwnColor) facet.color = group->color;
  }
  AddFacet(target, facet, vertexCount);
  return errors.AbortFlag ? kHostFailed : kHostDone;
}

}  // namespace engine
