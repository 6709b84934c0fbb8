#pragma once

#include <map>
#include <string>

#include "examples/scene_writer/mesh.h"

// A host without windows for a plug-in that builds geometry, as a modelling program would be.
namespace plugin_host {

using Channels = std::map<std::string, double>;  // by their names, those in a group as "Group/Name"

// The geometry that the plug-in builds from the parameters, with the values of these channels. Throws
// std::runtime_error with the plug-in's own words.
scene_writer::Mesh Build(const std::string& library, const std::string& parameters,
                         const Channels& channels = {});

}  // namespace plugin_host
