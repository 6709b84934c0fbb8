#pragma once

#include "engine/plugins/protocol/geometry_protocol.h"
#include "plugins/tessmo/mesh.h"

namespace plugins {

// Vectors of the host in the space of the plug-in's group, where edges are measured, and back.
struct SpaceChange {
  bool SetOutwards(const Matrix& matrix);  // false when there is no way back
  Vector3 Enter(const double (&vector)[3]) const;
  void Leave(const Vector3& vector, double (&out)[3]) const;
  Matrix inwards, outwards;
};
struct HostSpace {
  bool Load();  // as the host has told it; false for a group that is scaled to nothing
  SpaceChange places, normals, motion;
};

// These answer false when the call has failed, or the person cancels.
bool TessmoReadVertices(const plugin_protocol::GetGroupBlock& group, const HostSpace& space,
                        TessmoMesh& mesh);
bool TessmoReadFacets(const plugin_protocol::GetGroupBlock& group, bool splitQuads, TessmoMesh& mesh);
bool TessmoWriteGroup(const TessmoMesh& mesh, const LinkedVertices& linked, const HostSpace& space);

// False when the host has no weights for the group, which is no failure.
bool TessmoReadWeights(const plugin_protocol::GetGroupBlock& group, TessmoMesh& mesh);

}  // namespace plugins
