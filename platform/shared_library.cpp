#include "platform/shared_library.h"

#include <dlfcn.h>
#include <link.h>

#include <filesystem>

#include "platform/system.h"

namespace platform {

// Local, so that libraries which export the same names never see each other's.
void* LoadSharedLibrary(const char* path) { return dlopen(path, RTLD_NOW | RTLD_LOCAL); }
void* FindExport(void* library, const char* name) { return dlsym(library, name); }
bool FreeSharedLibrary(void* library) { return dlclose(library) == 0; }

std::string PathBesideCode(const char* name) {
  Dl_info unused;
  void* library = nullptr;
  dladdr1(reinterpret_cast<void*>(&PathBesideCode), &unused, &library, RTLD_DL_LINKMAP);
  const std::string path = static_cast<link_map*>(library)->l_name;  // the program has no name there
  return std::filesystem::path(path.empty() ? ProgramPath() : path).replace_filename(name);
}

}  // namespace platform
