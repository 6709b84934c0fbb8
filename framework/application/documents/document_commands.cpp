#include "framework/application/documents/app.h"
#include "framework/application/documents/document.h"
#include "framework/application/documents/questions.h"
#include "framework/application/events/deferred_deletion.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/events/input.h"
#include "framework/application/menus/commands.h"
#include "framework/application/windows/info_popup.h"
#include "framework/application/windows/window.h"
#include "framework/foundation/streams/stream.h"
#include "framework/foundation/text/exceptions.h"

// ---- Which commands can run ----

static FWUserOp* Enable(FWUserOp* item, bool isEnabled) {
  item->SetFlags(FWUserOp::kDisabled, !isEnabled);
  return item;
}

FWUserOp* FWApp::CanNew(FWUserOp* item) { return Enable(item, true); }
FWUserOp* FWApp::CanOpen(FWUserOp* item) { return Enable(item, true); }
FWUserOp* FWApp::CanClose(FWUserOp* item) { return Enable(item, currentDocument != nullptr); }
FWUserOp* FWApp::CanSaveAs(FWUserOp* item) { return Enable(item, currentDocument != nullptr); }
FWUserOp* FWApp::CanSaveACopy(FWUserOp* item) { return Enable(item, currentDocument != nullptr); }
FWUserOp* FWApp::CanQuitCommand(FWUserOp* item) { return Enable(item, CanQuit()); }
FWUserOp* FWApp::CanSave(FWUserOp* item) {
  return Enable(item,
                currentDocument && (currentDocument->IsDirty() || !currentDocument->GetFile().Exists()));
}

// ---- Work on files ----

static std::string Quoted(const char* action, std::string_view name) {
  return std::string(action) + " \"" + std::string(name) + "\"";
}

// Tells the person what went wrong, and answers false then.
template <class Work>
static bool TryFileWork(const std::string& action, Work work) {
  struct WaitCursor {
    WaitCursor() { FWSetCursor(kFWWaitCursor); }
    ~WaitCursor() { FWSetCursor(kFWArrowCursor); }
  };
  try {
    const WaitCursor cursor;
    work();
    return true;
  } catch (const FWDiskFullException&) {
    fwAskQuestion({.text = "Could not save the file because the disk is full. "
                           "Please free some disk space and try again."});
  } catch (FWException& exception) {
    exception.ReportCouldNot(action.c_str());
  } catch (...) {
    FWReportCouldNot("an unexpected error occurred", action.c_str());
  }
  return false;
}

static bool WriteDocument(FWDocument& document, const FWFilePath& path) {
  return TryFileWork(Quoted("save the document", path), [&] { document.WriteTo(path); });
}

static bool AskWhereToSave(FWFileDialog& dialog, FWFilePath* path) {
  if (!dialog.RunSave()) return false;
  dialog.GetChosenPath(path);
  return true;
}

// ---- New and Open ----

FWDocument* FWApp::MakeDocument() { return new FWDocument; }
void FWApp::SetupFileDialog(FWFileDialog& dialog) { dialog.AllowAllFiles(); }

void FWApp::DoNew() {
  FWDocument* const document = MakeDocument();
  if (!document) {
    FWReportAssertion("", "FWApp", 812);
    return;
  }
  document->InitNew();
  document->OpenWindows();
  document->SetDirty(false);
}

bool FWApp::MakeRoomForDocument() {
  if (!allowsSeveralDocuments) DoClose();
  return allowsSeveralDocuments || !currentDocument;
}

void FWApp::DoOpen() {
  const FWStr<31> title("Open project:");
  FWFileDialog dialog(&title);
  SetupFileDialog(dialog);
  if (!dialog.RunOpen() || !MakeRoomForDocument()) return;
  FWFilePath path;
  dialog.GetChosenPath(&path);
  OpenDocumentFile(path);
}

void FWApp::OpenDocuments(const std::list<FWFilePath>& paths) {
  for (const FWFilePath& path : paths) OpenDocumentFile(path);
}

void FWApp::OpenDocumentFile(const FWFilePath& path) {
  if (!MakeRoomForDocument()) return;
  FWDynamicString name;
  path.GetFileName(name);
  FWDocument* document = nullptr;
  const bool isOpen = TryFileWork(Quoted("open the document", name), [&] {
    document = MakeDocument();
    if (!document) throw FWException("there is not enough memory");
    document->PrepareRead();
    document->SetFile(path);
    document->ReadFrom(path);
    document->SetDirty(false);
  });
  if (!isOpen) Dependable::Delete(document);
}

// ---- Save ----

void FWApp::DoSave() {
  if (!currentDocument) return;
  if (!currentDocument->GetFile().Exists()) {
    DoSaveAs();
  } else if (WriteDocument(*currentDocument, currentDocument->GetFile())) {
    currentDocument->SetDirty(false);
  }
}

void FWApp::DoSaveAs() {
  if (!currentDocument) return;
  const FWStr<31> title("Save project as:");
  FWFileDialog dialog(&title);
  if (currentDocument->GetFile().Exists()) {
    FWStr<255> name;
    currentDocument->GetFile().GetFileName(name);
    dialog.SetDefaultName(name);
  }
  SetupFileDialog(dialog);
  FWFilePath path;
  if (!AskWhereToSave(dialog, &path) || !WriteDocument(*currentDocument, path)) return;
  currentDocument->SetFile(path);
  currentDocument->SetDirty(false);
}

void FWApp::DoSaveACopy() {
  if (!currentDocument) return;
  const FWStr<31> title("Save a copy of project as:");
  FWFileDialog dialog(&title);
  FWFilePath path;
  if (AskWhereToSave(dialog, &path)) WriteDocument(*currentDocument, path);
}

// ---- Close and Quit ----

void FWApp::DoClose() {
  FWDocument* const document = currentDocument;
  if (!document) return;
  if (document->IsDirty()) {
    FWDynamicString name;
    document->GetName(name);
    const FWQuestion::Answer answer = fwAskQuestion({.text = Quoted("Save changes to", name) + "?",
                                                     .icon = 142,
                                                     .first = "Save",
                                                     .second = "Cancel",
                                                     .third = "Don't Save"});
    if (answer == FWQuestion::kFirst) DoSave();
    const bool isSaved = answer == FWQuestion::kFirst && !document->IsDirty();
    if (!isSaved && answer != FWQuestion::kThird) return;
  }
  CloseDocument(document);
}

void FWApp::CloseDocument(FWDocument* document) {
  Dependable::SendMessage(document, Dependable::IsBeingDeleted);
  FWFlushDeferredDeletions();  // dialogs that belong to it go first
  delete document;
  FWFlushDeferredDeletions();
}

void FWApp::Quit() {
  while (FWDocument* const document = currentDocument) {
    DoClose();
    if (currentDocument == document) return;
  }
  FWEventDispatcher::Instance().Quit();
}

bool FWApp::CanQuit() {
  const FWWindow* front = GetFrontWindow();
  if (front && front == FWGetInfoPopupWindow()) front = front->GetNextWindowBelow();  // help lies over all
  if (!front || front->GetKind() != FWWindow::kModal) return true;
  FWBeep();
  return false;
}

// ---- For menus ----

static int Ask(FWUserOp* item, FWUserOp* (FWApp::*can)(FWUserOp*)) {
  (FWApp::Instance()->*can)(item);
  return 0;
}

static int Do(void (FWApp::*work)()) {
  (FWApp::Instance()->*work)();
  return 0;
}

int FWAppCanNewCommand(FWUserOp* item) { return Ask(item, &FWApp::CanNew); }
int FWAppCanOpenCommand(FWUserOp* item) { return Ask(item, &FWApp::CanOpen); }
int FWAppCanCloseCommand(FWUserOp* item) { return Ask(item, &FWApp::CanClose); }
int FWAppCanSaveCommand(FWUserOp* item) { return Ask(item, &FWApp::CanSave); }
int FWAppCanSaveAsCommand(FWUserOp* item) { return Ask(item, &FWApp::CanSaveAs); }
int FWAppCanSaveACopyCommand(FWUserOp* item) { return Ask(item, &FWApp::CanSaveAs); }
int FWAppCanQuitCommand(FWUserOp* item) { return Ask(item, &FWApp::CanQuitCommand); }

int FWAppNewCommand(FWUserOp* /*item*/) { return Do(&FWApp::DoNew); }
int FWAppOpenCommand(FWUserOp* /*item*/) { return Do(&FWApp::DoOpen); }
int FWAppCloseCommand(FWUserOp* /*item*/) { return Do(&FWApp::DoClose); }
int FWAppSaveCommand(FWUserOp* /*item*/) { return Do(&FWApp::DoSave); }
int FWAppSaveAsCommand(FWUserOp* /*item*/) { return Do(&FWApp::DoSaveAs); }
int FWAppSaveACopyCommand(FWUserOp* /*item*/) { return Do(&FWApp::DoSaveACopy); }
int FWAppQuitCommand(FWUserOp* /*item*/) { return FWApp::Instance()->CanQuit() ? Do(&FWApp::Quit) : 0; }
