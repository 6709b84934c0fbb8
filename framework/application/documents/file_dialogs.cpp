#include "framework/application/documents/questions.h"
#include "framework/foundation/streams/file_dialog.h"

static desktop::FileQuestion MakeQuestion(const FWFileDialog& dialog) {
  desktop::FileQuestion question;
  for (const FWFileType& type : dialog.GetFileTypes()) {
    const std::string pattern = "*." + std::string(type.extension.View());
    question.filters.push_back({std::string(type.name.View()) + " (" + pattern + ")", pattern});
  }
  if (dialog.OffersAllFiles()) question.filters.push_back({"All Files (*.*)", "*.*"});
  return question;
}

static bool Ask(FWFileDialog& dialog, const desktop::FileQuestion& question) {
  const std::vector<std::string> files = FWAskForFiles(question);
  if (files.empty()) return false;
  dialog.SetChosenPath(files[0].c_str());
  return true;
}

bool FWFileDialog::RunOpen() {
  desktop::FileQuestion question = MakeQuestion(*this);
  question.title = title.View();
  return Ask(*this, question);
}

bool FWFileDialog::RunSave() {
  desktop::FileQuestion question = MakeQuestion(*this);
  question.isSave = true;
  question.name = defaultName.View();
  if (types.size() == 1) {
    question.defaultExtension = types[0].extension.View();
    question.onlyExtensions = {question.defaultExtension};  // "scene.old" alone would not be found again
  }
  return Ask(*this, question);
}
