#pragma once

#include "framework/application/views/named_view.h"

// An etched line.
class Divider : public FWNamedView<Divider> {
 public:
  static constexpr const char* kClassName = "Divider";
  static constexpr int32_t kClassIcon = 2005;

  void Init(FWWindow* window, const FWRect& rect);
  void SetBounds(const FWRect& rect) override;  // runs along the longer side
  void Draw(FWDrawContext& context) override;
  int32_t ConstrainHandle(int32_t code) const override;
  FWView* Duplicate(const FWPoint& offset) override;
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

 private:
  bool isHorizontal = false;
};
