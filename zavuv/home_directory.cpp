#include "zavuv/home_directory.h"

static struct { HomeDirectory* current = nullptr; } homeDirectory;

HomeDirectory::~HomeDirectory() {
  if (homeDirectory.current == this) homeDirectory.current = nullptr;
}

void SetHomeDirectory(HomeDirectory* directory) { homeDirectory.current = directory; }
HomeDirectory* GetHomeDirectory() { return homeDirectory.current; }
