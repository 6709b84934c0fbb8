#pragma once

#include "engine/scene/shading_sample.h"

namespace engine {

// Maps of the older kind: an image whose matte says where it goes over a colour of the surface, and what else
// changes there.
void EvaluateMatteLayer(ShadingSampleRec& sample);

// Takes the surface of another material by that amount, as far as its attribute flags name its terms.
void BlendMaterialOverride(MaterialRec& material, const MaterialRec& other, float amount);

}  // namespace engine
