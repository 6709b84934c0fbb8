#pragma once

#include "examples/models.h"
#include "examples/textures.h"

constexpr Texture kDegrees = {"degrees.tga", textures::kGraduationWidth, textures::kGraduationHeight,
                              textures::Graduation};

// An instrument of rings that turn in each other around a globe of glass, with glass beads for planets. It
// stands on y = 0.
void AddArmillarySphere(Models& models);
