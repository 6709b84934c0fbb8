#pragma once

#include <bit>

#include "engine/plugins/protocol/geometry_protocol.h"
#include "engine/scene/flag_rules.h"
#include "engine/scene/group_records.h"

// How groups and places are described to plug-ins.
namespace engine {

// What a plug-in is asked to give the vertices of its own group.
inline uint32_t RequestedParts(const GroupRec& plugin) {
  static constexpr FlagRule kRules[] = {{kGroupReadsColors, plugin_protocol::kHasColors},
                                        {kGroupReadsNormals, plugin_protocol::kHasNormals},
                                        {kGroupReadsTextures, plugin_protocol::kHasTextures},
                                        {kGroupVectorBlur, plugin_protocol::kHasMotion}};
  return ImpliedFlags(kRules, plugin.flags);
}

// What the vertices of a group have.
inline uint32_t PresentParts(const GroupRec& group) {
  static constexpr FlagRule kRules[] = {{kGroupHasColors, plugin_protocol::kHasColors},
                                        {kGroupHasNormals, plugin_protocol::kHasNormals},
                                        {kGroupHasTextures, plugin_protocol::kHasTextures},
                                        {kGroupHasMotion, plugin_protocol::kHasMotion}};
  return ImpliedFlags(kRules, group.flags);
}

// Normals go with the transposed inverse of the matrix that moves their points.
inline Matrix4d NormalTransform(const Matrix4d& inverse) {
  Matrix4d transposed;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) transposed[row][column] = inverse[column][row];
  }
  return transposed;
}

// Transposed twice, only the upper left 3 × 3 part is left.
inline Matrix4d Rotation(const Matrix4d& matrix) { return NormalTransform(NormalTransform(matrix)); }

inline plugin_protocol::Matrix ToProtocol(const Matrix4d& matrix) {
  return std::bit_cast<plugin_protocol::Matrix>(matrix);
}

}  // namespace engine
