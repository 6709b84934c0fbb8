#include <gtest/gtest.h>
#include <sys/wait.h>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <filesystem>

#include "common/file_references.h"
#include "examples/scene_writer/control_file.h"
#include "tests/slave/master/stand_in_slave.h"
#include "tests/support/process.h"
#include "tests/support/temporary_folder.h"

namespace {

using Files = StandInSlave::Files;

// A frame with one map, and a file that is left out. Nobody looks at more of it.
std::string Frame(const std::string& map, const std::string& picture) {
  scene_writer::ControlFile job;
  job.Init({.output = picture});
  job.Delete(map);
  job.Delete("");
  return job.Compose();
}

// The picture is the map, in brackets. A map that says "broken" ends the render with an error.
uint16_t Render(Files& files, Files& extraOutputs) {
  const std::string& job = files.at("Pellix_temp");
  const uint32_t offset = LoadBigEndian<uint32_t>(&job[kReferencesOffsetAt]);
  const auto table = ReadFileReferences(BytesOf(job).subspan(offset)).value();
  const std::string& map = files[table[1].localPath.back()];
  if (map.empty() || map == "broken" || !table[2].NamesNothing()) return kRCP_PellixError;
  files[table[0].localPath.back()] = '[' + map + ']';
  extraOutputs["layers.tga"] = "layers of " + map;
  return kRCP_Success;
}

class RenderOnSlaves : public testing::Test {
 protected:
  RenderOnSlaves() {
    std::filesystem::create_directory(folder / "program");
    std::filesystem::copy(RENDER_ON_SLAVES, folder / "program/");
  }

  int Run(const std::string& arguments) const {
    const std::string command =
        "cd " + folder.Path() + " && program/render_on_slaves " + arguments + " >said 2>&1";
    return WEXITSTATUS(std::system(command.c_str()));
  }

  const test_support::TemporaryFolder folder;
};

// Most of what slaves tell files apart by is the same here.
TEST_F(RenderOnSlaves, EachPictureIsMadeOfItsOwnFiles) {
  StandInSlave slave(Render);
  for (const std::string number : {"1", "2", "3"}) {
    folder.Write(number + "/frame.pxq", Frame("Map.tga", "picture.png"));
    folder.Write(number + "/map.tga", "map" + number);
  }
  const std::string arguments = slave.Name() + " 1/frame.pxq 2/frame.pxq 3/frame.pxq";
  EXPECT_EQ(Run(arguments), 0) << folder.Read("said");
  for (const std::string number : {"1", "2", "3"}) {
    EXPECT_EQ(folder.Read(number + "/picture.png"), "[map" + number + ']');
  }
  EXPECT_EQ(folder.Read("1/ExtraOut/layers.tga"), "layers of map3");
  EXPECT_EQ(slave.requests[RCP_RequestType::putBlock], 6);

  folder.Write("2/map.tga", "another");
  EXPECT_EQ(Run(arguments), 0) << folder.Read("said");
  EXPECT_EQ(folder.Read("2/picture.png"), "[another]");
  EXPECT_EQ(slave.requests[RCP_RequestType::putBlock], 6 + 1 + 3);
  EXPECT_EQ(slave.requests[RCP_RequestType::release], 2);
  EXPECT_TRUE(std::filesystem::is_empty(folder / "program/Tarvona Jobs"));
}

TEST_F(RenderOnSlaves, AMapThatIsGoneDoesNotComeFromAnEarlierRun) {
  StandInSlave slave(Render);
  folder.Write("shot 3: night.pxq", Frame("map.tga", "picture.png"));
  folder.Write("map.tga", "map");
  const std::string arguments = slave.Name() + " 'shot 3: night.pxq'";
  EXPECT_EQ(Run(arguments), 0) << folder.Read("said");
  std::filesystem::remove(folder / "map.tga");
  EXPECT_EQ(Run(arguments), 1) << folder.Read("said");
}

TEST_F(RenderOnSlaves, OthersDoTheWorkOfASlaveThatFails) {
  StandInSlave good(Render);
  StandInSlave held(Render, [](RCP_RequestType, std::string& result) { result[10] = kRCP_SlaveIsBusy; });
  StandInSlave dying(Render, [](RCP_RequestType type, std::string&) {
    if (type == RCP_RequestType::getBlock) throw Net_DisconnectedX();
  });
  StandInSlave hostile([](Files& files, Files& extraOutputs) {
    extraOutputs["../../../../stolen"] = "x";
    Files none;
    return Render(files, none);
  });
  std::string frames;
  for (int i = 0; i < 8; ++i) {
    const std::string name = std::to_string(i);
    folder.Write(name + ".pxq", Frame("map.tga", name + ".png"));
    frames += ' ' + name + ".pxq";
  }
  folder.Write("map.tga", "map");
  const std::string nowhere = "127.0.0.1:9";
  const std::string lost = held.Name() + ',' + dying.Name() + ',' + hostile.Name() + ',' + nowhere;
  EXPECT_EQ(Run(lost + frames), 1);
  EXPECT_FALSE(folder.Has("0.png"));
  EXPECT_NE(folder.Read("said").find("7.pxq was not rendered\n"), std::string::npos);

  EXPECT_EQ(Run(lost + ",no.such.host.example," + good.Name() + frames), 0);
  for (int i = 0; i < 8; ++i) EXPECT_EQ(folder.Read(std::to_string(i) + ".png"), "[map]");
  for (const std::string& name : {held.Name(), nowhere, std::string("no.such.host.example")}) {
    EXPECT_NE(folder.Read("said").find(name + " is left out"), std::string::npos) << folder.Read("said");
  }
  EXPECT_FALSE(folder.Has("stolen") || folder.Has("program/stolen"));
}

TEST_F(RenderOnSlaves, AFrameThatFailsIsNamedAndLeavesNoFile) {
  StandInSlave slave(Render);
  folder.Write("bad.pxq", Frame("broken.tga", "bad.png"));
  folder.Write("broken.tga", "broken");
  folder.Write("none.pxq", "none");
  folder.Write("good.pxq", Frame("map.tga", "good.png"));
  folder.Write("map.tga", "map");
  EXPECT_EQ(Run(slave.Name() + " bad.pxq none.pxq missing.pxq good.pxq"), 1);
  EXPECT_EQ(folder.Read("good.png"), "[map]");
  EXPECT_FALSE(folder.Has("bad.png"));
  for (const std::string name : {"bad.pxq", "none.pxq", "missing.pxq"}) {
    EXPECT_NE(folder.Read("said").find(name + " was not rendered"), std::string::npos) << folder.Read("said");
  }
  EXPECT_EQ(slave.requests[RCP_RequestType::commence], 2);
  for (const char* arguments :
       {"", "127.0.0.1", "127.0.0.1:x good.pxq", ":1 good.pxq", "--strip good.pxq x"}) {
    EXPECT_EQ(Run(arguments), 64) << arguments;
  }
}

TEST_F(RenderOnSlaves, JoinsStrips) {
  StandInSlave slave(Render);
  for (const std::string number : {"0", "1"}) {
    folder.Write("strip" + number + ".pxq", Frame(number + ".tga", "out/" + number + ".png"));
    folder.Write(number + ".tga", number);
  }
  std::filesystem::create_directory(folder / "out");
  EXPECT_EQ(Run("--strips " + slave.Name() + " strip0.pxq strip1.pxq"), 0) << folder.Read("said");
  for (const std::string name : {"out/ExtraOut/layers_", "out/layers_"}) {  // this format stays in strips
    EXPECT_EQ(folder.Read(name + "0.tga") + folder.Read(name + "1.tga"), "layers of 0layers of 1");
  }
}

TEST_F(RenderOnSlaves, WaitsForARenderOfAnotherMaster) {
  int refusals = 0;
  StandInSlave slave(Render, [&](RCP_RequestType type, std::string& result) {
    if (type == RCP_RequestType::commence && ++refusals <= 2) result[10] = kRCP_NoAccess;
  });
  folder.Write("frame.pxq", Frame("map.tga", "picture.png"));
  folder.Write("map.tga", "map");
  EXPECT_EQ(Run(slave.Name() + ',' + slave.Name() + " frame.pxq"), 0) << folder.Read("said");
  EXPECT_EQ(folder.Read("picture.png"), "[map]");
  EXPECT_EQ(slave.requests[RCP_RequestType::acquire], 1);
}

TEST_F(RenderOnSlaves, ReleasesItsSlavesWhenItIsInterrupted) {
  std::atomic<bool> isAsked = false;
  StandInSlave busy(Render, [&](RCP_RequestType type, std::string& result) {
    if (type != RCP_RequestType::status) return;
    result.replace(12, 3, std::string("\1\0\0", 3));
    isAsked = true;
  });
  folder.Write("frame.pxq", Frame("map.tga", "picture.png"));
  folder.Write("map.tga", "map");
  test_support::Process run("cd " + folder.Path() + " && exec program/render_on_slaves " + busy.Name() +
                            " frame.pxq 2>said");
  EXPECT_TRUE(test_support::Eventually([&] { return bool(isAsked); }));
  EXPECT_EQ(run.Stop(SIGINT), 1);
  EXPECT_EQ(busy.requests[RCP_RequestType::release], 1);
  EXPECT_TRUE(std::filesystem::is_empty(folder / "program/Tarvona Jobs"));
}

}  // namespace
