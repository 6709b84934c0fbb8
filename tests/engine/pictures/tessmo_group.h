#pragma once

#include "examples/scene_writer/frame.h"
#include "examples/scene_writer/plugin_settings.h"
#include "zavuv/home_directory.h"

// A group whose children Tessmo cuts, as it comes with the renderer.
inline scene_writer::Group TessmoGroup(float segmentLength, uint32_t children = 1, uint32_t descendants = 1) {
  const scene_writer::TessmoSettings settings = {.segmentLength = segmentLength, .mostSteps = 6};
  return {.geometry = {PROGRAM_FOLDER "/Zq Sockets/Tessmo.plm", scene_writer::FileName::plugin},
          .box = {},
          .plugin = scene_writer::GeometryPlugin{StoredSettings(settings), children, descendants}};
}

// Where it finds its resources, in programs that have the functions for them.
class SocketsFolder : public HomeDirectory {
 public:
  SocketsFolder() : HomeDirectory(Path()) { SetHomeDirectory(this); }

 private:
  static Zavuv::FS_Path Path() {
    Zavuv::FS_Path path;
    path.SetFromString(PROGRAM_FOLDER "/Zq Sockets");
    return path;
  }
};
