#pragma once

// What lights need before a frame's first sample.
namespace engine {

// Right after they are read: flat facets are lit as they come.
void PrepareLightsForFlatFacets();

// With the groups and their maps loaded, and before rays can be traced.
void RfrmPrepareLights();

// With global illumination, and once flat facets are lit: takes the lights that shine on its buffer out of
// the scene's list.
void ShdwSeparateGlobalLights();

// Once they can: finds what light comes from groups, and what stands right before an area.
void ShdwPrepareAreaLights();

// Those that are in the scene's list now. They stay in this one when they leave that.
void ShdwBuildLightList();

}  // namespace engine
