#include "framework/application/documents/file_choosers.h"
#include "pellix/host/calls.h"
#include "pellix/host/files/file_ref.h"

template <class Chooser>
static ZqFile* AskUserForFile(const char* prompt) {
  if (!prompt) return nullptr;
  return Guarded<ZqFile*>(nullptr, [=] {
    Zavuv::FS_Path chosen;
    const bool hasChosen = Chooser().Ask(prompt, &chosen);
    return hasChosen ? HandleOf<ZqFile>(new Zq_FileRef(Zq_FileRef::Of(chosen))) : nullptr;
  });
}

ZqFile* Zq_AskUserForNewFile(const char* prompt) { return AskUserForFile<Zavuv::FD_NewFileChooser>(prompt); }
ZqFile* Zq_AskUserForExistingFile(const char* prompt) {
  return AskUserForFile<Zavuv::FD_ExistingFileChooser>(prompt);
}
