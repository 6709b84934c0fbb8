#include "framework/controls/picture_box.h"

#include "framework/controls/control_access.h"

void PictureBox::Init(FWWindow* window, const FWRect& rect, int32_t id, uint32_t newKind) {
  SetWindow(window);
  imageID = id;
  kind = newKind;
  picture.Load(id, kind);
  SetBounds(rect);
}

void PictureBox::SetBounds(const FWRect& rect) {
  FWRect newBounds = rect;
  if (picture.Get()) {
    const FWRect size = picture.GetBounds();
    newBounds.Set(rect.left, rect.top, rect.left + size.right + 2, rect.top + size.bottom + 2);
  }
  pictureRect = newBounds;
  pictureRect.Expand(-1);
  FWView::SetBounds(newBounds);
}

void PictureBox::SetImageID(int32_t id) {
  imageID = id;
  if (id > 0) {
    picture.Load(id);
    SetBounds(GetBounds());
  } else {
    picture.Release();
  }
}

FWView* PictureBox::Duplicate(const FWPoint& offset) {
  auto* const copy = new PictureBox;
  copy->Init(GetWindow(), GetMovedBounds(offset), imageID, kind);
  return copy;
}

void PictureBox::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWView::Read(stream);
  if (!FWKnowsVersion(version, 1, kClassName)) return;
  imageID = stream.ReadLong();
  stream.ReadFormat(&pictureRect, "4s", sizeof pictureRect);
  picture.Load(imageID, kind);
}

void PictureBox::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 1);
  FWView::Write(stream);
  stream.WriteLong(imageID);
  stream.WriteFormat(&pictureRect, "ssss");
}
