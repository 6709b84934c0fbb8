#pragma once

#include <memory>

#include "framework/application/documents/app.h"
#include "framework/application/events/idle.h"
#include "platform/shared_memory.h"
#include "slave/server/listener.h"
#include "slave/server/status_event.h"
#include "slave/status_window.h"

// The program from start to end, on a desktop that has begun. Answers its exit status: 1 when it could not
// start.
int SlaveAppMain();

class Sg_App : public FWApp, public FWIdleProcess, public Rs_SlaveEventHandler {
 public:
  Sg_App();
  ~Sg_App() override;

  void Startup() override;
  void DoAbout() override;
  const FWString& GetShortName() const override;
  const FWString& GetLongName() const override { return GetShortName(); }
  bool TakesDocuments() const override { return false; }
  void GetPreferencesFolder(FWFilePath* /*path*/) override {}

  void DoIdle() override;
  void HandleSlaveStatus(const Rs_SlaveEventStatus& event) override;

  bool HasServed() const { return listener != nullptr; }

 private:
  void CreateMainWindow();
  void Serve();
  std::unique_ptr<Comm_Event> TakeEvent();  // null when there is none

  platform::NamedMutex folderLock;  // one slave has the folder, whatever the ports
  Comm_EventQueue events;
  SlaveLinkBlock link;
  SlaveStatusRecord status;
  Sg_Window* window = nullptr;
  std::unique_ptr<Rs_Listener> listener;  // null while the port is not ours
  int32_t lastPass = 0;                   // milliseconds
};
