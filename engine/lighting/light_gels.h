#pragma once

#include "engine/runtime/math_types.h"

// Maps and shaders that colour a light itself, like a gel before its lamp.
namespace engine {

struct LightRec;
struct ShadingSampleRec;

// What the gel colours: all of the light as one, each node of an area once and for all, or each part of an
// area as the lit place sees it.
enum class GelTarget { none, wholeLight, nodes, seenParts };
GelTarget GelTargetOf(const LightRec& light);

// What the gel shows between the sample and the light: how much it covers, and its colour.
AlphaColor ShdwEvaluateLightGel(const ShadingSampleRec& sample, const LightRec& light);
void ShdwApplyGelColour(const AlphaColor& gel, Color3& color);

// Filters the light's answer to the sample, which is no longer lit where nothing passes. Lights without a gel
// stay as they are.
void ShdwLuminousObjectLight(ShadingSampleRec& sample, const LightRec& light);

}  // namespace engine
