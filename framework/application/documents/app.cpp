#include "framework/application/documents/app.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "framework/application/documents/app_startup.h"
#include "framework/application/documents/document.h"
#include "framework/application/documents/open_documents.h"
#include "framework/application/documents/questions.h"
#include "framework/application/documents/window_tools.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/events/timers.h"
#include "framework/application/menus/menu_manager.h"
#include "framework/application/windows/info_popup.h"
#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/pictures/clipboard.h"
#include "framework/foundation/pictures/screens.h"
#include "framework/foundation/text/string_patterns.h"

static FWApp* theApp = nullptr;

bool FWApp::Exists() { return theApp != nullptr; }

FWApp* FWApp::Instance() {
  if (!theApp) std::abort();
  return theApp;
}

// ---- The life of a program ----

bool FWAppStartup() {
  FWClipboard::Get();
  FWCompileStringPatterns();
  return true;
}

void FWAppRun(FWApp* app) {
  theApp = app;
  app->Startup();
  if (app->TakesDocuments()) FWStartOpenRequests();
  FWEventManager::Instance().Run();
}

void FWAppShutdown() {
  delete theApp;
  theApp = nullptr;
  DeleteEventManager();
  desktop::End();
}

namespace {

// Idle work goes on in every loop that fetches messages.
struct FWIdleHackTimer : FWIdleTimer {
  void Fire() override {
    FWEvent event;
    FWEventDispatcher::Instance().DoIdle(event);
  }
};

}  // namespace

FWApp::FWApp() {
  theApp = this;
  Win32AppStartup();
  idleTimer = std::make_unique<FWIdleHackTimer>();
  idleTimer->StartPeriodic(10);
}

FWApp::~FWApp() {
  idleTimer.reset();
  FWHideInfoPopup();
  while (ListNode<FWWindow>* const first = windows.GetFirst()) {
    FWWindow* const window = first->GetItem();
    RemoveWindow(window);
    FWDeleteWindow(window);
  }
  FWMenuMgr::DeleteInstance();
  FWEventDispatcher::DeleteInstance();
  Win32AppShutdown();
  theApp = nullptr;
}

// ---- What applications can say better ----

const FWString& FWApp::GetShortName() const {
  static const FWStr<63> name("Zq Framework App");
  return name;
}

const FWString& FWApp::GetLongName() const {
  static const FWStr<63> name("Norvale Framework Application");
  return name;
}

void FWApp::DoAbout() {
  fwAskQuestion(
      {.text = std::string(GetLongName().View()) + "\r\rAnimations, rendered frame by frame.", .icon = 142});
}

void FWApp::GetScreenQuadrant(int32_t quadrant, FWRect* rect) {
  const FWScreenInfo* const main = FWFindMainScreen();
  if (!main || quadrant < 0 || quadrant > 3) return;
  const FWRect& screen = main->bounds;
  const int32_t middleH = screen.left + screen.Width() / 2, middleV = screen.top + screen.Height() / 2;
  const bool isRight = quadrant & 1, isLower = quadrant & 2;
  rect->Set(isRight ? middleH : screen.left, isLower ? middleV : screen.top,
            isRight ? screen.right : middleH - 1, isLower ? screen.bottom : middleV - 1);
}

void FWApp::GetBestScreenBounds(FWRect* rect) {
  if (const FWScreenInfo* const screen = FWGetBestScreen(*rect)) *rect = screen->bounds;
}

// ---- Windows and documents ----

void FWApp::AddWindow(FWWindow* window) {
  window->AddToApplicationList(windows);
  FWEventDispatcher::Instance().GetFrontWindow();
}

void FWApp::RemoveWindow(FWWindow* window) {
  window->RemoveFromApplicationList(windows);
  FWEventDispatcher::Instance().GetFrontWindow();
}

void FWApp::SetCurrentDocument(FWDocument* document) {
  if (currentDocument) currentDocument->Activate(false);
  currentDocument = document;
  if (document) document->Activate(true);
}

void FWApp::AddDocument(FWDocument* document) { documents.AddFirst(&document->node, document); }

void FWApp::RemoveDocument(FWDocument* document) {
  documents.Remove(&document->node);
  if (currentDocument != document) return;
  currentDocument = documents.GetFirst() ? documents.GetFirst()->GetItem() : nullptr;
  if (currentDocument) currentDocument->Activate(true);
}

// ---- Keys ----

bool FWApp::DoKeyDown(FWEvent& event) {
  if (!event.IsCommand()) return false;
  if (event.GetCharacter() != key_characters::kTab || FindWindowOfKind(FWWindow::kModal)) {
    return FWMenuMgr::Instance().DoMenuKey(char(event.GetCharacter()), uint16_t(event.GetModifiers()));
  }
  CycleFocus(event.IsShift());
  return true;
}

static std::vector<FWWindow*> ShownWindows() {  // from the front
  std::vector<FWWindow*> shown;
  for (FWWindow* window = GetFrontWindow(); window; window = window->GetNextWindowBelow()) {
    shown.push_back(window);
  }
  return shown;
}

void FWApp::CycleFocus(bool isBackwards) {
  FWEventDispatcher& dispatcher = FWEventDispatcher::Instance();
  const std::vector<FWWindow*> shown = ShownWindows();
  const size_t count = shown.size();
  size_t place = size_t(std::ranges::find(shown, dispatcher.GetFocusWindow()) - shown.begin());
  if (place == count) place = isBackwards ? 0 : count - 1;  // without a focus the front window comes next
  for (size_t step = 0; step < count; ++step) {
    place = (place + (isBackwards ? count - 1 : 1)) % count;
    if (!shown[place]->CanBecomeFocus()) continue;
    dispatcher.SetFocusWindow(shown[place]);
    return;
  }
}

// ---- Another program in front ----

void FWAppSuspend() {
  FWApp::Instance()->DoSuspend();
  FWClipboard::Get().PutScrap();
}

void FWAppResume() {
  FWClipboard::Get().GetScrap();
  FWApp::Instance()->DoResume();
}
