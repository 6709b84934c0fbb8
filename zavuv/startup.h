#pragma once

#include <cstdint>

// Modules of the library start with their first user and end with their last one. All this happens on the
// main thread, before others start and after they have ended.
namespace Zavuv {

class InitCounter {
 public:
  bool Increment() { return ++count == 1; }
  bool Decrement() { return --count == 0; }

  // Sets a module up for its first user. Who fails to is no user, so that the next one tries again.
  template <class SetUp>
  void Start(SetUp setUp) {
    if (!Increment()) return;
    try {
      setUp();
    } catch (...) {
      Decrement();
      throw;
    }
  }

 private:
  int32_t count = 0;
};

// Takes a step and takes it back at the end, unless it is dismissed.
template <void (*startup)(), void (*shutdown)()>
class InitGuard {
 public:
  InitGuard() { startup(); }
  ~InitGuard() {
    if (isSet) shutdown();
  }
  InitGuard(const InitGuard&) = delete;
  void Dismiss() { isSet = false; }

 private:
  bool isSet = true;
};

void Env_Startup();  // the order of texts
void Env_Shutdown();
void Base_Startup();
void Base_Shutdown();
void FS_Startup();  // special folders and file types
void FS_Shutdown();
void Strm_Startup();
void Strm_Shutdown();

using Env_StartupGuard = InitGuard<Env_Startup, Env_Shutdown>;
using Base_StartupGuard = InitGuard<Base_Startup, Base_Shutdown>;
using FS_StartupGuard = InitGuard<FS_Startup, FS_Shutdown>;
using Strm_StartupGuard = InitGuard<Strm_Startup, Strm_Shutdown>;

constexpr bool Env_MemoryLimitSupported() { return true; }

}  // namespace Zavuv
