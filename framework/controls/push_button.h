#pragma once

#include <algorithm>

#include "framework/application/documents/dialogs.h"
#include "framework/application/views/named_view.h"
#include "framework/controls/shared_picture.h"

// A button with a title, a picture or both. It springs back after a click, or stays down as a toggle.
class PushButton : public FWNamedView<PushButton> {
 public:
  static constexpr const char* kClassName = "PushButton";
  static constexpr int32_t kClassIcon = 2009;
  enum Kind : int32_t { kSpringsBack, kToggle };
  enum FrameStyle : int32_t { kRounded, kSquare };
  enum TitlePlacement : int32_t { kTitleRight, kTitleBelow, kTitleLeft, kTitleAbove };  // of the picture
  enum Alignment : int32_t { kCentered, kAtLeft, kAtTop, kAtRight, kAtBottom };

  void Init(FWWindow* window, const FWRect& rect, const char* newTitle, int32_t newImageID);
  void SetBounds(const FWRect& rect) override;
  void CalcLayout();  // after a change of what it shows
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& event) override;
  void Flash() override;
  FWView* Duplicate(const FWPoint& offset) override;
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  void SetTitle(std::string_view text);
  const FWString& GetTitle() const { return title; }
  void SetBoldTitle(bool flag) { isBold = flag; }
  void SetImageID(int32_t id);  // neither lays out nor draws
  int32_t GetImageID() const { return imageID; }
  void SetKind(int32_t newKind) { kind = newKind; }
  int32_t GetKind() const { return kind; }
  void SetImageAlignment(int32_t newAlignment);
  int32_t GetImageAlignment() const { return alignment; }
  void SetTextPlacement(int32_t placement);
  int32_t GetTextPlacement() const { return titlePlacement; }
  bool GetState() const { return state; }
  void SetState(bool flag) { state = flag; }  // without drawing

  static void GSetState(FWWindow* window, int32_t id, bool state, FWDrawContext* context = nullptr);
  static bool GGetState(FWWindow* window, int32_t id, FWView* view = nullptr);

 protected:
  bool IsTitleBold() const { return isBold; }
  FWPoint GetTitleLocation() const;  // moves when the button is pressed
  int32_t GetTitleRoom() const { return std::max(1, titleRight - titleLocation.h); }

 private:
  FWTextStyle GetTitleStyle() const;
  void DrawDefaultRing(FWDrawContext& context) const;
  void DrawSquareFrame(FWDrawContext& context, FWRect rect) const;
  void DrawRoundedFrame(FWDrawContext& context, FWRect rect) const;

  int32_t frameStyle = kRounded;
  int32_t kind = kSpringsBack;
  int32_t titlePlacement = kTitleRight;
  int32_t alignment = kCentered;
  int32_t imageID = 0;  // 0 or less for none
  FWSharedPicture picture;
  FWRect pictureRect;
  bool state = false;  // pressed
  FWShortText<31> title;
  bool isBold = false;
  FWPoint titleLocation;  // the left end of its baseline
  int32_t titleRight = 0;
};

// End dialogs.
class OKButton : public FWNamedView<OKButton, PushButton>, public FWDialogButton {
 public:
  static constexpr const char* kClassName = "OKButton";
  static constexpr int32_t kClassIcon = 2016;
  void Init(FWWindow* window, const FWRect& rect, const char* newTitle = nullptr);
  bool Accepts() const override { return true; }
};

class CancelButton : public FWNamedView<CancelButton, PushButton>, public FWDialogButton {
 public:
  static constexpr const char* kClassName = "CancelButton";
  static constexpr int32_t kClassIcon = 2017;
  void Init(FWWindow* window, const FWRect& rect, const char* newTitle = nullptr);
  bool Accepts() const override { return false; }
};
