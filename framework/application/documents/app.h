#pragma once

#include <list>
#include <memory>

#include "framework/application/events/event_handler.h"
#include "framework/foundation/objects/list.h"
#include "framework/foundation/streams/file_dialog.h"
#include "framework/foundation/text/strings.h"

class FWApp;
class FWDocument;
class FWIdleTimer;
class FWUserOp;

// The life of a program, in this order. The application object is made before FWAppRun().
bool FWAppStartup();
void FWAppRun(FWApp* app);  // until somebody quits
void FWAppShutdown();       // deletes the application object too

// The one application object. Has the windows and documents, and gets the events that nobody else wants.
class FWApp : public FWEventHandler {
 public:
  FWApp();
  ~FWApp() override;
  static FWApp* Instance();  // ends the program when there is none
  static bool Exists();

  // ---- For applications to fill in ----

  virtual void Startup() {}  // before the first event
  virtual void DoAbout();
  virtual const FWString& GetShortName() const;
  virtual const FWString& GetLongName() const;
  virtual FWDocument* MakeDocument();
  virtual void OpenDocuments(const std::list<FWFilePath>& paths);  // from the command line and from outside
  virtual bool TakesDocuments() const { return true; }  // of other starts of the program; asked once
  virtual void OpenDocumentFile(const FWFilePath& path);
  virtual void WindowClosing(FWWindow* /*window*/) {}
  virtual void DoSuspend() {}  // another program comes to the front
  virtual void DoResume() {}
  virtual void GetPreferencesFolder(FWFilePath* path) = 0;
  virtual void SetupFileDialog(FWFileDialog& dialog);

  virtual void GetScreenQuadrant(int32_t quadrant, FWRect* rect);
  virtual void GetBestScreenBounds(FWRect* rect);  // of the screen on which most of it lies

  // ---- Document commands ----

  virtual FWUserOp* CanNew(FWUserOp* item);
  virtual void DoNew();
  virtual FWUserOp* CanOpen(FWUserOp* item);
  virtual void DoOpen();
  virtual FWUserOp* CanClose(FWUserOp* item);
  virtual void DoClose();
  virtual FWUserOp* CanSave(FWUserOp* item);
  virtual void DoSave();
  virtual FWUserOp* CanSaveAs(FWUserOp* item);
  virtual void DoSaveAs();
  virtual FWUserOp* CanSaveACopy(FWUserOp* item);
  virtual void DoSaveACopy();
  virtual FWUserOp* CanQuitCommand(FWUserOp* item);
  virtual void Quit();     // asks about unsaved documents
  virtual bool CanQuit();  // not while a modal dialog is in front

  bool DoKeyDown(FWEvent& event) override;  // menu keys, and Ctrl+Tab

  FWDocument* GetCurrentDocument() const { return currentDocument; }
  void SetCurrentDocument(FWDocument* document);
  void AddDocument(FWDocument* document);
  void RemoveDocument(FWDocument* document);
  void SetAllowsSeveralDocuments(bool flag) { allowsSeveralDocuments = flag; }
  void AddWindow(FWWindow* window);
  void RemoveWindow(FWWindow* window);
  FWList<FWWindow>& GetWindows() { return windows; }
  bool IsSuspended() const { return false; }

 private:
  bool MakeRoomForDocument();  // false when the person keeps the one that is open
  void CloseDocument(FWDocument* document);
  void CycleFocus(bool isBackwards);

  FWList<FWWindow> windows;
  FWList<FWDocument> documents;
  FWDocument* currentDocument = nullptr;
  bool allowsSeveralDocuments = false;
  std::unique_ptr<FWIdleTimer> idleTimer;
};

void FWAppSuspend();  // another program comes to the front: takes the clipboard along
void FWAppResume();

// For menus.
int FWAppCanNewCommand(FWUserOp* item);
int FWAppNewCommand(FWUserOp* item);
int FWAppCanOpenCommand(FWUserOp* item);
int FWAppOpenCommand(FWUserOp* item);
int FWAppCanCloseCommand(FWUserOp* item);
int FWAppCloseCommand(FWUserOp* item);
int FWAppCanSaveCommand(FWUserOp* item);
int FWAppSaveCommand(FWUserOp* item);
int FWAppCanSaveAsCommand(FWUserOp* item);
int FWAppSaveAsCommand(FWUserOp* item);
int FWAppCanSaveACopyCommand(FWUserOp* item);
int FWAppSaveACopyCommand(FWUserOp* item);
int FWAppCanQuitCommand(FWUserOp* item);
int FWAppQuitCommand(FWUserOp* item);
