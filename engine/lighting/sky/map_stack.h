#pragma once

#include <cstdint>

#include "engine/scene/group_records.h"

// Maps and shaders that lie on no surface, each over those before it: a sky, the surroundings that rays see,
// or a gel before a light. They are the list of a group that is in no list itself.
namespace engine {

GroupRec* SkyNewEnvironmentObject();

// Reads what follows the id of a chunk. False when that is neither a map nor a shader.
bool SkyReadLayer(GroupRec& stack, uint32_t id);

// How much a layer leaves of those below it.
enum class LayerBlend : uint32_t {
  asOnSurfaces,  // it changes their colour the way that its map is made for,
  beside,        // takes the room that they leave, and more only when there is too little,
  over           // or covers them
};

// Lays a layer over those below, by its own coverage. Colours are not scaled by theirs.
void PutLayerOver(AlphaColor& below, const AlphaColor& layer, LayerBlend blend, uint32_t target);

// How shaders are told what they are part of.
enum class StackUse : uint32_t { sky = 9, reflected = 11, refracted = 12 };

// What a stack around the scene shows in a direction of camera space.
AlphaColor SkyEvaluateEnvironment(const GroupRec& stack, const Vec3& direction, StackUse use);

// A place on a gel, which lies across the light's z axis.
struct GelPlace {
  Vec3 point;                // along the light's axes; at depth 1 where the light comes from a point
  Vec3 shaderPoint = {};     // for its shaders
  bool isProjected = false;  // the light comes from a point
};
AlphaColor LookThroughGel(const GroupRec& gel, const GelPlace& place);

// A pixel of the picture. Gives the share of it that the stack covers.
float SkyEvaluatePixel(const GroupRec& stack, int32_t column, int32_t row, AlphaColor& color);

}  // namespace engine
