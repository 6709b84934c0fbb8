#pragma once

#include "engine/output/layers/layer_sets.h"

// Layers as their shaders define them when a frame starts, and those that the engine adds to them.
namespace engine {

bool DefineLayers(LayerSetRec& set);  // false when one of its shaders has failed

// For layers that don't know by themselves how far surfaces hide what lies behind them. Those of a folder
// that last for the same passes share one.
bool AddTransparencyLayers();

}  // namespace engine
