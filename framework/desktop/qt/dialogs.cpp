#include "framework/desktop/qt/dialogs.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QStyle>

#include "framework/desktop/qt/texts.h"

namespace desktop {

static void ShowCentred(QDialog& dialog) {
  dialog.show();
  QRect place = dialog.frameGeometry();
  place.moveCenter(dialog.screen()->geometry().center());
  dialog.move(place.topLeft());
}

// ---- Files ----

// The system knows "*.*" as any name, where others want a dot.
static QString FilterText(const FileQuestion::Filter& filter) {
  const std::string pattern = filter.pattern == "*.*" ? "*" : filter.pattern;
  return ForQt(filter.name + " (" + pattern + ")");
}

std::vector<std::string> AskForFiles(const FileQuestion& question, QWidget* parent) {
  QFileDialog dialog(parent);
  dialog.setOptions(QFileDialog::DontUseNativeDialog | QFileDialog::HideNameFilterDetails);
  dialog.setAcceptMode(question.isSave ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
  dialog.setFileMode(question.isSave         ? QFileDialog::AnyFile
                     : question.takesSeveral ? QFileDialog::ExistingFiles
                                             : QFileDialog::ExistingFile);
  if (!question.title.empty()) dialog.setWindowTitle(ForQt(question.title));
  if (!question.folder.empty()) dialog.setDirectory(QFile::decodeName(question.folder.c_str()));
  if (!question.name.empty()) dialog.selectFile(ForQt(question.name));
  dialog.setDefaultSuffix(ForQt(question.defaultExtension));
  QStringList filters;
  for (const FileQuestion::Filter& filter : question.filters) filters += FilterText(filter);
  if (!filters.isEmpty()) dialog.setNameFilters(filters);

  ShowCentred(dialog);
  if (dialog.exec() != QDialog::Accepted) return {};
  std::vector<std::string> files;
  for (const QString& file : dialog.selectedFiles()) files.push_back(QFile::encodeName(file).toStdString());
  return files;
}

// ---- Alerts ----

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

  ShowCentred(dialog);
  return dialog.exec() == QDialog::Accepted ? 1 : 0;
}

}  // namespace desktop
