#include "pellix/preferences.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "pellix/program_files.h"
#include "zavuv/safe_file.h"
#include "zavuv/typed_stream.h"

using namespace Zavuv;

static constexpr uint32_t kMagic = FourCC("PPRF"), kVersion = 1;

static struct Preferences {
  int32_t memoryUsageMB = 128;
  bool isDirty = false;
} preferences;

int32_t GetMemoryUsageMB() { return preferences.memoryUsageMB; }

void SetMemoryUsageMB(int32_t megabytes) {
  megabytes = std::max(megabytes, 0);
  if (megabytes != preferences.memoryUsageMB) preferences = {.memoryUsageMB = megabytes, .isDirty = true};
}

static bool ReadPrefsHeader(Strm_Stream& file) {
  return Strm_ReadUInt32(file) == kMagic && Strm_ReadUInt32(file) == kVersion;
}

void LoadPreferences() try {
  preferences = {};
  Strm_FileStream file(GetPrefsFilePath(), Strm_Mode::read, false);
  if (ReadPrefsHeader(file)) preferences.memoryUsageMB = std::max(Strm_ReadSInt32(file), 0);
} catch (const FS_Exception&) {
}

static void WritePrefsHeader(Strm_Stream& file) {
  Strm_WriteUInt32(file, kMagic);
  Strm_WriteUInt32(file, kVersion);
}

void SavePreferences() try {
  if (!preferences.isDirty) return;
  Strm_SafeFile file(GetPrefsFilePath(), Strm_Mode::write, false);
  WritePrefsHeader(*file.GetStream());
  Strm_WriteSInt32(*file.GetStream(), preferences.memoryUsageMB);
  file.Commit();
  preferences.isDirty = false;
} catch (const FS_Exception&) {
}
