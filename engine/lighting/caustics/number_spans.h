#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

namespace engine {

struct NumberSpan {
  int64_t first = 0, last = -1;  // both included
};

// Whole numbers within some limits, kept as spans that may overlap.
class NumberSpans {
 public:
  void Clear(const NumberSpan& itsLimits) {
    limits = itsLimits;
    spans.clear();
  }
  void Add(const NumberSpan& span) {
    const NumberSpan part{std::max(span.first, limits.first), std::min(span.last, limits.last)};
    if (part.first <= part.last) spans.push_back(part);
  }

  // Each once and in their order, until visit(number) returns false.
  template <class Visit>
  bool ForEach(Visit visit) {
    std::ranges::sort(spans, {}, &NumberSpan::first);
    int64_t next = limits.first;
    for (const NumberSpan& span : spans) {
      for (next = std::max(next, span.first); next <= span.last; ++next) {
        if (!visit(next)) return false;
      }
    }
    return true;
  }

 private:
  NumberSpan limits;
  std::vector<NumberSpan> spans;
};

}  // namespace engine
