#pragma once

#include "framework/application/events/event_handler.h"
#include "framework/foundation/objects/dependable.h"
#include "framework/foundation/objects/list.h"
#include "framework/foundation/streams/file_path.h"

class FWApp;
class FWWindow;

// What the document commands work on: a file, and the windows that show it.
class FWDocument : public Dependable, public FWEventHandler {
 public:
  FWDocument();  // becomes the current one
  ~FWDocument() override;
  bool HandleMessage(Dependable* sender, int32_t message) override;
  FWEventHandler* NextHandler(FWEvent& event) override;

  virtual void OpenWindows() {}  // of a new document
  virtual void InitNew() {}
  virtual void PrepareRead() {}
  virtual bool Activate(bool /*isCurrent*/) { return false; }
  virtual void WriteTo(const FWFilePath& /*path*/) {}
  virtual void ReadFrom(const FWFilePath& /*path*/) {}

  void AddWindow(FWWindow* window);
  void RemoveWindow(FWWindow* window);
  bool NotifyWindows(const FWWindow* except);  // of a change; whether one of them took notice

  void GetName(FWString& out) const;
  const FWFilePath& GetFile() const { return file; }
  void SetFile(const FWFilePath& path) { file = path; }
  bool IsDirty() const { return isDirty; }  // differs from its file
  void SetDirty(bool flag) { isDirty = flag; }

 private:
  friend class FWApp;
  FWList<FWWindow> windows;
  bool isDirty = false;
  FWFilePath file;
  ListNode<FWDocument> node;  // in the application's list
};
