#include "zavuv/startup.h"

#include <clocale>

#include "zavuv/file_types.h"
#include "zavuv/special_folders.h"

namespace Zavuv {

static struct { InitCounter env, base, fs, strm; } users;

// Lists are sorted in the order of the person's language. All else of a locale stays as it is, since files
// and number fields are the same everywhere.
void Env_Startup() {
  users.env.Start([] { std::setlocale(LC_COLLATE, ""); });
}
void Env_Shutdown() { users.env.Decrement(); }

void Base_Startup() { users.base.Start(Env_Startup); }
void Base_Shutdown() {
  if (users.base.Decrement()) Env_Shutdown();
}

// Both tables are there at all times: folders may be defined before the start, and a late look-up finds
// nothing.
void FS_Startup() {
  users.fs.Start([] {
    Env_StartupGuard env;
    FS_InitSpecialFolders();
    env.Dismiss();
  });
}

void FS_Shutdown() {
  if (!users.fs.Decrement()) return;
  FS_ResetFileTypes();
  FS_ResetSpecialFolders();
  Env_Shutdown();
}

void Strm_Startup() {
  users.strm.Start([] {
    Env_StartupGuard env;
    FS_Startup();
    env.Dismiss();
  });
}

void Strm_Shutdown() {
  if (!users.strm.Decrement()) return;
  FS_Shutdown();
  Env_Shutdown();
}

}  // namespace Zavuv
