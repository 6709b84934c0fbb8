#pragma once

#include <functional>
#include <memory>

#include "framework/application/documents/app.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"
#include "framework/desktop/scripted_side.h"
#include "tests/support/temporary_folder.h"

namespace test_support {

struct PlainApp : FWApp {
  void GetPreferencesFolder(FWFilePath* path) override { *path = preferences.Path().c_str(); }
  const TemporaryFolder preferences;
};

// An application with the program's own resources, and a person who does what the test says.
class ScriptedApplication {
 public:
  using MakeApp = std::function<std::unique_ptr<FWApp>()>;

  explicit ScriptedApplication(const MakeApp& makeApp = std::make_unique<PlainApp>) {
    auto newSide = std::make_unique<desktop::ScriptedSide>();
    side = newSide.get();
    desktop::Begin(std::move(newSide));
    app = makeApp();
  }
  ~ScriptedApplication() {
    app.reset();
    DeleteEventManager();
    desktop::End();
  }
  ScriptedApplication(const ScriptedApplication&) = delete;

  // Takes events until the person has done everything.
  void Run() {
    bool isOver = false;
    side->Then([&isOver] {
      isOver = true;
      WakeEventLoop();
    });
    FWEvent event;
    while (!isOver) {
      Win32WaitEvent(event);
      FWEventDispatcher::Instance().Dispatch(event);
    }
  }

  desktop::ScriptedSide* side;
  std::unique_ptr<FWApp> app;
};

// A shown one. The application owns it.
template <class Window, class... Arguments>
Window& OpenWindow(const FWRect& rect, const Arguments&... arguments) {
  auto* const window = new Window(arguments...);
  window->CreateInRect(nullptr, rect);
  window->Show();
  return *window;
}

}  // namespace test_support
