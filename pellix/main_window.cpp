#include "pellix/main_window.h"

#include "framework/application/windows/app_state.h"
#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"
#include "pellix/statistics_view.h"

namespace {

struct MainWindow {
  FWWindow* window = nullptr;
  Pel_InterfaceRecView* view = nullptr;
} mainWindow;

class Pel_FWWindow : public FWWindow {
 public:
  Pel_FWWindow() : FWWindow(kOrdinary) {}
  ~Pel_FWWindow() override { mainWindow = {}; }

  bool CanClose() override {
    Hide();
    return false;
  }
};

}  // namespace

void CreateMainWindow() {
  FWWindow* const window = mainWindow.window = new Pel_FWWindow;
  window->CreateInRect(nullptr, FWRect(50, 50, 690, 530));
  window->SetBackColor(Pel_InterfaceRecView::kBackground);
  window->SetTitle(GetWin32AppState().GetAppName());
  GetWin32AppState().FitFrameToWindow(window);
  ShowMainWindow();
  mainWindow.view = new Pel_InterfaceRecView(window);
}

bool IsMainWindowVisible() { return mainWindow.window && mainWindow.window->IsVisible(); }
void ShowMainWindow() { mainWindow.window->Show(); }
void HideMainWindow() { mainWindow.window->Hide(); }

Pel_InterfaceRecView* GetStatisticsView() { return mainWindow.view; }

void RefreshStatistics() {
  if (IsMainWindowVisible()) GetStatisticsView()->UpdateFromInterfaceRec();
  desktop::Get().messages.WaitForInput(0);  // a toolkit paints only while it looks for input
}
