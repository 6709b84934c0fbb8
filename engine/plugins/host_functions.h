#pragma once

#include "engine/plugins/host_services.h"

// The services behind the tables of host_services.cpp. Each answers a HostResult and gets its block checked:
// it is large enough, the run that it refers to is there, and so is the group that it names.
namespace engine {

// ---- host_groups.cpp: the camera, and groups as a whole ----

int32_t HostGetCamera(PluginCallRec& call, plugin_protocol::CameraBlock& block);
int32_t HostGetGroup(PluginCallRec& call, plugin_protocol::GetGroupBlock& block);
int32_t HostDeleteGroup(PluginCallRec& call, GroupRec& group, plugin_protocol::GroupBlock& block);
int32_t HostGetGroupData(PluginCallRec& call, GroupRec& group, plugin_protocol::GroupDataBlock& block);
int32_t HostSetGroupData(PluginCallRec& call, GroupRec& group, plugin_protocol::GroupDataBlock& block);

// The group that a plug-in means by a handle; null for what it never got from the engine.
GroupRec* FindGroup(PluginCallRec& call, const void* handle);

// ---- host_targets.cpp: making groups, one after the other ----

int32_t HostCopyGroup(PluginCallRec& call, plugin_protocol::NewGroupBlock& block);
int32_t HostAddGroup(PluginCallRec& call, plugin_protocol::NewGroupBlock& block);
int32_t HostDuplicateGroup(PluginCallRec& call, plugin_protocol::DuplicateGroupBlock& block);

// ---- host_geometry.cpp: vertices and facets ----

int32_t HostGetVertex(PluginCallRec& call, GroupRec& group, plugin_protocol::GetVertexBlock& block);
int32_t HostAddVertex(PluginCallRec& call, plugin_protocol::AddVertexBlock& block);
int32_t HostGetFacet(PluginCallRec& call, GroupRec& group, plugin_protocol::GetFacetBlock& block);
int32_t HostAddFacet(PluginCallRec& call, plugin_protocol::AddFacetBlock& block);

// A vertex in camera space with all parts; those that its group lacks hold defaults.
struct WholeVertex {
  Point position, normal, motion, texture;
  ColorARGB color;
};
WholeVertex ReadVertex(const GroupRec& group, const VertexRec& vertex);

// Appends to the target what it keeps of the vertex; false when there is no room or the run has stopped.
bool AddVertex(PluginCallRec& call, const WholeVertex& vertex);
void AddFacet(GroupRec* target, FacetRec& facet, uint32_t vertexCount);

}  // namespace engine
