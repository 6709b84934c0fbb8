#include "pellix/link/slave_preferences.h"

#include <cstdlib>

#include "zavuv/safe_file.h"
#include "zavuv/special_folders.h"
#include "zavuv/typed_stream.h"

using namespace Zavuv;

static constexpr uint32_t kVersion = 1;

void GetSlavePrefsPath(FS_Path& path) {
  FS_GetSpecialFolder(kFS_SlaveLinkPreferences, path);
  path.AppendName("TarvonaSlavePrefs");
}

void ReadSlavePrefs(const FS_Path& path, uint16_t& port) try {
  Strm_FileStream file(path, Strm_Mode::read, false);
  if (Strm_ReadUInt32(file) != kVersion) throw Rs_SlavePrefsX();
  port = Strm_ReadUInt16(file);
} catch (const FS_Exception&) {
  throw Rs_SlavePrefsX();
}

bool IsStartedBySlave() { return std::getenv(kSlavePortVariable) != nullptr; }

uint16_t GetSlavePort() {
  if (const char* const given = std::getenv(kSlavePortVariable)) return uint16_t(std::atoi(given));
  FS_Path path;
  GetSlavePrefsPath(path);
  uint16_t port = Rs_GetDefaultPort();
  if (FS_FileExists(path)) ReadSlavePrefs(path, port);
  return port;
}

void WriteSlavePrefs(const FS_Path& path, uint32_t version, uint16_t port) {
  Strm_SafeFile file(path, Strm_Mode::write, false);
  Strm_WriteUInt32(*file.GetStream(), version);
  Strm_WriteUInt16(*file.GetStream(), port);
  file.Commit();
}

void CreateSlavePrefsFile(const FS_Path& path) { FS_CreateFile(path); }

// An empty file would keep both programs from starting, so none is left behind.
void SetSlavePort(uint16_t port) {
  FS_Path path;
  GetSlavePrefsPath(path);
  const bool isNew = !FS_FileExists(path);
  if (isNew) CreateSlavePrefsFile(path);
  try {
    WriteSlavePrefs(path, kVersion, port);
  } catch (const FS_Exception&) {
    if (isNew) FS_DeleteFileImp(path);
    throw;
  }
}
