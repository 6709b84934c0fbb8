#include "framework/application/documents/document.h"

#include "framework/application/documents/app.h"
#include "framework/application/windows/window.h"

FWDocument::FWDocument() {
  FWApp::Instance()->SetCurrentDocument(this);
  FWApp::Instance()->AddDocument(this);
}

FWDocument::~FWDocument() {
  FWApp::Instance()->RemoveDocument(this);
  while (ListNode<FWWindow>* const first = windows.GetFirst()) {
    FWWindow* const window = first->GetItem();
    RemoveWindow(window);
    FWDeleteWindow(window);
  }
}

bool FWDocument::HandleMessage(Dependable* sender, int32_t message) {
  Dependable::HandleMessage(sender, message);
  if (message != IsBeingDeleted || sender != this) return true;
  ListTraversal<FWWindow> traversal(windows);
  while (FWWindow* const window = traversal.Next()) {
    FWPartHandler* const handler = window->GetPartHandler();
    SendMessage(handler ? static_cast<Dependable*>(handler) : window, IsBeingDeleted);
  }
  return true;
}

FWEventHandler* FWDocument::NextHandler(FWEvent& /*event*/) { return FWApp::Instance(); }

void FWDocument::AddWindow(FWWindow* window) {
  window->AddToDocumentList(windows);
  FWApp::Instance()->AddWindow(window);
}

void FWDocument::RemoveWindow(FWWindow* window) {
  window->RemoveFromDocumentList(windows);
  FWApp::Instance()->RemoveWindow(window);
}

bool FWDocument::NotifyWindows(const FWWindow* except) {
  bool tookNotice = false;
  ListTraversal<FWWindow> traversal(windows);
  while (FWWindow* const window = traversal.Next()) {
    if (window != except && window->DocumentChanged()) tookNotice = true;
  }
  return tookNotice;
}

void FWDocument::GetName(FWString& out) const {
  if (file.Exists()) {
    file.GetFileName(out);
  } else {
    out = "Untitled";
  }
}
