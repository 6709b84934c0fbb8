#include "tests/support/sample_jobs.h"

namespace test_support {

using scene_writer::ControlFile;

std::string CubeJob() {
  scene_writer::Frame frame;
  frame.settings.width = 32;
  frame.settings.height = 32;
  frame.camera.projection.scale = 30;
  frame.camera.motionProjection.scale = 30;
  frame.lights = {{}};
  frame.groups = {{.geometry = "cube.geo", .box = {{-1, -1, 4}, {1, 1, 6}}}};

  ControlFile job;
  job.pictures = scene_writer::Pictures::png;
  job.Init({.output = "out.png"});
  job.Main("out.png", frame);
  job.Quit();
  return job.Compose();
}

std::vector<std::function<void(ControlFile&)>> EveryCommand() {
  using Result = ControlFile::Result;
  return {
      [](ControlFile& job) { job.Init({.frameCount = 3, .output = "out.png"}); },
      [](ControlFile& job) { job.Message("for the reader of the file"); },
      [](ControlFile& job) { job.Delete("old.png"); },
      [](ControlFile& job) { job.Main("out.png", {}); },
      [](ControlFile& job) { job.Temp("a.tmp", {}); },
      [](ControlFile& job) { job.BlurTemp("b.tmp", {}); },
      [](ControlFile& job) { job.GlowTemp(7, "c.tmp", {}); },
      [](ControlFile& job) { job.Blur("a.tmp", "out.png", 4); },
      [](ControlFile& job) { job.Blur("a.tmp", "d.tmp", 4, Result::temporary); },
      [](ControlFile& job) { job.Glow("a.tmp", "c.tmp", "out.png", 0.5f, 3); },
      [](ControlFile& job) { job.Glow("a.tmp", "c.tmp", "e.tmp", 0.5f, 3, Result::temporary); },
      [](ControlFile& job) { job.Panorama("a.tmp", "out.png"); },
      [](ControlFile& job) { job.Convert("out.png"); },
      [](ControlFile& job) { job.AssembleMovie("sound.mov", "out.mov", 1); },
      [](ControlFile& job) {
        job.ObjectMovie("object.mov", {1, 2, 3, 4, 5}, {1, 2, 3, 4, 5});
      },
      [](ControlFile& job) { job.Quit(); },
  };
}

ControlFile JobWithEveryBlock() {
  ControlFile job;
  job.effectSettings = std::string(12, '\0');  // a short block without an output path
  job.movieSettings = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
  job.rayRecursion = 5;
  job.cacheMemory = 1 << 20;
  job.cacheStamp = -1;
  return job;
}

}  // namespace test_support
