#include <filesystem>

#include "tests/engine/pictures/picture_of.h"
#include "tests/plugins/test_geometry.h"
#include "tests/support/sample_jobs.h"

namespace {

namespace fs = std::filesystem;

// A farm's machine: the program folder "slave", other people's files, and the job's folder. That lies on
// another disk, to which the program folder has a link.
struct Machine : TemporaryFolder {
  Machine() {
    for (const char* place : {"home/", "slave/", "disk/Shot10/", "disk/Shot1/"}) {
      Write(place + std::string("cube.geo"), test_support::CubeGeometry());
      Write(place + std::string("picture.tga"), test_support::MapPicture());
      Write(place + std::string("out.png"), "yesterday's");
    }
    fs::create_directory_symlink("../disk", *this / "slave/10_0_0_7");
    fs::create_directory(job + "Temp");
    fs::create_directory_symlink(*this / "home", job + "link");
    for (const char* plugins : {"slave/Zq Sockets", "slave/Zq Shaders"}) {
      fs::create_directory_symlink(TEST_PLUGINS, *this / plugins);
    }
  }

  // All but the job's own, its control file, and the cache of the machine's owner.
  std::map<std::string, std::string> Others() const {
    auto files = Files();
    std::erase_if(files, [](const auto& file) {
      return file.first.starts_with("disk/Shot1/") || file.first == "job.pxq" ||
             file.first == "slave/CachePageFile";
    });
    return files;
  }

  EngineRun Run(ControlFile control, bool isConfined = true, void (*callback)() = nullptr) const {
    control.pictures = Pictures::png;
    control.cacheStamp = -1;
    control.Quit();
    const std::string program = *this / "slave/Pellix";
    return RunEngine(*this, control.Compose(), [&](InterfaceRec& record) {
      record.programPath = program.c_str();
      record.progressCallback = callback;
      if (isConfined) record.jobFolder = job.c_str();
    });
  }

  const std::string job = *this / "slave/10_0_0_7/Shot1/";
};

// What a job may name, with the paths of its own files until somebody changes them.
struct Scene {
  explicit Scene(const Machine& machine)
      : output(machine.job + "out.png"), job(machine.job), shaders(machine / "slave/Zq Shaders/") {
    frame.settings.width = frame.settings.height = 8;
    frame.camera.projection.scale = frame.camera.motionProjection.scale = 8;
    frame.lights = {{}};
    frame.groups = {{.geometry = job + "cube.geo", .box = {{-1, -1, 4}, {1, 1, 6}}}};
  }

  ControlFile Compose() {
    ControlFile control;
    control.Init(
        {.temporaryFolder = FileName(job + "none on this machine", FileName::folder), .output = output});
    if (shadows) control.Temp(*shadows, LightView(frame, frame.lights[0], 8));
    control.Main(frameOutput.value_or(output), frame);
    if (deleted) control.Delete(*deleted);
    return control;
  }

  Frame frame;
  FileName output;
  const std::string job, shaders;
  std::optional<FileName> frameOutput, shadows, deleted;
};

struct Way {
  const char* name;
  void (*take)(Scene& scene, const std::string& place);
  bool isSilent = false;
};

constexpr Way kLayers = {"layers", [](Scene& scene, const std::string& place) {
                           const Frame layered = test_support::LayerFrame();
                           scene.frame.layers = layered.layers;
                           scene.frame.layers->document = place + "layers.psd";
                           for (LayerSet& set : scene.frame.layers->sets) {
                             for (Shader& shader : set.shaders)
                               shader.library = scene.shaders + "test_layers.shd";
                           }
                           scene.frame.groups[0].layerSets = {0, 1};
                         }};

constexpr Way kWays[] = {
    {"geometry",
     [](Scene& scene, const std::string& place) { scene.frame.groups[0].geometry = place + "cube.geo"; }},
    {"map",
     [](Scene& scene, const std::string& place) {
       scene.frame.groups[0].maps = {{.picture = {place + "picture.tga", 8, 8}}};
     }},
    {"matte",
     [](Scene& scene, const std::string& place) {
       scene.frame.groups[0].maps = {
           {.picture = {scene.job + "picture.tga", 8, 8}, .matte = FileName(place + "picture.tga")}};
     }},
    {"slide",
     [](Scene& scene, const std::string& place) {
       scene.frame.lights = {{.kind = Light::point, .slide = Slide{{place + "picture.tga", 8, 8}}}};
     }},
    {"shadow buffer",
     [](Scene& scene, const std::string& place) {
       scene.shadows = place + "lamp.img";
       scene.frame.lights = {{.kind = Light::point,
                              .shadowBuffer = ShadowBuffer{.file = *scene.shadows},
                              .cone = Light::Cone{0.5f, 0.3f}}};
     }},
    {"photons",
     [](Scene& scene, const std::string& place) {
       scene.frame.settings.quality = kRayTraced;
       scene.frame.lights = {{.kind = Light::point,
                              .photons = Photons{.thousands = 0.3f, .file = FileName(place + "kept.phm")}}};
     }},
    kLayers,
    {"output of all", [](Scene& scene, const std::string& place) { scene.output = place + "out.png"; }},
    {"output of a frame",
     [](Scene& scene, const std::string& place) { scene.frameOutput = place + "out.png"; }},
    {"deletion", [](Scene& scene, const std::string& place) { scene.deleted = place + "out.png"; }, true},
};

}  // namespace

TEST(NetworkJob, ReachesNothingOutsideItsFolder) {
  for (const Way& way : kWays) {
    for (const char* place :
         {"home/", "slave/", "slave/10_0_0_7/Shot10/", "disk/Shot10/", "slave/10_0_0_7/Shot1/link/"}) {
      for (const bool isConfined : {true, false}) {
        const Machine machine;
        const auto before = machine.Others();
        Scene scene(machine);
        way.take(scene, machine / place);
        const EngineRun run = machine.Run(scene.Compose(), isConfined);
        const bool isRefused = isConfined && !way.isSilent;
        EXPECT_EQ(!run.error.empty(), isRefused) << way.name << ' ' << place << ' ' << run.message;
        EXPECT_TRUE(!isConfined || machine.Others() == before) << way.name << ' ' << place;
      }
    }
    const Machine machine;
    Scene scene(machine);
    way.take(scene, machine.job);
    const EngineRun run = machine.Run(scene.Compose());
    EXPECT_EQ(run.error, "") << way.name << ' ' << run.message;
  }
}

TEST(NetworkJob, RunsOnlyThePluginsOfItsMachine) {
  constexpr Way kLibraries[] = {
      {"geometry",
       [](Scene& scene, const std::string& place) {
         const TestGeometry order;
         const std::string parameters(reinterpret_cast<const char*>(&order), sizeof order);
         scene.frame.groups.push_back({.geometry = place + "test_geometry.plm",
                                       .box = {},
                                       .plugin = GeometryPlugin{parameters, 0, 0}});
       }},
      {"flare",
       [](Scene& scene, const std::string& place) {
         scene.frame.lights = {
             {.kind = Light::point,
              .placement = At({1, 0, 9}),
              .ball = BallLight(),
              .flare = LensFlare{.library = place + "test_flare.plm", .isHideable = false}}};
       }},
      {"shader",
       [](Scene& scene, const std::string& place) {
         scene.frame.groups[0].shaders = {{.library = place + "test_shader.shd", .parameters = "VIEW"}};
       }},
  };
  const Machine machine;
  for (const char* place : {"home", "slave", "disk/Shot1"}) {
    for (const char* library : {"/test_geometry.plm", "/test_flare.plm", "/test_shader.shd"}) {
      fs::copy(std::string(TEST_PLUGINS) + library, machine / place);
    }
  }
  for (const Way& library : kLibraries) {
    for (const char* place :
         {"slave/Zq Sockets/", "slave/Zq Shaders/", "home/", "slave/", "slave/10_0_0_7/Shot1/"}) {
      Scene scene(machine);
      library.take(scene, machine / place);
      const EngineRun run = machine.Run(scene.Compose());
      const bool isOwners = std::string(place).starts_with("slave/Zq ");
      EXPECT_EQ(run.error.empty(), isOwners) << library.name << ' ' << place << ' ' << run.message;
    }
  }
}

TEST(NetworkJob, GetsNoHelpFromTheProgramFolder) {
  const Way ways[] = {
      {"missing file",
       [](Scene& scene, const std::string&) { scene.frame.groups[0].geometry = scene.job + "late.geo"; }},
      {"name of a folder",
       [](Scene& scene, const std::string&) { scene.output = scene.job + "libstdc++.so.6"; }},
  };
  for (const Way& way : ways) {
    for (const bool isConfined : {true, false}) {
      const Machine machine;
      machine.Write("slave/late.geo", test_support::CubeGeometry());
      fs::create_directory(machine.job + "libstdc++.so.6");
      const auto before = machine.Others();
      Scene scene(machine);
      way.take(scene, "");
      const EngineRun run = machine.Run(scene.Compose(), isConfined);
      EXPECT_EQ(!run.error.empty(), isConfined) << way.name << ' ' << run.message;
      EXPECT_TRUE(!isConfined || machine.Others() == before) << way.name;
    }
  }
}

TEST(NetworkJob, KeepsItsTemporaryFilesInItsOwnFolder) {
  static const Machine* current;
  static bool hasSeenSome;
  const Machine machine;
  current = &machine;
  Scene scene(machine);
  kLayers.take(scene, machine.job);
  const EngineRun run = machine.Run(scene.Compose(), true, [] {
    for (const auto& [name, content] : current->Files()) {
      if (!name.ends_with(".temp")) continue;
      EXPECT_TRUE(name.starts_with("disk/Shot1/Temp/")) << name;
      hasSeenSome = true;
    }
  });
  EXPECT_EQ(run.error, "") << run.message;
  EXPECT_TRUE(hasSeenSome);
  EXPECT_FALSE(machine.HasTemporaryFiles());
}
