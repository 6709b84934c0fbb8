#include "framework/desktop/qt/qt_side.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QClipboard>
#include <QMimeData>
#include <QScreen>
#include <QStyleHints>
#include <QTimer>
#include <array>
#include <atomic>
#include <clocale>
#include <cstdlib>
#include <deque>

#include "framework/desktop/qt/dialogs.h"
#include "framework/desktop/qt/frame.h"
#include "framework/desktop/qt/menus.h"
#include "framework/desktop/qt/pictures.h"
#include "framework/desktop/qt/texts.h"
#include "framework/desktop/qt/toolkit.h"
#include "framework/desktop/silent_side.h"

namespace desktop {

namespace {

class QtSide : public NativeSide {
 public:
  explicit QtSide(std::unique_ptr<QApplication> newApplication);

  void OpenFrame(const std::string& title, const std::string& icon) override;
  void ShowFrame(bool isMaximised) override;
  void PlaceFrame(const Rect& insideOnScreen) override { frame.Place(insideOnScreen); }
  Rect FrameInside() const override { return frame.inside.OnScreen(); }
  void SetLeastInside(int32_t width, int32_t height) override { frame.SetLeastInside(width, height); }
  bool IsFrameShown() const override { return frame.isVisible(); }
  void CloseFrame() override { frame.hide(); }
  void Present(const ImageBuffer& picture, const Rect& changed) override {
    frame.inside.Present(picture, changed);
  }

  void ReadInput(const Put& put, int32_t waitMilliseconds) override;
  void Wake() override;

  void MoveMouse(const Point& inFrame) override;
  int32_t DoubleClickMilliseconds() const override {
    return QGuiApplication::styleHints()->mouseDoubleClickInterval();
  }
  int32_t CaretBlinkMilliseconds() const override;
  int32_t DotsPerInch() const override;
  double DisplayScale() const override { return frame.devicePixelRatioF(); }

  void SetMenuBar(std::vector<MenuEntry> entries, BeforeOpening beforeOpening) override;
  void SetCursor(StandardCursor newCursor) override;
  void SetCursor(const CursorPicture& newCursor) override;
  void ShowCursor(bool isShown) override;
  void Beep() override { QApplication::beep(); }

  std::optional<std::string> ClipboardText() override;
  std::unique_ptr<ImageBuffer> ClipboardPicture() override;
  void SetClipboard(const std::string* text, const ImageBuffer* picture) override;

  std::vector<std::string> AskForFiles(const FileQuestion& question) override {
    return desktop::AskForFiles(question, Parent());
  }
  int32_t ShowAlert(const FWAlert& alert) override { return desktop::ShowAlert(alert, Parent()); }
  void AcceptFiles(std::function<bool(const Point&)> accepts) override {
    frame.inside.acceptsFiles = std::move(accepts);
  }

 private:
  void WaitForInput(int32_t milliseconds);
  QWidget* Parent() { return frame.isVisible() ? &frame : nullptr; }

  const std::unique_ptr<QApplication> application;
  const EndWithDisplay ending;
  std::deque<Message> waiting;
  const Put enqueue = [this](Message message) { waiting.push_back(std::move(message)); };
  Frame frame{*this, enqueue};
  Menus menus{*frame.menuBar(), enqueue};
  QAbstractEventDispatcher* const events = QAbstractEventDispatcher::instance();
  std::atomic<bool> isWoken = false;
  QCursor cursor, pictureCursor;
  QImage cursorPicture;  // of the latter; most programs set the same one again and again
  bool isCursorShown = true;
};

QtSide::QtSide(std::unique_ptr<QApplication> newApplication) : application(std::move(newApplication)) {
  QObject::connect(application.get(), &QGuiApplication::applicationStateChanged, &frame, [this](auto state) {
    const bool isInFront = state == Qt::ApplicationActive;
    enqueue({.kind = isInFront ? Message::Kind::broughtToFront : Message::Kind::sentToBack});
  });
}

// ---- Frame ----

void QtSide::OpenFrame(const std::string& title, const std::string& icon) {
  frame.setWindowTitle(ForQt(title));
  QPixmap picture;
  if (picture.loadFromData(QByteArray::fromStdString(icon), "PNG")) QApplication::setWindowIcon(picture);
}

void QtSide::ShowFrame(bool isMaximised) {
  const Qt::WindowStates states = frame.windowState() & ~Qt::WindowMinimized;
  frame.setWindowState(isMaximised ? states | Qt::WindowMaximized : states);
  frame.show();
  frame.raise();
  frame.activateWindow();
}

// What lies inside keeps its size when the bar appears.
void QtSide::SetMenuBar(std::vector<MenuEntry> entries, BeforeOpening beforeOpening) {
  const Rect inside = FrameInside();
  menus.Set(std::move(entries), std::move(beforeOpening));
  if (!frame.isMaximized()) frame.Place(inside);
}

// ---- Input ----

void QtSide::ReadInput(const Put& put, int32_t waitMilliseconds) {
  // Who fills in a menu asks which keys are held. The menu must have opened before anything else happens.
  if (menus.IsOpening() && waitMilliseconds >= 0) return;

  LetToolkitWork(false);
  while (QApplication::activePopupWidget()) LetToolkitWork(true);  // an open menu holds up the program
  if (waiting.empty() && waitMilliseconds != 0) WaitForInput(waitMilliseconds);
  isWoken = false;
  menus.Build();
  frame.Settle();
  frame.inside.SettleButtons();
  while (!waiting.empty()) {
    Message message = std::move(waiting.front());
    waiting.pop_front();
    put(std::move(message));
  }
}

void QtSide::WaitForInput(int32_t milliseconds) {
  bool isOver = false;
  QTimer timer;
  if (milliseconds > 0) {
    timer.setTimerType(Qt::PreciseTimer);
    timer.setSingleShot(true);
    timer.callOnTimeout([&isOver] { isOver = true; });
    timer.start(milliseconds);
  }
  while (waiting.empty() && !isWoken && !isOver) LetToolkitWork(true);
}

void QtSide::Wake() {
  isWoken = true;
  events->wakeUp();
}

void QtSide::MoveMouse(const Point& inFrame) {
  const double scale = frame.devicePixelRatioF();
  QCursor::setPos(frame.inside.mapToGlobal(QPointF(inFrame.x / scale, inFrame.y / scale)).toPoint());
}

int32_t QtSide::CaretBlinkMilliseconds() const {
  const int32_t wholeCycle = QGuiApplication::styleHints()->cursorFlashTime();
  return wholeCycle > 0 ? wholeCycle / 2 : NativeSide::CaretBlinkMilliseconds();
}

// Pixels for a whole number of inches. The inch is a little short, as display scales have always been
// computed. Virtual displays have no size.
int32_t QtSide::DotsPerInch() const {
  const QScreen& screen = *QGuiApplication::primaryScreen();
  const auto density = [&screen](int32_t units, double millimetres) {
    const auto inches = int32_t(millimetres / 25.38);
    return inches > 0 ? int32_t(units * screen.devicePixelRatio()) / inches : 0;
  };
  const int32_t horizontal = density(screen.geometry().width(), screen.physicalSize().width());
  const int32_t vertical = density(screen.geometry().height(), screen.physicalSize().height());
  const int32_t larger = std::max(horizontal, vertical);
  return larger > 0 ? larger : NativeSide::DotsPerInch();
}

// ---- Cursors ----

void QtSide::SetCursor(StandardCursor newCursor) {
  constexpr Qt::CursorShape kShapes[] = {Qt::ArrowCursor, Qt::WaitCursor, Qt::IBeamCursor,
                                         Qt::ForbiddenCursor};
  cursor = kShapes[size_t(newCursor)];
  ShowCursor(isCursorShown);
}

void QtSide::SetCursor(const CursorPicture& newCursor) {
  const QImage picture = MakeImage(newCursor.picture);
  const QPoint hotSpot = QPoint(newCursor.hotSpot.x, newCursor.hotSpot.y) * DisplayScale();
  if (picture != cursorPicture || hotSpot != pictureCursor.hotSpot()) {
    cursorPicture = picture;
    const QPixmap scaled = QPixmap::fromImage(picture.scaled(picture.size() * DisplayScale()));
    pictureCursor = QCursor(scaled, hotSpot.x(), hotSpot.y());
  }
  cursor = pictureCursor;
  ShowCursor(isCursorShown);
}

void QtSide::ShowCursor(bool isShown) {
  isCursorShown = isShown;
  const QCursor wanted = isShown ? cursor : QCursor(Qt::BlankCursor);
  if (wanted != frame.inside.cursor()) frame.inside.setCursor(wanted);
}

// ---- Clipboard ----

std::optional<std::string> QtSide::ClipboardText() {
  const QMimeData* data = QGuiApplication::clipboard()->mimeData();
  return data && data->hasText() ? std::optional(data->text().toStdString()) : std::nullopt;
}

std::unique_ptr<ImageBuffer> QtSide::ClipboardPicture() {
  const QImage image = QGuiApplication::clipboard()->image().convertToFormat(QImage::Format_ARGB32);
  if (image.isNull() || image.width() > INT16_MAX || image.height() > INT16_MAX) return nullptr;
  auto picture = std::make_unique<ImageBuffer>(FWRect(0, 0, image.width(), image.height()));
  if (!picture->HasBitmap()) return nullptr;
  for (int32_t row = 0; row < image.height(); ++row) {
    std::copy_n(reinterpret_cast<const uint32_t*>(image.constScanLine(row)), image.width(),
                picture->Row<uint32_t>(row));
  }
  return picture;
}

void QtSide::SetClipboard(const std::string* text, const ImageBuffer* picture) {
  auto* data = new QMimeData;  // the clipboard owns it
  if (text) data->setText(ForQt(*text));
  if (picture) data->setImageData(MakeImage(*picture));
  QGuiApplication::clipboard()->setMimeData(data);
}

}  // namespace

// ---- Start ----

// X comes first: only there can a program move the mouse and place its frame. "offscreen" is what is left
// when no display answers, where the toolkit would otherwise end the program.
std::unique_ptr<NativeSide> MakeNativeSide() {
  const auto isSet = [](const char* name) { return std::getenv(name) != nullptr; };
  if (!isSet("DISPLAY") && !isSet("WAYLAND_DISPLAY")) return MakeSilentSide();

  // The toolkit keeps these, and takes out what it understands.
  static std::array<char*, 4> arguments;
  static int count;
  arguments = {program_invocation_short_name, const_cast<char*>("-platform"),
               const_cast<char*>("xcb;wayland;offscreen"), nullptr};
  count = isSet("QT_QPA_PLATFORM") ? 1 : 3;
  auto application = std::make_unique<QApplication>(count, arguments.data());
  std::setlocale(LC_NUMERIC, "C");  // files have points in their numbers
  if (QGuiApplication::platformName() == "offscreen") return MakeSilentSide();
  return std::make_unique<QtSide>(std::move(application));
}

}  // namespace desktop
