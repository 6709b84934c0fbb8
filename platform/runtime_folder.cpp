#include "platform/runtime_folder.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>

namespace platform {

static bool IsOwnFolder(const struct stat& status) {
  return S_ISDIR(status.st_mode) && status.st_uid == geteuid();
}

// Everybody may write where it lies, so its name may be a trap.
static std::string PrivateTemporaryFolder() {
  const char* const temporary = std::getenv("TMPDIR");
  const std::string folder = std::string(temporary && *temporary == '/' ? temporary : "/tmp") + "/pellix-" +
                             std::to_string(geteuid());
  mkdir(folder.c_str(), S_IRWXU);
  struct stat status;
  const bool isPrivate = lstat(folder.c_str(), &status) == 0 && IsOwnFolder(status) &&
                         (status.st_mode & (S_IRWXG | S_IRWXO)) == 0;
  return isPrivate ? folder : "";
}

std::string RuntimeFolder() {
  const char* const folder = std::getenv("XDG_RUNTIME_DIR");
  struct stat status;
  return folder && stat(folder, &status) == 0 && IsOwnFolder(status) ? folder : PrivateTemporaryFolder();
}

}  // namespace platform
