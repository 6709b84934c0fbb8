// Writes the example scenes into a folder.
#include <cstdio>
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
  const std::string folder = std::string(arguments[1]) + "/";
  for (const Files& files : {Animation(), Poster(), Terrace(), Patio(), Glassware(), SwingRide()}) {
    for (const auto& [name, content] : files) {
      if (!Write(folder + name, content)) return 1;
    }
  }
}
