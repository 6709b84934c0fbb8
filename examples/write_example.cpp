// Writes the control file of the example animation into a folder.
#include <cstdio>
#include <fstream>
#include <string>

#include "examples/scene_writer/control_file.h"

using scene_writer::ControlFile;

// No frames yet: the engine starts the animation and ends it.
static ControlFile ExampleAnimation() {
  ControlFile job;
  job.pictures = scene_writer::Pictures::png;
  job.Init({.frameCount = 0, .output = "example.png"});
  job.Message("An empty animation");
  job.Quit();
  return job;
}

int main(int argumentCount, char** arguments) {
  if (argumentCount != 2) {
    std::fprintf(stderr, "Usage: write_example FOLDER\n");
    return 2;
  }
  const std::string path = std::string(arguments[1]) + "/example.pxq";
  std::ofstream file(path, std::ios::binary);
  file << ExampleAnimation().Compose();
  file.close();
  if (!file) std::fprintf(stderr, "Cannot write %s\n", path.c_str());
  return file ? 0 : 1;
}
