#include "platform/shared_library.h"

#include <dlfcn.h>

namespace platform {

// Local, so that libraries which export the same names never see each other's.
void* LoadSharedLibrary(const char* path) { return dlopen(path, RTLD_NOW | RTLD_LOCAL); }
void* FindExport(void* library, const char* name) { return dlsym(library, name); }
bool FreeSharedLibrary(void* library) { return dlclose(library) == 0; }

}  // namespace platform
