#include <QApplication>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QGridLayout>
#include <QLineEdit>
#include <QMessageBox>
#include <QScreen>
#include <algorithm>
#include <utility>

#include "framework/desktop/file_names.h"
#include "framework/desktop/qt/dialogs.h"
#include "framework/desktop/qt/file_dialog_controls.h"
#include "framework/desktop/qt/texts.h"

namespace desktop {

namespace {

class FileDialog : public QFileDialog {
 public:
  FileDialog(const FileQuestion& question, QWidget* parent);

 protected:
  void accept() override;

 private:
  std::string Complete(const QString& typed) const {
    return CompleteFileName(QFile::encodeName(typed).toStdString(), question);
  }
  QString PathOf(const std::string& name) const {
    return directory().filePath(QFile::decodeName(name.c_str()));
  }
  bool CutName();
  void GuardTypedName();
  void GuardNameInNewFolder();
  void AddFilters();
  void AddControls();
  void Listen();
  void TellFolder();
  void TellSelection();

  const FileQuestion& question;
  QLineEdit& nameField;
  bool hasWarned = false;
  std::vector<std::string> selection;  // as told last
};

FileDialog::FileDialog(const FileQuestion& question, QWidget* parent)
    : QFileDialog(parent), question(question), nameField(*findChild<QLineEdit*>("fileNameEdit")) {
  setOptions(DontUseNativeDialog | HideNameFilterDetails);
  setAcceptMode(question.isSave ? AcceptSave : AcceptOpen);
  setFileMode(question.isSave ? AnyFile : question.takesSeveral ? ExistingFiles : ExistingFile);
  if (!question.title.empty()) setWindowTitle(ForQt(question.title));
  if (!question.okText.empty()) setLabelText(Accept, ForQt(question.okText));
  if (!question.cancelText.empty()) setLabelText(Reject, ForQt(question.cancelText));
  const QString folder = QFile::decodeName(question.folder.c_str());
  if (!folder.isEmpty() && QFileInfo(folder).isDir()) setDirectory(folder);
  if (!question.name.empty()) selectFile(ForQt(question.name));
  AddFilters();
  AddControls();
  Listen();
}

// The system knows "*.*" as any name, where others want a dot.
QString FilterText(const FileQuestion::Filter& filter) {
  QStringList patterns = ForQt(filter.pattern).split(';');
  patterns.replaceInStrings("*.*", "*");
  return ForQt(filter.name) + " (" + patterns.join(' ') + ")";
}

void FileDialog::AddFilters() {
  QStringList filters;
  for (const FileQuestion::Filter& filter : question.filters) filters += FilterText(filter);
  if (!filters.isEmpty()) return setNameFilters(filters);
  for (const char* part : {"fileTypeLabel", "fileTypeCombo"}) findChild<QWidget*>(part)->hide();
}

void FileDialog::AddControls() {
  if (question.controls.empty()) return;
  auto& rows = dynamic_cast<QGridLayout&>(*layout());
  QWidget* const controls = MakeControls(question);
  rows.addWidget(controls, rows.rowCount(), 0, 1, -1);
  resize(width(), height() + controls->sizeHint().height());
}

void FileDialog::Listen() {
  // The dialog itself tells of some ways into a folder only. Later, as it is in the middle of changing.
  const auto* files = findChild<QFileSystemModel*>();
  const auto whenInFolder = question.isSave ? &FileDialog::GuardNameInNewFolder : &FileDialog::TellFolder;
  connect(files, &QFileSystemModel::rootPathChanged, this, whenInFolder, Qt::QueuedConnection);
  if (question.isSave) {
    CutName();
    connect(&nameField, &QLineEdit::textEdited, this, &FileDialog::GuardTypedName);
  } else {
    connect(&nameField, &QLineEdit::textChanged, this, &FileDialog::TellSelection);
    TellFolder();
  }
}

// ---- What the program hears ----

// Of what was typed with ".." only the system knows where it leads.
static std::vector<std::string> ForProgram(const QStringList& files) {
  std::vector<std::string> paths;
  for (const QString& file : files) {
    const QFileInfo info(file);
    const bool isClean = QDir::cleanPath(file) == file;
    const QString path = isClean ? file : QDir(info.dir().canonicalPath()).filePath(info.fileName());
    paths.push_back(QFile::encodeName(path).toStdString());
  }
  return paths;
}

void FileDialog::TellFolder() {
  if (question.whenFolderChanged) question.whenFolderChanged(ForProgram({directory().absolutePath()})[0]);
  TellSelection();  // the same names are other files here
}

void FileDialog::TellSelection() {
  if (!question.whenSelected) return;
  const QStringList files = selectedFiles();
  const auto isFile = [](const QString& file) { return QFileInfo(file).isFile(); };
  std::vector<std::string> paths = ForProgram(std::ranges::all_of(files, isFile) ? files : QStringList());
  if (paths == selection) return;
  selection = std::move(paths);
  question.whenSelected(selection);
}

// ---- Names that are too long ----

// True when it was.
bool FileDialog::CutName() {
  const std::string typed = QFile::encodeName(nameField.text()).toStdString();
  const size_t excess = FileNameExcess(QFile::encodeName(PathOf(Complete(nameField.text()))).toStdString());
  if (excess == 0 || typed.empty()) return false;
  nameField.setText(ForQt(ShortenName(typed, excess)));
  return true;
}

void FileDialog::GuardTypedName() {
  if (!CutName()) return;
  if (std::exchange(hasWarned, true)) {
    QApplication::beep();
  } else {
    QMessageBox::warning(this, "Error", "The file name is too long!");
  }
}

void FileDialog::GuardNameInNewFolder() {
  if (CutName()) {
    QMessageBox::warning(this, "Error", "The file path is too long, the file name will be truncated!");
  }
}

// ---- The answer ----

// The toolkit asks before it replaces a file, so it must know the whole name. It does not look whether the
// folder of a new file is there.
void FileDialog::accept() {
  const QString typed = nameField.text();
  const QString chosen = selectedFiles().value(0);
  if (question.isSave && !typed.isEmpty() && !QFileInfo(chosen).isDir()) {
    const QString folder = QFileInfo(chosen).path();
    if (!QFileInfo(folder).isDir()) {
      QMessageBox::warning(this, windowTitle(), "The folder \"" + folder + "\" does not exist.");
      return;
    }
    const QString complete = QFile::decodeName(Complete(typed).c_str());
    if (complete != typed) nameField.setText(complete);
  }
  QFileDialog::accept();
}

}  // namespace

std::vector<std::string> AskForFiles(const FileQuestion& question, QWidget* parent) {
  FileDialog dialog(question, parent);
  ShowCentred(dialog, question.isOverFrame && parent ? parent->frameGeometry() : dialog.screen()->geometry());
  if (dialog.exec() != QDialog::Accepted) return {};
  return ForProgram(dialog.selectedFiles());
}

}  // namespace desktop
