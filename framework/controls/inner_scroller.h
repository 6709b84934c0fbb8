#pragma once

#include "framework/controls/scroller.h"

// A scroller that its owner draws, and gives the clicks on it. It is in no tree, but lies and can be seen
// where the owner does.
class FWInnerScroller : public Scroller {
 public:
  explicit FWInnerScroller(const FWView& owner) : owner(owner) {}
  FWView* Parent() const override { return owner.Parent(); }
  bool IsVisible() const override { return owner.IsVisible(); }

 private:
  const FWView& owner;
};
