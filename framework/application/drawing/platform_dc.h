#pragma once

#include "framework/desktop/message.h"
#include "framework/foundation/pictures/colors.h"
#include "framework/foundation/pictures/geometry.h"
#include "framework/foundation/text/text_style.h"

class FWWindow;
class ImageBuffer;

// Where a drawing context draws, and how it is set.
class CWin32DCStuff {
 public:
  static constexpr desktop::Rect kEverywhere{-30000, -30000, 30000, 30000};

  CWin32DCStuff() = default;
  explicit CWin32DCStuff(FWWindow* window);
  explicit CWin32DCStuff(ImageBuffer* image);
  explicit CWin32DCStuff(desktop::WindowID bareWindow);  // one inside a framework window
  virtual ~CWin32DCStuff() = default;
  bool HasTarget() const { return image || window != desktop::kFrame; }

  FWColor foreColor = kFWBlack, backColor = FWGetInterfaceColor(kFWFace);
  FWTextStyle font;
  FWRect clip;  // as it was set
  bool hasClip = false;
  desktop::Rect clipPixels = kEverywhere;  // where that was then; it stays when offsets change
  FWPoint penLocation;                     // with the offsets of the target, before it is scaled
  bool inverts = false;

  desktop::WindowID window = desktop::kFrame;
  ImageBuffer* image = nullptr;
  desktop::Rect updated = kEverywhere;  // an update draws in no other pixels
};
