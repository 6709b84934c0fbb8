#include "framework/desktop/qt/frame.h"

#include <QApplication>
#include <QLayout>
#include <QMenuBar>
#include <QMimeData>
#include <QPainter>
#include <QScreen>
#include <cmath>

#include "framework/desktop/qt/dialogs.h"
#include "framework/desktop/qt/toolkit.h"

namespace desktop {

// ---- Picture ----

FrameInside::FrameInside(const NativeSide& side, NativeSide::Put newPut)
    : put(std::move(newPut)), keyboard(side, put) {
  setFocusPolicy(Qt::StrongFocus);
  setMouseTracking(true);
  setAttribute(Qt::WA_InputMethodEnabled);
  setAcceptDrops(true);
}

Rect FrameInside::OnScreen() const {
  const double scale = devicePixelRatioF();
  const QPointF corner = mapToGlobal(QPointF(0, 0)) * scale;
  const Rect inside = {0, 0, int32_t(width() * scale), int32_t(height() * scale)};
  return inside.MovedBy({int32_t(std::lround(corner.x())), int32_t(std::lround(corner.y()))});
}

void FrameInside::Present(const ImageBuffer& frame, const Rect& changed) {
  const QSize size(frame.GetWidth(), frame.GetHeight());
  const Rect whole = {0, 0, size.width(), size.height()};
  const bool isNew = picture.size() != size;
  if (isNew) picture = QImage(size, QImage::Format_RGB32);
  const Rect area = isNew ? whole : changed.CutTo(whole);
  if (area.IsEmpty() || !frame.HasBitmap() || picture.isNull()) return;

  for (int32_t row = area.top; row < area.bottom; ++row) {
    const uint32_t* from = frame.Row<uint32_t>(row);
    auto* to = reinterpret_cast<uint32_t*>(picture.scanLine(row));
    std::transform(from + area.left, from + area.right, to + area.left,
                   [](uint32_t pixel) { return pixel | 0xFF000000; });
  }
  const double scale = devicePixelRatioF();
  picture.setDevicePixelRatio(scale);
  const QRectF units(area.left / scale, area.top / scale, area.Width() / scale, area.Height() / scale);
  update(units.toAlignedRect());
}

void FrameInside::paintEvent(QPaintEvent* /*event*/) { QPainter(this).drawImage(QPointF(0, 0), picture); }

void FrameInside::resizeEvent(QResizeEvent* /*event*/) { put({.kind = Message::Kind::frameResized}); }

// ---- Mouse ----

Point FrameInside::ToPixels(const QPointF& position) const {
  const QPointF pixels = position * devicePixelRatioF();
  return {int32_t(std::floor(pixels.x())), int32_t(std::floor(pixels.y()))};
}

static MouseButton ButtonOf(Qt::MouseButton button) {
  return button == Qt::LeftButton    ? MouseButton::left
         : button == Qt::RightButton ? MouseButton::right
                                     : MouseButton::none;
}

void FrameInside::Press(const QMouseEvent& event, bool isDoubleClick) {
  const MouseButton button = ButtonOf(event.button());
  if (button == MouseButton::none) return;
  pressed.insert(event.button());
  mouse = ToPixels(event.position());
  put({.kind = Message::Kind::mouseDown, .inFrame = mouse, .button = button, .isDoubleClick = isDoubleClick});
}

void FrameInside::Release(Qt::MouseButton button) {
  if (pressed.erase(button) == 0) return;
  put({.kind = Message::Kind::mouseUp, .inFrame = mouse, .button = ButtonOf(button)});
}

void FrameInside::mouseReleaseEvent(QMouseEvent* event) {
  mouse = ToPixels(event->position());
  Release(event->button());
}

void FrameInside::MoveTo(const Point& position) {
  mouse = position;
  put({.kind = Message::Kind::mouseMoved, .inFrame = mouse});
}

// The mouse can be over another program in front of the frame: it is nowhere inside, wherever it is.
void FrameInside::leaveEvent(QEvent* /*event*/) {
  put({.kind = Message::Kind::mouseMoved, .inFrame = {-1, -1}});
}

void FrameInside::SettleButtons() {
  for (const Qt::MouseButton button : {Qt::LeftButton, Qt::RightButton}) {
    if (!(QGuiApplication::mouseButtons() & button)) Release(button);
  }
}

// ---- Keyboard ----

bool FrameInside::event(QEvent* event) {
  if (event->isInputEvent()) keyboard.FollowModifiers(static_cast<QInputEvent&>(*event));
  return QWidget::event(event);
}

void FrameInside::inputMethodEvent(QInputMethodEvent* event) {
  const QString text = event->commitString();
  if (!text.isEmpty()) put({.kind = Message::Kind::composedText, .text = text.toStdString()});
  event->accept();
}

void FrameInside::focusOutEvent(QFocusEvent* event) {
  keyboard.ReleaseAll();
  QWidget::focusOutEvent(event);
}

// ---- Files from outside ----

static std::vector<std::string> FilesOf(const QMimeData& data) {
  std::vector<std::string> files;
  for (const QUrl& url : data.urls()) {
    if (url.isLocalFile()) files.push_back(url.toLocalFile().toStdString());
  }
  return files;
}

void FrameInside::Offer(QDropEvent& event) const {
  const bool isWelcome =
      !FilesOf(*event.mimeData()).empty() && acceptsFiles && acceptsFiles(ToPixels(event.position()));
  event.setDropAction(Qt::CopyAction);
  event.setAccepted(isWelcome);
}

void FrameInside::dropEvent(QDropEvent* event) {
  Offer(*event);
  if (!event->isAccepted()) return;
  put({.kind = Message::Kind::filesDropped,
       .inFrame = ToPixels(event->position()),
       .files = FilesOf(*event->mimeData())});
}

// ---- Window ----

Frame::Frame(const NativeSide& side, const NativeSide::Put& newPut)
    : inside(*new FrameInside(side, newPut)), put(newPut) {
  setCentralWidget(&inside);
  inside.setFocus();
  const QSize room = screen()->availableSize();
  resize(QSize(1024, 768).boundedTo(room));
}

void Frame::Place(const Rect& insideOnScreen) {
  layout()->activate();  // the menu bar takes its share
  if (inside.OnScreen() == insideOnScreen) return;
  MoveInside(insideOnScreen);
  wanted = insideOnScreen;
  isSettled = false;
}

// By its geometry, which is without the border of the desktop: a window manager shifts what was moved in any
// other way.
void Frame::MoveInside(const Rect& onScreen) {
  const double scale = devicePixelRatioF();
  const QSize size(int(std::ceil(onScreen.Width() / scale)), int(std::ceil(onScreen.Height() / scale)));
  setGeometry({geometry().topLeft(), size + this->size() - inside.size()});
  layout()->activate();
  const QPointF corner = QPointF(onScreen.left, onScreen.top) / scale;
  setGeometry(geometry().translated(corner.toPoint() - inside.mapToGlobal(QPoint(0, 0))));
}

void Frame::SetLeastInside(int32_t width, int32_t height) {
  const double scale = devicePixelRatioF();
  const QSize least(int(std::ceil(width / scale)), int(std::ceil(height / scale)));
  const QSize before = size(), around = frameGeometry().size() - inside.size();
  inside.setMinimumSize(least.boundedTo(screen()->availableSize() - around));
  layout()->activate();
  if (size() != before) isSettled = false;
}

void Frame::Settle() {
  if (isSettled || !HasBorder(*this)) return;
  isSettled = true;
  if (isMaximized()) return;
  if (wanted) MoveInside(*std::exchange(wanted, std::nullopt));
  KeepOnScreen(*this);
}

void Frame::closeEvent(QCloseEvent* event) {
  event->ignore();
  put({.kind = Message::Kind::closeFrame});
}

}  // namespace desktop
