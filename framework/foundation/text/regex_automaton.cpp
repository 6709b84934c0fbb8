#include "framework/foundation/text/regex_automaton.h"

#include <algorithm>
#include <unordered_map>

namespace {

constexpr size_t kMostSlots = 2048;
constexpr uint16_t kNoState = REAutomaton::kNoState;

struct BuildState {
  REAcceptance acceptance;
  std::vector<uint16_t> targets;  // by class
};
using BuildStates = std::vector<BuildState>;

struct PositionSetHash {
  size_t operator()(const REPositionSet& set) const {
    uint64_t hash = 0;
    for (const uint64_t word : set.words) hash = (hash ^ word ^ hash >> 32) * 0x9E3779B97F4A7C15;
    return size_t(hash ^ hash >> 32);
  }
};

// ---- Character classes ----

// Every character of the patterns is a class of its own. The end of a text belongs to none.
size_t SetClasses(const REPositionTable& positions, std::array<uint8_t, 256>& classes) {
  std::array<bool, 256> used = {};
  for (const uint8_t character : positions) used[character] = true;
  classes.fill(REAutomaton::kNoClass);
  uint8_t count = 0;
  for (size_t character = 1; character < used.size(); ++character) {
    if (used[character]) classes[character] = count++;
  }
  return count;
}

// ---- States ----

REAcceptance AcceptanceOf(const REPositionSet& set, const std::vector<REPattern>& patterns) {
  const auto first =
      std::ranges::find_if(patterns, [&](const REPattern& pattern) { return set.Has(pattern.endPosition); });
  return first == patterns.end() ? REAcceptance() : first->acceptance;
}

// A state is the set of positions that the next character can be at. None when there are too many.
BuildStates MakeStates(const std::vector<REPattern>& patterns, const REPositionTable& positions,
                       const std::array<uint8_t, 256>& classes, size_t classCount) {
  REFollowPos followPos(positions.size());
  REPositionSet start;
  for (const REPattern& pattern : patterns) {
    pattern.tree->ComputePositions();
    pattern.tree->ComputeFollowPos(followPos);
    start |= pattern.tree->firstPos;
  }

  std::unordered_map<REPositionSet, uint16_t, PositionSetHash> numbers;
  std::vector<const REPositionSet*> sets;
  const auto numberOf = [&](const REPositionSet& set) {
    const auto [entry, added] = numbers.try_emplace(set, uint16_t(sets.size()));
    if (added) sets.push_back(&entry->first);
    return entry->second;
  };
  numberOf(start);

  BuildStates states;
  std::vector<REPositionSet> reached(classCount);
  while (states.size() < sets.size()) {
    if (sets.size() + classCount > kNoState) return {};
    const REPositionSet& set = *sets[states.size()];
    std::ranges::fill(reached, REPositionSet());
    set.ForEach([&](size_t position) {
      const uint8_t characterClass = classes[positions[position]];
      if (characterClass != REAutomaton::kNoClass) reached[characterClass] |= followPos[position];
    });
    BuildState& state = states.emplace_back(AcceptanceOf(set, patterns), std::vector(classCount, kNoState));
    for (size_t i = 0; i < classCount; ++i) {
      if (!reached[i].IsEmpty()) state.targets[i] = numberOf(reached[i]);
    }
  }
  return states;
}

// ---- Minimisation ----

// For each state the first one that accepts the same texts from there on.
std::vector<uint16_t> FindEqualStates(const BuildStates& states) {
  std::vector<uint16_t> leaders;  // the first state of each group
  std::vector<uint16_t> groups;
  for (size_t i = 0; i < states.size(); ++i) {
    const auto leader = std::ranges::find_if(
        leaders, [&](uint16_t other) { return states[other].acceptance == states[i].acceptance; });
    groups.push_back(uint16_t(leader - leaders.begin()));
    if (leader == leaders.end()) leaders.push_back(uint16_t(i));
  }

  // A group splits in two when its states lead to different groups.
  const auto groupOf = [&](uint16_t state) { return state == kNoState ? kNoState : groups[state]; };
  for (size_t before = 0; before < leaders.size();) {
    before = leaders.size();
    std::vector<uint16_t> newGroups = groups;
    std::vector<uint16_t> splitOff(before, kNoState);
    for (size_t i = 0; i < states.size(); ++i) {
      const uint16_t group = groups[i];
      if (std::ranges::equal(states[i].targets, states[leaders[group]].targets, {}, groupOf, groupOf))
        continue;
      if (splitOff[group] == kNoState) {
        splitOff[group] = uint16_t(leaders.size());
        leaders.push_back(uint16_t(i));
      }
      newGroups[i] = splitOff[group];
    }
    groups = std::move(newGroups);
  }
  for (uint16_t& group : groups) group = leaders[group];
  return groups;
}

// Each state itself, or none where no text can be accepted any more. The first state always stays.
std::vector<uint16_t> FindLiveStates(const BuildStates& states) {
  std::vector<uint16_t> live(states.size(), kNoState);
  const auto isLive = [&](uint16_t state) { return state != kNoState && live[state] != kNoState; };
  for (bool found = true; found;) {
    found = false;
    for (size_t i = states.size(); i-- > 0;) {
      if (live[i] != kNoState) continue;
      if (states[i].acceptance.action == kRENoMatch && std::ranges::none_of(states[i].targets, isLive))
        continue;
      live[i] = uint16_t(i);
      found = true;
    }
  }
  live[0] = 0;
  return live;
}

// Puts another state, or none, in the place of each one. Those that replace themselves stay, in their order.
void ReplaceStates(BuildStates& states, const std::vector<uint16_t>& replacements) {
  std::vector<uint16_t> numbers(states.size(), kNoState);
  BuildStates kept;
  for (size_t i = 0; i < states.size(); ++i) {
    if (replacements[i] != i) continue;
    numbers[i] = uint16_t(kept.size());
    kept.push_back(std::move(states[i]));
  }
  for (BuildState& state : kept) {
    for (uint16_t& target : state.targets) {
      if (target != kNoState) target = replacements[target];
      if (target != kNoState) target = numbers[target];
    }
  }
  states = std::move(kept);
}

// ---- Table ----

// The first place where no transition of the state meets an occupied slot.
size_t FindBase(const BuildState& state, const std::vector<REAutomaton::Slot>& slots) {
  const auto fits = [&](size_t base) {
    for (size_t i = 0; i < state.targets.size(); ++i) {
      if (state.targets[i] != kNoState && slots[base + i].owner != kNoState) return false;
    }
    return true;
  };
  size_t base = 0;
  while (base + state.targets.size() <= slots.size() && !fits(base)) ++base;
  return base;
}

}  // namespace

bool REBuildAutomaton(const std::vector<REPattern>& patterns, const REPositionTable& positions,
                      REAutomaton& automaton) {
  REAutomaton built;
  const size_t classCount = SetClasses(positions, built.classes);
  BuildStates states = MakeStates(patterns, positions, built.classes, classCount);
  if (states.empty()) return false;
  ReplaceStates(states, FindEqualStates(states));
  ReplaceStates(states, FindLiveStates(states));

  built.slots.resize(kMostSlots);
  size_t usedSlots = 0;
  for (const BuildState& state : states) {
    const size_t base = FindBase(state, built.slots);
    if (base + classCount > kMostSlots) return false;
    for (size_t i = 0; i < classCount; ++i) {
      if (state.targets[i] != kNoState) {
        built.slots[base + i] = {state.targets[i], uint16_t(built.states.size())};
      }
    }
    built.states.push_back({uint16_t(base), state.acceptance});
    usedSlots = std::max(usedSlots, base + classCount);
  }
  built.slots.resize(usedSlots);
  built.slots.shrink_to_fit();
  automaton = std::move(built);
  return true;
}
