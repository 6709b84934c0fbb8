#pragma once

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "examples/scene_writer/frame.h"
#include "zavuv/home_directory.h"

// A group whose children Tessmo cuts, as it comes with the renderer.
inline scene_writer::Group TessmoGroup(float segmentLength, uint32_t children = 1, uint32_t descendants = 1) {
  constexpr int32_t kSteps = 6, kUniform = 1, kBrightness = 1, kAlways = 1;
  ByteWriter parameters;
  parameters.Add(uint32_t{0}, FourCC("TSMO"), uint32_t{0x10000}, segmentLength, kSteps, int32_t{0}, kUniform,
                 kBrightness, kAlways, int32_t{0});
  return {.geometry = {PROGRAM_FOLDER "/Zq Sockets/Tessmo.plm", scene_writer::FileName::plugin},
          .box = {},
          .plugin = scene_writer::GeometryPlugin{std::move(parameters).Content(), children, descendants}};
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
