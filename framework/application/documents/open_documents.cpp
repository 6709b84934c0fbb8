#include "framework/application/documents/open_documents.h"

#include <strings.h>

#include <algorithm>
#include <filesystem>
#include <iostream>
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
  bool hasPassedOver = false;
  std::unique_ptr<desktop::OpenRequests> requests;
};

}  // namespace

static WaitingDocuments& Waiting() {
  static WaitingDocuments waiting;
  return waiting;
}

// ---- Types ----

void FWSetDocumentTypes(std::vector<FWDocumentType> types) { Waiting().types = std::move(types); }

// In any case: documents come from systems that ignore it, and file managers open them whatever it is.
bool HasDocumentExtension(const std::string& path) {
  const size_t dot = path.rfind('.');
  return dot != path.npos && std::ranges::any_of(Waiting().types, [&](const FWDocumentType& type) {
           return strcasecmp(type.extension.c_str(), path.c_str() + dot + 1) == 0;
         });
}

void FWPassOverDocument(const std::string& path, const std::string& reason) {
  const std::string program = std::filesystem::path(platform::ProgramPath()).stem();
  std::cerr << program + " Error: A file was passed over because " + reason + ".  File: " + path + '\n';
  Waiting().hasPassedOver = true;
}

bool FWHasPassedOverDocuments() { return Waiting().hasPassedOver; }

static void PassOverStranger(const std::string& path) {
  std::string endings;
  for (const FWDocumentType& type : Waiting().types)
    endings += (endings.empty() ? "\"." : " or \".") + type.extension + '"';
  if (!endings.empty()) FWPassOverDocument(path, "its name does not end in " + endings);
}

// ---- Other programs ----

static bool HandOver(const std::string& path) {
  return desktop::SendRequest(platform::ProgramPath(), desktop::OpenCommand(std::filesystem::absolute(path)));
}

bool FWHandOverDocuments() {
  std::vector<std::string> documents = platform::ProgramArguments();
  const auto strangers = std::ranges::stable_partition(documents, HasDocumentExtension);
  const std::ranges::subrange own(documents.begin(), strangers.begin());
  if (own.empty() || !std::ranges::all_of(own, HandOver)) return false;
  std::ranges::for_each(strangers, PassOverStranger);
  return true;
}

void FWStartOpenRequests() {
  std::unique_ptr<desktop::OpenRequests>& requests = Waiting().requests;
  if (!requests) requests = std::make_unique<desktop::OpenRequests>(platform::ProgramPath(), WakeEventLoop);
}

void FWStopOpenRequests() { Waiting().requests.reset(); }

bool Win32CheckSingleInstance(const std::string& /*windowTitle*/) {
  FWStartOpenRequests();
  return !Waiting().requests->IsFirst() &&
         desktop::SendRequest(platform::ProgramPath(), desktop::kComeToFront);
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
  if (desktop::Get().native->HasPerson()) {
    desktop::RegisterDocumentTypes(platform::ProgramPath(), waiting.types, GetProgramIcon());
  }
  for (const std::string& path : platform::ProgramArguments()) PushOpenDocument(path);
}

void FlushOpenDocumentQueue() {
  Start();
  TakeRequests();
  std::list<FWFilePath> documents;
  for (const std::string& path : std::exchange(Waiting().paths, {})) {
    if (HasDocumentExtension(path)) {
      documents.emplace_back(path.c_str());
    } else {
      PassOverStranger(path);
    }
  }
  if (!documents.empty()) FWApp::Instance()->OpenDocuments(documents);
}
