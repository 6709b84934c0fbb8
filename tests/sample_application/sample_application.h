#pragma once

#include <memory>
#include <string>
#include <vector>

#include "framework/application/documents/app.h"
#include "framework/application/events/timers.h"
#include "framework/application/windows/drag_and_drop.h"
#include "framework/application/windows/window.h"

// A small program that uses what the framework offers: a window with controls, menus, dialogs that open
// dialogs, a popup menu, a timer and a drag. It notes what a person does.
namespace sample {

constexpr int32_t kNameField = 1, kAskButton = 2, kStateText = 3;

class ControlGallery;
class TranscriptWindow;

// A patch of colour, which can be dragged onto another one.
class Patch : public FWView, public FWDragReceiver {
 public:
  Patch(FWWindow* window, const FWRect& rect, const FWColor& color);
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& event) override;
  void DragEnter(const FWPoint& point, const FWDragScrapList& scraps) override;
  void DragLeave(const FWPoint& point, const FWDragScrapList& scraps) override;
  void Drop(const FWDragScrapList& scraps) override;

 private:
  void SetHighlighted(bool flag);

  FWColor color;
  bool isHighlighted = false;
};

class MainWindow : public FWWindow {
 public:
  MainWindow();
  bool DoContextClick(FWEvent& event) override;  // a menu of colours
  bool ControlHit(FWView* view) override;
  bool CanClose() override;  // never: it hides
  void ShowState(const std::string& text);
};

class Application : public FWApp {
 public:
  Application();
  void GetPreferencesFolder(FWFilePath* /*path*/) override {}
  void OpenDocuments(const std::list<FWFilePath>& paths) override;

  MainWindow& GetWindow() { return *window; }
  void AskForName();
  void ShowControls();
  void ShowTranscript();

 private:
  MainWindow* window;
  ControlGallery* gallery = nullptr;  // until it is asked for, as the next one
  TranscriptWindow* transcript = nullptr;
  std::unique_ptr<FWIdleTimer> progressTimer;
};

// What happened, line by line; also printed.
std::vector<std::string>& Notes();
void Note(const std::string& text);

// As a program's main function does it. False when it could not start.
bool Run();

}  // namespace sample
