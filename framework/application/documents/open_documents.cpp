#include "framework/application/documents/open_documents.h"

#include <algorithm>
#include <filesystem>
#include <list>
#include <memory>
#include <optional>
#include <utility>

#include "framework/application/documents/app.h"
#include "framework/application/events/event_loop.h"
#include "framework/application/windows/app_state.h"
#include "framework/desktop/desktop.h"
#include "framework/desktop/open_requests.h"
#include "platform/processes.h"
#include "platform/system.h"

namespace {

struct WaitingDocuments {
  std::vector<FWDocumentType> types;
  std::vector<std::string> paths;
  bool hasStarted = false;
  std::unique_ptr<desktop::OpenRequests> requests;
};

}  // namespace

static WaitingDocuments& Waiting() {
  static WaitingDocuments waiting;
  return waiting;
}

// ---- Types ----

void FWSetDocumentTypes(std::vector<FWDocumentType> types) { Waiting().types = std::move(types); }

bool HasDocumentExtension(std::string_view path) {
  const size_t dot = path.rfind('.');
  return dot != std::string_view::npos &&
         std::ranges::find(Waiting().types, path.substr(dot + 1), &FWDocumentType::extension) !=
             Waiting().types.end();
}

// ---- Other programs ----

static std::string ProgramName() { return std::filesystem::path(platform::ProgramPath()).stem(); }

bool FWHandOverDocuments() {
  std::vector<std::string> documents = platform::ProgramArguments();
  std::erase_if(documents, [](const std::string& path) { return !HasDocumentExtension(path); });
  return !documents.empty() && std::ranges::all_of(documents, [](const std::string& path) {
    return desktop::SendRequest(ProgramName(), desktop::OpenCommand(std::filesystem::absolute(path)));
  });
}

void FWStartOpenRequests() {
  std::unique_ptr<desktop::OpenRequests>& requests = Waiting().requests;
  if (!requests) requests = std::make_unique<desktop::OpenRequests>(ProgramName(), WakeEventLoop);
}

void FWStopOpenRequests() { Waiting().requests.reset(); }

bool Win32CheckSingleInstance(const std::string& /*windowTitle*/) {
  FWStartOpenRequests();
  return !Waiting().requests->IsFirst() && desktop::SendRequest(ProgramName(), desktop::kComeToFront);
}

static void TakeRequests() {
  if (!Waiting().requests) return;
  desktop::NativeSide& native = *desktop::Get().native;
  for (const std::string& request : Waiting().requests->Take()) {
    if (const std::optional<std::string> path = desktop::PathToOpen(request)) PushOpenDocument(*path);
    if (request == desktop::kComeToFront && native.IsFrameShown()) native.ShowFrame(false);
  }
}

// ---- To the application ----

void PushOpenDocument(const std::string& path) { Waiting().paths.push_back(path); }

static void Start() {
  WaitingDocuments& waiting = Waiting();
  if (std::exchange(waiting.hasStarted, true)) return;
  if (desktop::Get().native->HasPerson())
    desktop::RegisterDocumentTypes(platform::ProgramPath(), waiting.types);
  for (const std::string& path : platform::ProgramArguments()) PushOpenDocument(path);
}

void FlushOpenDocumentQueue() {
  Start();
  TakeRequests();
  std::list<FWFilePath> documents;
  for (const std::string& path : std::exchange(Waiting().paths, {})) {
    if (HasDocumentExtension(path)) documents.emplace_back(path.c_str());
  }
  if (!documents.empty()) FWApp::Instance()->OpenDocuments(documents);
}
