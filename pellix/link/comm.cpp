#include "pellix/link/comm.h"

static Zavuv::InitCounter users;

void Comm_Startup() {
  users.Start([] {
    Zavuv::Env_StartupGuard env;
    Zavuv::Base_Startup();
    env.Dismiss();
  });
}

void Comm_Shutdown() {
  if (!users.Decrement()) return;
  Zavuv::Base_Shutdown();
  Zavuv::Env_Shutdown();
}
