#include "engine/runtime/job_folder.h"

#include <filesystem>

namespace engine {

namespace fs = std::filesystem;

bool JobFolder::Set(const char* folder) {
  std::error_code error;
  const fs::path real = fs::canonical(folder, error);
  const bool isFolder = !error && fs::is_directory(real, error);
  if (isFolder) path = real / "";
  return isFolder;
}

bool JobFolder::Holds(const std::string& other) const {
  std::error_code error;
  const fs::path real = fs::weakly_canonical(other, error);
  // A link to nowhere is all that is left of one: a new file would be made where it leads.
  if (error || fs::is_symlink(fs::symlink_status(real, error))) return false;
  return (real / "").native().starts_with(path);
}

}  // namespace engine
