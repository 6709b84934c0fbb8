#include "framework/foundation/pictures/screens.h"

#include "framework/foundation/text/desktop_hooks.h"

// ---- Which screen ----

const FWScreenInfo* FWGetMainScreen() { return fwDesktop.mainScreen(); }

const FWScreenInfo* FWFindMainScreen() {
  const FWScreenInfo* screen = FWGetMainScreen();
  while (screen && !screen->isMain) screen = screen->next;
  return screen;
}

const FWScreenInfo* FWGetScreenAt(const FWPoint& point) {
  const FWScreenInfo* screen = FWGetMainScreen();
  while (screen && !screen->usableBounds.Contains(point)) screen = screen->next;
  return screen;
}

const FWScreenInfo* FWGetNearestScreen(const FWPoint& point) {
  struct Candidate {
    const FWScreenInfo* screen = nullptr;
    int32_t distance = 99999999;

    void Offer(const FWScreenInfo* offered, int32_t offeredDistance) {
      if (offeredDistance < distance) *this = {offered, offeredDistance};
    }
  } vertical, horizontal;

  for (const FWScreenInfo* screen = FWGetMainScreen(); screen; screen = screen->next) {
    const FWRect& bounds = screen->usableBounds;
    if (bounds.Contains(point)) return screen;

    // Below, distances count from the top edge. To the right only what lies below counts. Windows are placed
    // by these rules.
    if (point.h < bounds.left) {
      horizontal.Offer(screen, bounds.left - point.h);
    } else if (point.h < bounds.right) {
      if (point.v < bounds.top) vertical.Offer(screen, bounds.top - point.v);
      if (point.v >= bounds.bottom) vertical.Offer(screen, point.v - bounds.top);
    } else if (point.v >= bounds.bottom) {
      horizontal.Offer(screen, point.v - bounds.top);
    }
  }
  if (vertical.screen) return vertical.screen;
  return horizontal.screen ? horizontal.screen : FWFindMainScreen();
}

static int64_t Area(const FWRect& rect) { return int64_t(rect.Width()) * rect.Height(); }

static int64_t OverlapArea(const FWScreenInfo& screen, const FWRect& rect) {
  FWRect overlap;
  screen.usableBounds.Intersect(rect, &overlap);
  return Area(overlap);
}

const FWScreenInfo* FWGetBestScreen(const FWRect& rect) {
  const FWScreenInfo* best = FWGetMainScreen();
  for (const FWScreenInfo* screen = best; screen; screen = screen->next) {
    if (OverlapArea(*screen, rect) > OverlapArea(*best, rect)) best = screen;
  }
  return best;
}

// ---- All screens ----

void FWGetDesktopBounds(FWRect* out) {
  const FWScreenInfo* screen = FWGetMainScreen();
  *out = screen ? screen->usableBounds : FWRect();
  for (; screen; screen = screen->next) out->Union(screen->usableBounds, out);
}

FWVisibility FWGetRectVisibility(const FWRect& rect) {
  int64_t visible = 0;
  for (const FWScreenInfo* screen = FWGetMainScreen(); screen; screen = screen->next) {
    visible += OverlapArea(*screen, rect);
  }
  if (visible == 0) return FWVisibility::none;
  return visible == Area(rect) ? FWVisibility::full : FWVisibility::partial;
}

// ---- Display scale ----

struct DisplaySettings {
  float scale = 1;
};
static DisplaySettings display;

float FWGetDisplayScale() { return display.scale; }

void FWSetDisplayScale(float scale) {
  if (scale > 1) display.scale = scale;
}
