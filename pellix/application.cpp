#include "pellix/application.h"

#include <atomic>
#include <filesystem>
#include <sstream>

#include "colorpicker/registered_views.h"
#include "framework/application/documents/open_documents.h"
#include "framework/application/documents/questions.h"
#include "framework/application/events/event_dispatcher.h"
#include "framework/application/windows/app_state.h"
#include "framework/controls/registered_views.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/text/exceptions.h"
#include "pellix/file_menu.h"
#include "pellix/host/curves/shader_curves.h"
#include "pellix/link/job_file.h"
#include "pellix/link/slave_preferences.h"
#include "pellix/main_window.h"
#include "pellix/preferences.h"
#include "pellix/program_files.h"
#include "pellix/quit_timer.h"
#include "pellix/render_call.h"
#include "pellix/render_record.h"
#include "platform/processes.h"

static constexpr int kFailure = 1;

static bool HasPerson() { return desktop::Get().native->HasPerson(); }

// Needs no window of ours.
static void Tell(const std::string& text) { FWAskWithAlert({.text = text}); }

// ---- Start and end ----

Pel_App::Pel_App() : homeDirectory(GetSocketsFolder()) {
  if (IsQuitRequested()) return;  // the framework could not start, and has said so
  try {
    link.AttachAsRenderer();
  } catch (const Rs_ExceptionX&) {
    Tell("Error: Incorrect shared memory block format (incompatible Tarvona Slave/Pellix)");
    FWEventDispatcher::Instance().Quit();
    return;
  }
  try {
    Start();
  } catch (...) {
    link.SetRendererAttached(false);
    throw;
  }
}

Pel_App::~Pel_App() {
  link.SetRendererAttached(false);
  DeleteQuitTimer();
}

void Pel_App::Start() {
  InitInterfaceRec();
  LoadPreferences();
  runMode = ChooseRunMode();
  CreateMainWindow();
  InstallFileMenu();
  SetHomeDirectory(&homeDirectory);
  GetInterfaceRec()->progressCallback = RenderProgressCallback;
  GetInterfaceRec()->secondCallback = RenderAuxCallback;
  LendShaderCurves(*GetInterfaceRec());
  StartTimers();
  StartIdling();
  taskThread.Start();
  hasStarted = true;
}

// Who has started Pellix with files and without a screen waits for its end, and for nobody else's work.
Pel_App::RunMode Pel_App::ChooseRunMode() {
  if (job.TakeFromPerson()) return RunMode::singleFile;
  const bool servesSlave = link.IsSlaveAttached() || IsStartedBySlave();
  if (!HasPerson() && (!servesSlave || !platform::ProgramArguments().empty())) return RunMode::command;
  return servesSlave ? RunMode::slave : RunMode::interactive;
}

namespace {

struct Conduct {
  int32_t quitDelay;        // milliseconds without work
  int32_t linkPeriod = -1;  // milliseconds between looks for a job of the slave, if any
};

}  // namespace

static Conduct ConductOf(Pel_App::RunMode mode) {
  switch (mode) {
    case Pel_App::RunMode::slave:
      return {.quitDelay = 300000, .linkPeriod = 10};
    case Pel_App::RunMode::interactive:
      return {.quitDelay = kNeverQuit, .linkPeriod = 200};
    default:
      return {.quitDelay = 0};
  }
}

void Pel_App::StartTimers() {
  const Conduct conduct = ConductOf(runMode);
  SetQuitDelay(conduct.quitDelay, runMode == RunMode::slave ? &link : nullptr);
  if (conduct.linkPeriod > 0) linkTimer.StartPeriodic(conduct.linkPeriod);
  if (runMode == RunMode::singleFile) renderTimer.QueueFile(GetControlFilePath());
  renderTimer.SetShowErrors(HasPerson());
  renderTimer.Start();
}

int Pel_App::GetExitStatus() const {
  const bool hasDoneAll = renderTimer.HasRenderedAll() && !FWHasPassedOverDocuments();
  return hasStarted && (HasPerson() || hasDoneAll) ? 0 : kFailure;
}

// ---- Documents ----

static Zavuv::FS_Path FullPath(const FWFilePath& file) {
  std::error_code error;
  std::istringstream text(std::filesystem::absolute(file.View(), error).native());
  Zavuv::FS_Path path;
  for (std::string name; std::getline(text, name, file.GetSeparator());) path.AppendName(name);
  return path;
}

static constexpr char kOnlyOwnFile[] = "a \"Pellix.pxq\" beside the program is rendered alone";

void Pel_App::OpenDocuments(const std::list<FWFilePath>& paths) {
  if (!hasStarted) return;
  for (const FWFilePath& path : paths) {
    const Zavuv::FS_Path file = FullPath(path);
    if (runMode != RunMode::singleFile) {
      renderTimer.QueueFile(file);
    } else if (file != GetControlFilePath()) {
      FWPassOverDocument(path.GetText(), kOnlyOwnFile);
    }
  }
}

// Without a screen nobody would see what becomes of them, and a job of the slave may take long.
bool Pel_App::TakesDocuments() const {
  return hasStarted && HasPerson() && !IsStartedBySlave() && runMode != RunMode::singleFile;
}

void Pel_App::GetPreferencesFolder(FWFilePath* path) {
  *path = GetPrefsFilePath().FileText().c_str();
  path->RemoveFileName();
}

// ---- Quitting ----

// Ctrl-C is the Quit command of a terminal.
static std::atomic<bool> isInterrupted;

static void NoteInterrupt() {
  isInterrupted = true;
  GetInterfaceRec()->callbackDue = 1;
}

void Pel_App::DoIdle() {
  if (isInterrupted.exchange(false)) FWEventDispatcher::Instance().Quit();
}

// ---- The program ----

static int RunApplication() try {
  if (!FWAppStartup()) return kFailure;
  auto* const application = new Pel_App;
  FWAppRun(application);
  return application->GetExitStatus();
} catch (const Rs_SlavePrefsX&) {
  Zavuv::FS_Path path;
  GetSlavePrefsPath(path);
  Tell("Pellix Error: The preferences of Tarvona Slave could not be read.  File: " + path.FileText());
  return kFailure;
} catch (const FWException& exception) {
  Tell(std::string("Pellix Error: Pellix has to quit because ") + exception.GetMessage() + ".");
  return kFailure;
} catch (...) {
  Tell("An OS exception occurred inside Pellix.");
  return kFailure;
}

int PellixAppMain() {
  const Zavuv::FS_StartupGuard fileSystem;
  const Zavuv::Strm_StartupGuard streams;
  const Zavuv::Base_StartupGuard base;
  const ModuleStartupGuard comm;
  FWInstallControls();
  FWInstallColorControls();
  GetWin32AppState().SetAppName("Brennic Pellix");
  FWSetDocumentTypes({{"pxq", "Valdane Pellix Control"}});
  platform::CatchInterrupts(NoteInterrupt);

  // Without a screen each start renders its own files: side by side with others, and with a status of its
  // own.
  const int status = HasPerson() && FWHandOverDocuments() ? 0 : RunApplication();
  FWAppShutdown();
  return status;
}
