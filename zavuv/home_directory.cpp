#include "zavuv/home_directory.h"

static struct { HomeDirectory* current = nullptr; } homeDirectory;

HomeDirectory::~HomeDirectory() {
  if (homeDirectory.current == this) homeDirectory.current = nullptr;
}

void SetHomeDirectory(HomeDirectory* directory) { homeDirectory.current = directory; }
HomeDirectory* GetHomeDirectory() { return homeDirectory.current; }

int32_t ConvertMacModifiers(uint16_t modifiers) {
  constexpr struct {
    uint16_t key;
    int32_t bits;
  } kKeys[] = {
      {0x0200, 0x01},  // shift
      {0x1000, 0x12},  // control
      {0x0100, 0x04},  // command
      {0x0800, 0x08},  // option
  };
  int32_t converted = 0;
  for (const auto& [key, bits] : kKeys)
    if (modifiers & key) converted |= bits;
  return converted;
}
