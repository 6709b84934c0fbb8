#pragma once

#include <cstdint>

#include "engine/runtime/shared_tables.h"

// Even numbers, each of which comes from the one before. Draws are part of the picture: whoever draws keeps
// the order.
namespace engine {

// From a state that a place, a light or a facet has for itself.
struct RandomSteps {
  uint32_t state;

  uint32_t Step() { return state = state * 1103515245u + 12345u; }
  uint32_t Draw(int bits) { return Step() >> (32 - bits); }
  double Fraction() { return Step() * 0x1p-32; }         // from 0 to 1
  double Offset() { return int32_t(Step()) * 0x1p-31; }  // from -1 to 1
};

// From the state of the whole engine, which it keeps at hand as long as it lives.
struct RandomNumbers : RandomSteps {
  RandomNumbers() : RandomSteps{tables.EngineRandomState} {}
  ~RandomNumbers() { tables.EngineRandomState = state; }
  RandomNumbers(const RandomNumbers&) = delete;
};

}  // namespace engine
