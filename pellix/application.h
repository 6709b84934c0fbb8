#pragma once

#include "framework/application/documents/app.h"
#include "framework/application/events/idle.h"
#include "pellix/render_queue.h"
#include "pellix/task_time_thread.h"
#include "zavuv/home_directory.h"

// The program from start to end, on a desktop that has begun. Answers its exit status: 1 when it could not
// start, or when a file was not rendered and there was no screen to tell that on.
int PellixAppMain();

class Pel_App : public FWApp, private FWIdleProcess {
 public:
  // Chosen once, at the start.
  enum class RunMode : int32_t {
    singleFile,   // renders the control file of the program folder, and no other, and quits
    slave,        // serves the network slave, and quits after five minutes without work
    interactive,  // stays until somebody quits; serves a slave that is started later
    command,      // without a screen: renders the files that it was started with, and quits
  };

  Pel_App();
  ~Pel_App() override;

  void OpenDocuments(const std::list<FWFilePath>& paths) override;
  bool TakesDocuments() const override;
  void GetPreferencesFolder(FWFilePath* path) override;

  int GetExitStatus() const;

 private:
  void Start();
  RunMode ChooseRunMode();
  void StartTimers();
  void DoIdle() override;

  SlaveLinkBlock link;
  FolderJob job{link};
  Pel_RenderTimer renderTimer{job};
  Pel_TarvonaTimer linkTimer{job, renderTimer};
  RunMode runMode = RunMode::interactive;
  HomeDirectory homeDirectory;
  Pel_TaskTimeThread taskThread;
  bool hasStarted = false;
};
