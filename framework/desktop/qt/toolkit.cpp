#include "framework/desktop/qt/toolkit.h"

#include <QCoreApplication>
#include <QEvent>
#include <QThread>
#include <QWindow>
#include <cstdlib>
#include <utility>

namespace desktop {

// The loop of a dialog deletes by itself. In there, those who called us may still use what is to go later.
void LetToolkitWork(bool waits) {
  QCoreApplication::processEvents(waits ? QEventLoop::WaitForMoreEvents : QEventLoop::AllEvents);
  const bool isInDialog = QThread::currentThread()->loopLevel() > 0;
  if (!isInDialog) QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

// ---- The end of the display ----

namespace {

// Objects of the thread that calls exit() end before all static ones.
struct Ending {
  ~Ending() {
    if (hasDisplay) std::_Exit(EXIT_FAILURE);
  }
  bool hasDisplay = false;
};
thread_local Ending ending;

}  // namespace

EndWithDisplay::EndWithDisplay() { ending.hasDisplay = true; }
EndWithDisplay::~EndWithDisplay() { ending.hasDisplay = false; }

// ---- Borders ----

bool HasBorder(const QWidget& window) { return window.isVisible() && window.windowHandle()->isExposed(); }

namespace {

class BorderWatch : public QObject {
 public:
  BorderWatch(QWidget& newWindow, std::function<void()> newAct)
      : QObject(&newWindow), window(newWindow), act(std::move(newAct)) {
    window.windowHandle()->installEventFilter(this);
  }

 protected:
  bool eventFilter(QObject* /*handle*/, QEvent* event) override {
    if (event->type() == QEvent::Expose && act && HasBorder(window)) std::exchange(act, nullptr)();
    return false;
  }

 private:
  QWidget& window;
  std::function<void()> act;
};

}  // namespace

void WhenItHasABorder(QWidget& window, std::function<void()> act) {
  if (HasBorder(window)) return act();
  new BorderWatch(window, std::move(act));  // which the window owns
}

}  // namespace desktop
