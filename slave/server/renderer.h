#pragma once

#include <string>

#include "pellix/link/folder_job.h"
#include "zavuv/path.h"
#include "zavuv/threads.h"

// The Pellix of this program's folder, and the job that it was given last. All connections share it.
class Rs_Renderer {
 public:
  explicit Rs_Renderer(SlaveLinkBlock& link);

  // Hands over the control file that lies in the folder, and starts Pellix when it is not there. Throws what
  // is wrong with that, and FS_InvalidPrivilegeX while another job is rendered.
  void Render(const Zavuv::FS_Path& jobFolder);
  void Stop();

  using State = FolderJob::State;
  State GetState(std::string& step);  // which is rendered; a job that waits counts as rendered

 private:
  void AwaitStop() const;
  void DemandRest();
  State AwaitBegin();
  State GiveUp(const char* reason);
  void Launch() const;

  Zavuv::Thds_Mutex mutex;
  SlaveLinkBlock& link;
  FolderJob job{link};
  const std::string port;
  bool hasLaunchedAgain = false;
  double requestTime;  // of the job, in platform::SteadySeconds()
};
