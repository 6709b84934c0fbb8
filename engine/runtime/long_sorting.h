#pragma once

#include <cstdint>

#include "engine/runtime/error_state.h"

namespace engine {

// Calls sort(isBefore), which may also put the items in some other order by comparing them. With very many of
// them that takes minutes, and only the comparisons can give the host its turn. Their one way out is an
// exception. False when the run stops: the items are in no order then, and some may have replaced others.
template <class IsBefore, class Sort>
bool SortWithTurns(int64_t count, IsBefore isBefore, Sort sort) {
  constexpr int64_t kSoonDone = 1 << 16;
  if (!CheckHostCallback()) return false;
  if (count < kSoonDone) {
    sort(isBefore);
    return true;
  }
  struct RunStops {};
  int64_t round = 0;
  const auto isBeforeWithTurn = [&](const auto& a, const auto& b) {
    if (!CheckHostNowAndThen(round++)) throw RunStops();
    return isBefore(a, b);
  };
  try {
    sort(isBeforeWithTurn);
  } catch (const RunStops&) {
    return false;
  }
  return true;
}

}  // namespace engine
