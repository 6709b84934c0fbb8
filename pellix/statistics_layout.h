#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "framework/foundation/pictures/geometry.h"

// Where the statistics view shows what.

struct TextPlace {
  enum Justification : uint8_t { kLeft, kRight, kCentred };

  FWRect rect;
  Justification justification = kLeft;
  bool isInternational = false;
};

struct StatisticsLayout {
  StatisticsLayout();

  const FWPoint picture{.v = 10, .h = 10};
  const FWRect preview{375, 266, 615, 446};
  const FWRect progressBox{30, 264, 290, 364};
  const FWRect frameBox{30, 406, 290, 418};

  struct Label {
    const char* text;
    TextPlace place;
  };
  std::vector<Label> labels;

  // What the record tells: its information texts by their slots, the others by the bits of their changes.
  std::map<int32_t, TextPlace> infoItems;
  std::map<uint32_t, TextPlace> progressItems, frameItems;
};
