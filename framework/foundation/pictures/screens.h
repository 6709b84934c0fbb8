#pragma once

#include <cstdint>

#include "framework/foundation/pictures/geometry.h"

// One of the screens of the desktop, as the layer above lists them.
struct FWScreenInfo {
  const FWScreenInfo* next = nullptr;
  FWRect bounds = {};
  FWRect usableBounds = {};
  int32_t pixelDepth = 32;
  bool isMain = false;
};

// Null when there is none.
const FWScreenInfo* FWGetMainScreen();   // the first of the list
const FWScreenInfo* FWFindMainScreen();  // the one that is flagged as such
const FWScreenInfo* FWGetScreenAt(const FWPoint& point);
const FWScreenInfo* FWGetNearestScreen(const FWPoint& point);
const FWScreenInfo* FWGetBestScreen(const FWRect& rect);  // the first, when the rectangle is on none

void FWGetDesktopBounds(FWRect* out);  // of all screens

enum class FWVisibility : int32_t { full = 0, none = 1, partial = 2 };
FWVisibility FWGetRectVisibility(const FWRect& rect);

// Window pixels for one unit of the framework, never below 1.
float FWGetDisplayScale();
void FWSetDisplayScale(float scale);
