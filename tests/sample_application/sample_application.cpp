#include "tests/sample_application/sample_application.h"

#include <cstdio>

#include "colorpicker/color_scrap.h"
#include "colorpicker/registered_views.h"
#include "colorpicker/window_preferences.h"
#include "framework/application/drawing/draw_savers.h"
#include "framework/application/events/edit_commands.h"
#include "framework/application/events/input.h"
#include "framework/application/menus/menu_manager.h"
#include "framework/application/menus/popup_menu.h"
#include "framework/application/windows/app_state.h"
#include "framework/controls/edit_text.h"
#include "framework/controls/picture_box.h"
#include "framework/controls/progress_bars.h"
#include "framework/controls/push_button.h"
#include "framework/controls/registered_views.h"
#include "framework/controls/static_text.h"
#include "framework/controls/text_dialog.h"
#include "framework/controls/user_message.h"
#include "framework/desktop/desktop.h"
#include "tests/sample_application/control_gallery.h"
#include "tests/sample_application/transcript_window.h"

namespace sample {

std::vector<std::string>& Notes() {
  static std::vector<std::string> notes;
  return notes;
}

void Note(const std::string& text) {
  Notes().push_back(text);
  std::printf("%s\n", text.c_str());
  std::fflush(stdout);
}

// ---- Patches of colour ----

Patch::Patch(FWWindow* window, const FWRect& rect, const FWColor& color) : color(color) {
  SetWindow(window);
  SetBounds(rect);
  SetHelp(std::make_unique<FWDynamicString>("Drag me onto my neighbour"));
  RegisterDragReceiver(this, window, rect);
}

void Patch::Draw(FWDrawContext& context) {
  const FWForeColorSaver saver(context);
  context.FillRectWithColor(GetBounds(), color);
  context.DrawSunkenBevel(GetBounds());
  if (!isHighlighted) return;
  FWRect ring = GetBounds();
  ring.Expand(-2);
  context.SetForeColor(kFWBlack);
  context.FrameRect(ring);
}

bool Patch::DoMouseDown(FWEvent& event) {
  FWPoint point;
  if (!GetWindow()->TrackDragThreshold(event.localPoint, &point, false, 3)) return true;
  FWDragScrapList scraps;
  scraps.AddScrap(std::make_unique<ColorScrap>(color));
  Note(StartDrag(event, GetWindow(), scraps) == 2 ? "drag ended" : "drag failed");
  return true;
}

void Patch::SetHighlighted(bool flag) {
  isHighlighted = flag;
  Invalidate();
}
void Patch::DragEnter(const FWPoint& /*point*/, const FWDragScrapList& /*scraps*/) { SetHighlighted(true); }
void Patch::DragLeave(const FWPoint& /*point*/, const FWDragScrapList& /*scraps*/) { SetHighlighted(false); }

void Patch::Drop(const FWDragScrapList& scraps) {
  SetHighlighted(false);
  if (ColorScrap::Find(scraps, &color)) Note("dropped a colour");
}

// ---- The window ----

MainWindow::MainWindow() : FWWindow(kOrdinary) {
  SetTitle("Sample");
  const FWRect sizes(400, 260, 10000, 10000);  // so that all of it can be seen
  SetGrowable(true, &sizes);
  SetHasZoomBox(true);
  CreateInRect(nullptr, FWRect(40, 30, 440, 290));
  FWView& root = *ViewMngr().GetViewTree();
  const auto add = [&](auto* control, int32_t id, const auto&... settings) {
    control->Init(this, settings...);
    control->SetID(id);
    root.AddLastChild(control);
  };
  add(new PictureBox, 0, FWRect(12, 12, 0, 0), 140);
  add(new StaticText, 0, FWRect(60, 14, 0, 0), "Lights, camera, frames: Größe × Höhe", StaticText::kLabel);
  add(new StaticText, kStateText, FWRect(60, 32, 0, 0), "Ready", StaticText::kLabel);
  add(new EditText, kNameField, FWRect(12, 60, 240, 80), "Name:");
  add(new PushButton, kAskButton, FWRect(250, 58, 340, 82), "Ask...", 0);
  root.AddLastChild(new Patch(this, FWRect(12, 96, 92, 156), FWColor(255, 220, 90, 60)));
  root.AddLastChild(new Patch(this, FWRect(112, 96, 192, 156), FWColor(255, 70, 120, 200)));
}

void MainWindow::ShowState(const std::string& text) {
  StaticText::GSetString(this, kStateText, text);
  Note(text);
}

static constexpr FWMenuDescription kShades[] = {{.title = "Light", .command = 11},
                                                {.title = "Dark", .command = 12}};
static constexpr FWMenuDescription kColors[] = {
    {.title = "Red", .command = 1},
    {.title = "Green", .command = 2, .flags = FWUserOp::kChecked},
    {.title = "-", .flags = FWUserOp::kSeparator},
    {.title = "Grey", .command = 3, .flags = FWUserOp::kDisabled},
    {.title = "Blue", .command = 4, .table = kShades, .count = std::size(kShades)},
};

bool MainWindow::DoContextClick(FWEvent& event) {
  FWPopupMenu popup(new FWOpMenu({.title = "Colours", .table = kColors, .count = std::size(kColors)}), true);
  FWUserOp* chosen = nullptr;
  popup.Track(event.globalPoint, -1, &chosen);
  ShowState(chosen ? "chose " + std::string(chosen->GetTitle().View()) : "chose nothing");
  return true;
}

bool MainWindow::ControlHit(FWView* view) {
  if (view->GetID() != kAskButton) return false;
  static_cast<Application*>(FWApp::Instance())->AskForName();
  return true;
}

bool MainWindow::CanClose() {
  Hide();
  return false;
}

// ---- The application ----

static Application& App() { return *static_cast<Application*>(FWApp::Instance()); }

static int About(FWUserOp* /*item*/) {
  FWApp::Instance()->DoAbout();
  return 0;
}

static int AskCommand(FWUserOp* /*item*/) {
  App().AskForName();
  return 0;
}

// A dialog as the resource file lays it out.
static int AskForMemory(FWUserOp* /*item*/) {
  struct MemoryDialog : FWModalDialog {
    void PrepareModal() override { Create(nullptr, 1000); }
  } dialog;
  if (dialog.DoModal()) Note("memory " + std::to_string(EditText::GGetLong(&dialog, 5)));
  Dependable::SendMessage(&dialog, Dependable::IsBeingDeleted);
  return 0;
}

static int AskForPreferences(FWUserOp* /*item*/) {
  WindowPrefDlg dialog(nullptr, App().GetWindow());
  if (dialog.DoModal()) Note("preferences set");
  Dependable::SendMessage(&dialog, Dependable::IsBeingDeleted);
  return 0;
}

static int ShowTranscript(FWUserOp* /*item*/) {
  App().ShowTranscript();
  return 0;
}

static int ShowControls(FWUserOp* /*item*/) {
  App().ShowControls();
  return 0;
}

static int UpdateToggle(FWUserOp* item) {
  item->SetTitle(App().GetWindow().IsVisible() ? "Hide Window" : "Show Window");
  return 0;
}

static int Toggle(FWUserOp* /*item*/) {
  if (App().GetWindow().IsVisible()) {
    App().GetWindow().Hide();
  } else {
    App().GetWindow().Select();
  }
  return 0;
}

static constexpr FWMenuDescription kFileMenu[] = {
    {.title = "About", .command = 1, .execute = About},
    {.title = "Ask for a Name...",
     .command = 2,
     .execute = AskCommand,
     .key = 'K',
     .modifiers = FWEvent::kCommand},
    {.title = "Memory...", .command = 7, .execute = AskForMemory},
    {.title = "Window Preferences...", .command = 9, .execute = AskForPreferences},
    {.title = "Show Transcript...", .command = 10, .execute = ShowTranscript},
    {.title = "Show Controls...", .command = 8, .execute = ShowControls},
    {.title = "Hide Window", .command = 3, .update = UpdateToggle, .execute = Toggle},
    {.title = "-", .flags = FWUserOp::kSeparator},
    {.title = "Quit",
     .command = 4,
     .update = FWAppCanQuitCommand,
     .execute = FWAppQuitCommand,
     .key = 'Q',
     .modifiers = FWEvent::kCommand},
};
static constexpr FWMenuDescription kEditMenu[] = {
    {.title = "Copy",
     .command = 5,
     .update = CanCopyCommand,
     .execute = DoCopyCommand,
     .key = 'C',
     .modifiers = FWEvent::kCommand},
    {.title = "Paste",
     .command = 6,
     .update = CanPasteCommand,
     .execute = DoPasteCommand,
     .key = 'V',
     .modifiers = FWEvent::kCommand},
};
static constexpr FWMenuDescription kMenuBar[] = {
    {.title = "File", .command = 100, .table = kFileMenu, .count = std::size(kFileMenu)},
    {.title = "Edit", .command = 101, .table = kEditMenu, .count = std::size(kEditMenu)},
};

namespace {

class ProgressTimer : public FWIdleTimer {
 public:
  explicit ProgressTimer(StatusBar& bar) : bar(bar) {}
  void Fire() override {
    bar.SetValue(bar.GetValue() + 1);
    if (bar.GetValue() < 100) return;
    Stop();
    Note("progress ended");
  }

 private:
  StatusBar& bar;
};

// Refuses an empty name, with a dialog over the dialog.
class NameValidator : public FWGetTextDlog::Validator {
  bool Validate(const FWString& text) override {
    if (text.GetLength() > 0) return true;
    FWShowMessage("Please enter a name.");
    return false;
  }
};

}  // namespace

Application::Application() : window(new MainWindow) {
  FWMenuMgr::Instance().SetMenuBar(std::make_unique<FWOpMenu>(
      FWMenuDescription{.title = "Root", .table = kMenuBar, .count = std::size(kMenuBar)}));
  auto* const bar = new StatusBar(window, 0, 100);
  bar->SetBounds(FWRect(12, 176, 240, 190));
  window->ViewMngr().GetViewTree()->AddLastChild(bar);
  progressTimer = std::make_unique<ProgressTimer>(*bar);
  progressTimer->StartPeriodic(20);
  desktop::NativeSide& native = *desktop::Get().native;
  native.PlaceFrame(FWScaleRect(FWRect(100, 100, 600, 440)));
  native.ShowFrame(false);
  window->Select();
}

void Application::OpenDocuments(const std::list<FWFilePath>& paths) {
  for (const FWFilePath& path : paths) Note("open " + std::string(path.View()));
}

void Application::ShowControls() {
  if (!gallery) gallery = new ControlGallery;
  gallery->Select();
}

void Application::ShowTranscript() {
  if (!transcript) transcript = new TranscriptWindow;
  transcript->Select();
}

void Application::AskForName() {
  FWStr<63> name;
  EditText::GGetString(window, kNameField, &name);
  NameValidator validator;
  if (FWGetText("What is your name?", &name, &validator))
    window->ShowState("hello " + std::string(name.View()));
}

bool Run() {
  FWInstallControls();
  FWInstallColorControls();
  GetWin32AppState().SetAppName("Sample");
  const bool isStarted = FWAppStartup();
  if (isStarted) {
    auto* const application = new Application;
    FWAppRun(application);
  }
  FWAppShutdown();
  return isStarted;
}

}  // namespace sample
