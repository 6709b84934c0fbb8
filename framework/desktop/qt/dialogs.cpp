#include "framework/desktop/qt/dialogs.h"

#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QStyle>
#include <QWindow>
#include <algorithm>

#include "framework/desktop/qt/texts.h"
#include "framework/desktop/qt/toolkit.h"

namespace desktop {

void KeepOnScreen(QWidget& window) {
  const QRect room = window.screen()->availableGeometry();
  const QMargins border = window.windowHandle()->frameMargins();
  QRect place = window.geometry() + border;
  place.setSize(place.size().boundedTo(room.size()));
  place.moveRight(std::min(place.right(), room.right()));
  place.moveBottom(std::min(place.bottom(), room.bottom()));
  place.moveTopLeft({std::max(place.left(), room.left()), std::max(place.top(), room.top())});
  window.setGeometry(place - border);
}

void ShowCentred(QDialog& dialog, const QRect& around) {
  const auto place = [&dialog, around] {
    QRect outside = dialog.frameGeometry();
    outside.moveCenter(around.center());
    dialog.move(outside.topLeft());
    KeepOnScreen(dialog);
  };
  dialog.setModal(true);  // now: once it is shown, exec() comes too late for the windows behind
  dialog.show();
  place();
  WhenItHasABorder(dialog, place);
}

int32_t ShowAlert(const FWAlert& alert, QWidget* parent) {
  QDialog dialog(parent);
  const QString program = parent ? parent->window()->windowTitle() : QGuiApplication::applicationName();
  dialog.setWindowTitle(*alert.title ? ForQt(alert.title) : program);
  auto* layout = new QVBoxLayout(&dialog);
  auto* row = new QHBoxLayout;
  layout->addLayout(row);

  auto* icon = new QLabel;
  const bool isGrave = alert.icon == FWAlert::kAssertion;
  const QStyle::StandardPixmap picture =
      isGrave ? QStyle::SP_MessageBoxCritical : QStyle::SP_MessageBoxWarning;
  icon->setPixmap(
      dialog.style()->standardIcon(picture).pixmap(dialog.style()->pixelMetric(QStyle::PM_LargeIconSize)));
  row->addWidget(icon, 0, Qt::AlignTop);

  auto* text = new QLabel(ForQt(alert.text).replace('\r', '\n'));
  text->setTextFormat(Qt::PlainText);
  text->setWordWrap(true);
  text->setMinimumWidth(text->fontMetrics().averageCharWidth() * 50);
  row->addWidget(text, 1);

  // Escape closes without pressing the button.
  auto* buttons = new QDialogButtonBox;
  buttons->addButton(ForQt(alert.button), QDialogButtonBox::AcceptRole);
  QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
  layout->addWidget(buttons);

  ShowCentred(dialog, dialog.screen()->geometry());
  return dialog.exec() == QDialog::Accepted ? 1 : 0;
}

}  // namespace desktop
