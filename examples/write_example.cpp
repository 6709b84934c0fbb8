// Writes the example scenes into a folder, and tells the names of their control files. These name all other
// files by their whole paths, so any Pellix renders them from there.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>

#include "examples/examples.h"

static bool Write(const std::string& path, const std::string& content) {
  std::ofstream file(path, std::ios::binary);
  file << content;
  file.close();
  if (!file) std::fprintf(stderr, "Cannot write %s\n", path.c_str());
  return bool(file);
}

int main(int argumentCount, char** arguments) {
  if (argumentCount != 2) {
    std::fprintf(stderr, "Usage: write_example FOLDER\n");
    return 2;
  }
  std::error_code error;
  const std::filesystem::path folder = std::filesystem::canonical(arguments[1], error);
  if (error) {
    std::fprintf(stderr, "There is no folder %s\n", arguments[1]);
    return 1;
  }
  for (const auto& [controlFile, job, files] :
       {Animation(), Poster(), Terrace(), Patio(), Glassware(), SwingRide(), Workshop(PROGRAM_FOLDER)}) {
    if (!Write(folder / controlFile, job.Compose(folder))) return 1;
    for (const auto& [name, content] : files) {
      if (!Write(folder / name, content)) return 1;
    }
    std::printf("%s/%s\n", arguments[1], controlFile.c_str());
  }
}
