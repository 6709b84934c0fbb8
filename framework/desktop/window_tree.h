#pragma once

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "framework/desktop/message.h"
#include "framework/desktop/painting.h"

namespace desktop {

struct WindowLook {
  bool hasBorder = true;  // a black line of 1 pixel around the inside
  FWColor background = {};
};

// The windows inside the frame. Each keeps its own pixels, so drawing never asks who lies above. Rectangles
// are those of a window's inside, in the inside of its parent. Calls for a window that is gone do nothing,
// and answer as for the frame.
class WindowTree {
 public:
  WindowID Add(WindowID parent, const Rect& inside, const WindowLook& look);  // hidden, above its peers
  void Remove(WindowID window);                                               // with its children
  bool Exists(WindowID window) const;

  void Place(WindowID window, const Rect& inside);  // what it gains is filled with its background
  const Rect& Inside(WindowID window) const;
  Point OriginInFrame(WindowID window) const;

  void Show(WindowID window);
  void Hide(WindowID window);
  bool IsShown(WindowID window) const;  // and all that it lies in

  void Raise(WindowID window);  // above its peers
  void PutBelow(WindowID window, WindowID peer);
  WindowID Parent(WindowID window) const;
  WindowID Top(WindowID parent = kFrame) const;  // kFrame, here and below, when there is none
  WindowID NextBelow(WindowID window) const;
  WindowID NextAbove(WindowID window) const;
  WindowID At(const Point& inFrame) const;  // the innermost one that shows there

  ImageBuffer& Pixels(WindowID window);                       // to draw into
  void Changed(WindowID window, const Rect& inWindow);        // then say where
  void SetBackground(WindowID window, const FWColor& color);  // changes no pixel
  FWColor Background(WindowID window) const;

  // Areas that wait for a repaint join into the box around them.
  void Invalidate(WindowID window, const Rect& inWindow);
  void Validate(WindowID window);
  Rect TakeInvalid(WindowID window);
  bool IsInvalid(WindowID window) const;
  WindowID FindInvalid() const;  // a shown one; the lowest first

  // A rectangle drawn over everything by inverting.
  void SetOutline(const std::optional<Rect>& inFrame);

  // The frame's picture, as all windows together make it.
  void ResizeFrame(int32_t width, int32_t height, const FWColor& background);
  Rect Compose();  // brings it up to date, and answers where it changed
  const ImageBuffer& FramePicture() const;

  std::function<void(WindowID)> onResized;  // before Place() returns
  std::function<void()> onFrameResized;     // likewise ResizeFrame()

 private:
  struct Window {
    WindowID parent = kFrame;
    Rect inside = {};
    WindowLook look = {};
    bool isShown = false;
    ImageBuffer pixels = {};  // the frame has none: only windows are drawn into
    Rect invalid = {};
    std::vector<WindowID> children = {};  // the lowest first

    Rect Outside() const { return look.hasBorder ? inside.GrownBy(1) : inside; }
  };

  Window* Find(WindowID window);  // null when it is gone, and for the frame
  const Window& Get(WindowID window) const;
  WindowID InnermostAt(WindowID window, const Point& inWindow) const;
  WindowID FindInvalidIn(WindowID window) const;
  void MoveAmongPeers(WindowID window, size_t place);
  void Damage(WindowID parent, Rect inParent);
  void ComposeChildren(const Window& window, const Point& origin, const Rect& clip);

  std::map<WindowID, Window> windows;
  Window frame{.look = {.hasBorder = false}, .isShown = true};
  WindowID lastID = kFrame;
  std::optional<Rect> outline;
  ImageBuffer picture;
  Rect damage;  // where the picture is out of date
};

}  // namespace desktop
