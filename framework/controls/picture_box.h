#pragma once

#include "framework/application/views/container_views.h"
#include "framework/application/views/named_view.h"
#include "framework/controls/shared_picture.h"

// Shows a picture of the resource file, and takes its size.
class PictureBox : public FWNamedView<PictureBox, FWGroupControl> {
 public:
  static constexpr const char* kClassName = "PictureBox";
  static constexpr int32_t kClassIcon = 2008;

  void Init(FWWindow* window, const FWRect& rect, int32_t id, uint32_t newKind = FourCC("argb"));
  void SetBounds(const FWRect& rect) override;
  void Draw(FWDrawContext& context) override { context.DrawImageAt(picture.Get(), pictureRect); }
  bool DoMouseDown(FWEvent& /*event*/) override { return NotifyControlHit(this); }
  int32_t ConstrainHandle(int32_t /*code*/) const override { return 9; }
  FWView* Duplicate(const FWPoint& offset) override;
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  void SetImageID(int32_t id);  // 0 or less: no picture
  int32_t GetImageID() const { return imageID; }

 private:
  int32_t imageID = 0;
  uint32_t kind = FourCC("argb");
  FWRect pictureRect;
  FWSharedPicture picture;
};
