#include "framework/foundation/resources/minimum_font_size.h"

#include "zavuv/exceptions.h"
#include "zavuv/file_stream.h"
#include "zavuv/special_folders.h"

static constexpr int32_t kDefaultSize = 9;

static Zavuv::FS_Path SettingsFile() {
  Zavuv::FS_Path path;
  Zavuv::FS_GetSpecialFolder(Zavuv::kFS_Preferences, path);
  path.AppendName("MinimumFontSize.prf");
  return path;
}

// The file holds two bytes: 1 for the default, and the size.

void FWReadMinimumFontSize(bool* useDefault, int32_t* size) {
  uint8_t bytes[2];
  try {
    Zavuv::Strm_FileStream(SettingsFile(), Zavuv::Strm_Mode::read, false).Read(bytes, sizeof bytes);
  } catch (const Zavuv::Env_ExceptionX&) {
    *useDefault = true;
    *size = kDefaultSize;
    return;
  }
  *useDefault = bytes[0] == 1;
  *size = bytes[1];
}

void FWWriteMinimumFontSize(bool useDefault, int32_t size) {
  const uint8_t bytes[] = {useDefault, uint8_t(size)};
  try {
    Zavuv::Strm_FileStream(SettingsFile(), Zavuv::Strm_Mode::write, false).Write(bytes, sizeof bytes);
  } catch (const Zavuv::Env_ExceptionX&) {
    // The person can choose again.
  }
}

void FWResetMinimumFontSize() { FWWriteMinimumFontSize(true, kDefaultSize); }
