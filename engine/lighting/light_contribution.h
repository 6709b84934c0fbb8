#pragma once

#include "engine/scene/light_answers.h"

namespace engine {

bool LightActiveInPass(const LightRec& light);
bool MayShineOn(const LightRec& light, const GroupRec& group);

// Whether the light reaches the sample. Its colour there, direction and cosine are then in
// `AnswerOf(sample, light)`, where the next question about the same sample finds them.
bool LightReaches(ShadingSampleRec& sample, const LightRec& light, const Vec3& normal);

// The same for its illumination: false too where photons have brought that.
bool LightContribution(ShadingSampleRec& sample, const LightRec& light, const Vec3& normal);

// Lights that only show in the air are black. Makes the answer that it does not reach the sample, and is
// true, where the picture is the same without the question.
bool PassOverBlackLight(ShadingSampleRec& sample, const LightRec& light);

// The shadows of a light that casts them by rays. They dim the light's colour at the sample.
bool PassesRayShadows(ShadingSampleRec& sample, const LightRec& light);

// What cone and distance leave of a light, as if all of it came from its middle.
float AttenuationFromMiddle(const LightRec& light, const Point& place);

// What its cone and the inverse square leave of a light with a surface. Range and curve are left to its
// parts, which have distances of their own.
float AttenuationOfAllParts(const LightRec& light, const Point& place);

// What a light with a surface gives to the sample. False when nothing arrives.
bool ShdwAreaLightAtSample(ShadingSampleRec& sample, const LightRec& light, const Vec3& normal,
                           bool castsRays, LightSampleState& answer);

float FogAmount(float distance);

}  // namespace engine
