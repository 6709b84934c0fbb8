#include "slave/application.h"

#include <atomic>

#include "framework/application/documents/questions.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/windows/app_state.h"
#include "framework/controls/registered_views.h"
#include "framework/controls/user_message.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/text/exceptions.h"
#include "pellix/link/slave_preferences.h"
#include "platform/processes.h"
#include "slave/file_menu.h"
#include "slave/server/startup.h"
#include "zavuv/special_folders.h"

static bool HasPerson() { return desktop::Get().native->HasPerson(); }

ZAVUV_EXCEPTION(Sg_FolderInUseX, Rs_ExceptionX);

// ---- Start and end ----

Sg_App::Sg_App()
    : folderLock((Zavuv::FS_GetSpecialFolder(Zavuv::kFS_ProgramFolder) / "Slave.lock").FileText()) {}

void Sg_App::Startup() {
  if (FWEventManager::Instance().QuitRequested()) return;  // the framework could not start, and has said so
  InstallFileMenu();
  CreateMainWindow();
  StartIdling();
  try {
    Serve();
  } catch (const Net_BindAddressUnavailableX&) {
    if (!HasPerson()) throw;
    AskSlavePort("The port number is already in use, please enter another one");
    FWEventDispatcher::Instance().Quit();
  }
}

void Sg_App::CreateMainWindow() {
  window = new Sg_Window;
  window->CreateInRect(nullptr, FWRect(50, 50, 450, 200));
  GetWin32AppState().FitFrameToWindow(window);
  window->Show();
  status.SetMasterText("No Master");
  status.SetJobText("No Job");
  status.SetStatusText("Waiting");
  window->ShowStatus(status);
}

// Who has the port has the link too, so it is not touched before. Masters wait until the thread starts.
void Sg_App::Serve() {
  listener = std::make_unique<Rs_Listener>(events, link);
  if (!folderLock.try_lock()) throw Sg_FolderInUseX();
  if (!link.GetData()) throw Comm_SharedMemX();  // no job would be told to Pellix
  link.AttachAsSlave();
  if (!listener->Start()) throw Zavuv::Thds_ExceptionX();
}

Sg_App::~Sg_App() {
  if (listener) {
    listener.reset();  // ends all connections, and waits for their ends
    link.SetSlaveAttached(false);
  }
  while (TakeEvent()) continue;
}

// ---- What masters do ----

std::unique_ptr<Comm_Event> Sg_App::TakeEvent() {
  std::unique_ptr<Comm_Event> event(events.Front());
  events.PopFront();
  return event;
}

// Ctrl-C is the Quit command of a terminal.
static std::atomic<bool> isInterrupted;

void Sg_App::DoIdle() {
  if (isInterrupted.exchange(false)) FWEventDispatcher::Instance().Quit();

  constexpr uint32_t kInterval = 20;  // milliseconds
  const int32_t now = Zavuv::Thds_GetMilliseconds();
  if (uint32_t(now) - uint32_t(lastPass) < kInterval) return;
  while (const std::unique_ptr<Comm_Event> event = TakeEvent()) {
    try {
      event->Dispatch(*this);
    } catch (...) {  // the next one may be shown
    }
  }
  lastPass = now;
}

void Sg_App::HandleSlaveStatus(const Rs_SlaveEventStatus& event) {
  if (!event.GetMaster().empty()) status.SetMasterText(event.GetMaster());
  if (!event.GetJob().empty()) status.SetJobText(event.GetJob());
  if (!event.GetStatus().empty()) status.SetStatusText(event.GetStatus());
  window->ShowStatus(status);
}

// ---- The program ----

const FWString& Sg_App::GetShortName() const {
  static const FWStr<63> name("Tarvona Slave");
  return name;
}

void Sg_App::DoAbout() { FWShowMessage("Tarvona Slave renders for the masters that connect to it."); }

static int Fail(const std::string& text) {
  FWAskWithAlert({.text = text});  // which needs no window of ours
  return 1;
}

static int RunApplication() try {
  if (!FWAppStartup()) return 1;
  auto* const application = new Sg_App;
  FWAppRun(application);
  return application->HasServed() ? 0 : 1;
} catch (const Net_BindAddressUnavailableX&) {
  return Fail("Tarvona Slave Error: The port " + std::to_string(GetSlavePort()) + " is already in use.");
} catch (const Sg_FolderInUseX&) {
  return Fail("Tarvona Slave Error: Another Tarvona Slave works in this program folder.");
} catch (const Rs_SlavePrefsX&) {
  Zavuv::FS_Path path;
  GetSlavePrefsPath(path);
  return Fail("Tarvona Slave Error: The preferences could not be read.  File: " + path.FileText());
} catch (const Comm_SharedMemX&) {
  return Fail(
      "Tarvona Slave Error: The program folder has no place for what Tarvona Slave shares with Pellix.");
} catch (const Rs_ExceptionX&) {
  return Fail("Error: Incorrect shared memory block format (incompatible Tarvona Slave/Pellix)");
} catch (const FWException& exception) {
  return Fail(std::string("Tarvona Slave Error: Tarvona Slave has to quit because ") +
              exception.GetMessage() + ".");
} catch (...) {
  return Fail("An OS exception occurred inside Tarvona Slave.");
}

int SlaveAppMain() {
  const Rs_StartupGuard module;
  FWSetAssertionReports(false);  // nobody may be there to answer, and a job goes on
  FWInstallControls();
  GetWin32AppState().SetAppName("Norvale Tarvona Slave");
  platform::CatchInterrupts([] { isInterrupted = true; });
  const int status = RunApplication();
  FWAppShutdown();
  return status;
}
