#pragma once

#include <QMainWindow>
#include <set>

#include "framework/desktop/qt/keys.h"

namespace desktop {

// The inside of the frame. Shows the picture that it gets, each pixel as one of the screen, and makes
// messages of what a person does there.
class FrameInside : public QWidget {
 public:
  FrameInside(const NativeSide& side, NativeSide::Put newPut);

  Rect OnScreen() const;
  void Present(const ImageBuffer& frame, const Rect& changed);
  void SettleButtons();  // a dialog that opens between a press and its release gets the latter

  std::function<bool(const Point&)> acceptsFiles;

 protected:
  bool event(QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override { Press(*event, false); }
  void mouseDoubleClickEvent(QMouseEvent* event) override { Press(*event, true); }
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override { MoveTo(ToPixels(event->position())); }
  void enterEvent(QEnterEvent* event) override { MoveTo(ToPixels(event->position())); }
  void leaveEvent(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override { keyboard.Press(*event); }
  void keyReleaseEvent(QKeyEvent* event) override { keyboard.Release(*event); }
  void inputMethodEvent(QInputMethodEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  bool focusNextPrevChild(bool /*isNext*/) override { return false; }  // Tab is a key like others
  void dragEnterEvent(QDragEnterEvent* event) override { Offer(*event); }
  void dragMoveEvent(QDragMoveEvent* event) override { Offer(*event); }
  void dropEvent(QDropEvent* event) override;

 private:
  Point ToPixels(const QPointF& position) const;
  void MoveTo(const Point& position);
  void Press(const QMouseEvent& event, bool isDoubleClick);
  void Release(Qt::MouseButton button);
  void Offer(QDropEvent& event) const;

  const NativeSide::Put put;
  Keyboard keyboard;
  std::set<Qt::MouseButton> pressed;
  Point mouse;
  QImage picture;
};

class Frame : public QMainWindow {
 public:
  Frame(const NativeSide& side, const NativeSide::Put& newPut);
  void Place(const Rect& insideOnScreen);
  void SetLeastInside(int32_t width, int32_t height);  // as far as the screen allows

  // The menu bar, and the border that the desktop adds, take their share once the frame is shown. Puts it in
  // its place then, and on the screen.
  void Settle();

  FrameInside& inside;

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  void MoveInside(const Rect& onScreen);

  const NativeSide::Put put;
  std::optional<Rect> wanted;  // until the frame has settled there
  bool isSettled = false;
};

}  // namespace desktop
