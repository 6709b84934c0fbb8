#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "framework/foundation/text/regex_parser.h"

class RETokenAction;
using RETokenFactory = std::unique_ptr<RETokenAction> (*)();

// Answers of a lexer that are no pattern's number.
constexpr int16_t kREEnd = -1;
constexpr int16_t kREBlank = -2;
constexpr int16_t kRENoMatch = -3;
constexpr int16_t kRENotReady = -4;  // not compiled, or without input

struct REAcceptance {
  int16_t action = kRENoMatch;
  RETokenFactory factory = nullptr;
  bool operator==(const REAcceptance&) const = default;
};

struct REPattern {
  RENodePtr tree;
  size_t endPosition;
  REAcceptance acceptance;
};

// A deterministic automaton that begins in state 0. The rows of its transition table lie over each other so
// that one fills the gaps of another; each slot names the state that it belongs to.
struct REAutomaton {
  static constexpr uint8_t kNoClass = 255;
  static constexpr uint16_t kNoState = 65535;

  struct State {
    uint16_t base = 0;
    REAcceptance acceptance;
  };
  struct Slot {
    uint16_t next = kNoState;
    uint16_t owner = kNoState;
  };

  uint16_t Next(uint16_t state, uint8_t character) const {
    const uint8_t characterClass = classes[character];
    if (characterClass == kNoClass) return kNoState;
    const Slot& slot = slots[size_t(states[state].base + characterClass)];
    return slot.owner == state ? slot.next : kNoState;
  }

  std::array<uint8_t, 256> classes = {};
  std::vector<State> states;
  std::vector<Slot> slots;
};

// Of patterns that end with the same characters, the first one counts. False when they need more states or
// slots than there can be; the automaton is as it was then.
bool REBuildAutomaton(const std::vector<REPattern>& patterns, const REPositionTable& positions,
                      REAutomaton& automaton);
