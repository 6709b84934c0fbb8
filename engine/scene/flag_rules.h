#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/runtime/math_types.h"

// Many flags of a group follow from flags of its records, or from each other.
namespace engine {

inline void SetFlag(uint32_t& flags, uint32_t flag, bool on) { flags = on ? flags | flag : flags & ~flag; }

struct FlagRule {
  uint32_t source;
  uint32_t target;  // one flag or several
};

// What follows from the flags of a word.
template <size_t count>
uint32_t ImpliedFlags(const FlagRule (&rules)[count], uint32_t word) {
  uint32_t implied = 0;
  for (const FlagRule& rule : rules) {
    if (word & rule.source) implied |= rule.target;
  }
  return implied;
}

// Sets each target as its source is in the word.
template <size_t count>
void SetFlags(uint32_t& flags, const FlagRule (&rules)[count], uint32_t word) {
  for (const FlagRule& rule : rules) SetFlag(flags, rule.target, word & rule.source);
}

inline bool AllChannelsAre(const Color3& color, float value) {
  return color.red == value && color.green == value && color.blue == value;
}

}  // namespace engine
