#include "framework/application/documents/app_startup.h"

#include <filesystem>
#include <optional>

#include "framework/application/documents/dialogs.h"
#include "framework/application/documents/open_documents.h"
#include "framework/application/documents/questions.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/events/input.h"
#include "framework/application/windows/app_state.h"
#include "framework/application/windows/drag_and_drop.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/pictures/colors.h"
#include "framework/foundation/pictures/screens.h"
#include "framework/foundation/resources/minimum_font_size.h"
#include "framework/foundation/resources/resources.h"
#include "framework/foundation/text/desktop_hooks.h"
#include "platform/files.h"
#include "platform/system.h"

// ---- What the foundation asks of the desktop ----

static std::optional<FWDesktopHooks> formerHooks;

// Where nobody watches, a failed check is no reason to end the program.
static int32_t ShowAlert(const FWAlert& alert) {
  desktop::NativeSide& native = *desktop::Get().native;
  if (!native.HasPerson()) return native.ShowAlert(alert);
  return fwAskQuestion({.text = alert.text, .icon = alert.icon, .first = alert.button, .isAlert = true}) ==
         FWQuestion::kFirst;
}

static const FWScreenInfo* GetFrameAsScreen() {
  static FWScreenInfo screen{.isMain = true};
  screen.bounds = screen.usableBounds = FWGetMainScreenBounds();
  return &screen;
}

static void ConnectFoundation() {
  if (!formerHooks) formerHooks = fwDesktop;
  fwDesktop = {
      .showAlert = ShowAlert,
      .isKeyPressed = FWIsKeyPressed,
      .charToVirtualKey = FWCharToVirtualKey,
      .mainScreen = GetFrameAsScreen,
      .beforeSystemDialog = [] { FWEventDispatcher::Instance().GetFrontWindow(); },
      .runningMilliseconds = [] { return desktop::Get().native->Milliseconds(); },
  };
}

static void DisconnectFoundation() {
  if (formerHooks) fwDesktop = *formerHooks;
  formerHooks.reset();
}

// ---- Start ----

// That of the desktop, unless the person has chosen the smallest size of text to read. Ours has 9 points, of
// which 72 make an inch.
static void ChooseDisplayScale() {
  // No screen has room for a window beyond that, but a damaged file may ask for it.
  constexpr double kMost = 8;
  const desktop::NativeSide& native = *desktop::Get().native;
  bool isDefault;
  int32_t size;
  FWReadMinimumFontSize(&isDefault, &size);
  const double chosen = native.DotsPerInch() * size / (9 * 72.0);
  FWSetDisplayScale(float(isDefault || chosen > kMost ? native.DisplayScale() : chosen));
}

static void TellThatResourcesFail(const std::string& text) {
  desktop::Get().native->ShowAlert(
      {.text = text.c_str(), .icon = FWAlert::kAssertion, .title = "Application Error"});
}

static bool OpenResourceFile() {
  const std::filesystem::path path =
      std::filesystem::path(platform::ProgramPath()).replace_extension(".rsrc");
  if (!platform::FileExists(path.c_str())) {
    TellThatResourcesFail("Unable to locate application resource file \"" + path.filename().string() + "\".");
    return false;
  }
  const int16_t file = MacOpenResFile(path.c_str());
  if (file <= 0) {
    TellThatResourcesFail("Unable to load application resource file.");
    return false;
  }
  GetWin32AppState().SetResourceFile(file);
  return true;
}

static void OpenFrame() {
  desktop::Desktop& desktop = desktop::Get();
  Win32AppState& state = GetWin32AppState();
  desktop.native->OpenFrame(state.GetAppName(), GetProgramIcon());
  const desktop::Rect inside = desktop.native->FrameInside();
  desktop.windows.ResizeFrame(inside.Width(), inside.Height(), FWGetInterfaceColor(kFWFace));

  desktop.windows.onFrameResized = MoveModalDialogsIntoFrame;

  // What is dragged inside the program has its own receivers.
  desktop.native->AcceptFiles([](const desktop::Point& inFrame) {
    return !HasDragReceivers(FindWindowAtPoint(FWPointInFrame(inFrame)));
  });
  state.SetHasFrame(true);
  if (state.GetStartMaximized()) desktop.native->ShowFrame(true);
}

void Win32AppStartup() {
  ConnectFoundation();
  ChooseDisplayScale();
  FWInitInterfaceColors();
  if (OpenResourceFile()) {
    OpenFrame();
  } else {
    FWEventDispatcher::Instance().Quit();
  }
}

void Win32AppShutdown() {
  Win32AppState& state = GetWin32AppState();
  if (state.GetResourceFile() >= 0) MacCloseResFile(state.GetResourceFile());
  state.SetResourceFile(-1);
  if (state.HasFrame()) {
    FWStopOpenRequests();
    desktop::Get().native->AcceptFiles(nullptr);
    desktop::Get().native->CloseFrame();
  }
  state.SetHasFrame(false);
  DisconnectFoundation();
}
