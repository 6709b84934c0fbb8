#include "slave/master/render_control.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "slave/master/job_names.h"
#include "slave/master/job_ticket.h"
#include "slave/master/jobs.h"
#include "tests/slave/master/stand_in_slave.h"
#include "tests/support/temporary_folder.h"
#include "zavuv/special_folders.h"

namespace {

using test_support::TemporaryFolder;
using Files = StandInSlave::Files;

struct Master : RCP_RenderControl {
  using RCP_RenderControl::RCP_RenderControl;
  void ReportProgress(const std::string& fileName, bool isSending, uint64_t done, uint64_t all) override {
    progress +=
        fileName + (isSending ? " > " : " < ") + std::to_string(done) + '/' + std::to_string(all) + '\n';
  }
  std::string progress;
};

class RenderControl : public testing::Test {
 protected:
  RenderControl() {
    Zavuv::FS_RemoveSpecialFolder(Zavuv::kFS_ProgramFolder);
    Zavuv::FS_SetSpecialFolder(Zavuv::kFS_ProgramFolder, At(""));
  }
  Zavuv::FS_Path At(const std::string& name) const {
    Zavuv::FS_Path path;
    path.SetFromString((folder / name).c_str());
    return path;
  }
  std::string StartJob(bool numbersExtraOutputs) {
    Jf_CreateTempTicket({.name = "Shot1", .output = At("a"), .numberExtraOutputs = numbersExtraOutputs});
    return Jf_CommitTempJob("Shot1");
  }

  const Jf_StartupGuard store;
  const TemporaryFolder folder;
};

TEST_F(RenderControl, MovesFilesInBlocks) {
  StandInSlave slave;
  {
    Master master(slave.Address());
    std::string bytes;
    for (uint32_t i = 0; i < kRCP_BlockSize / 4 + 1; ++i) bytes += std::to_string(1000 + i % 9000);
    for (const size_t size : {size_t(1), size_t(kRCP_BlockSize), bytes.size()}) {
      folder.Write("sent", bytes.substr(0, size));
      for (int time = 0; time < 2; ++time) master.SendFile(At("sent"), "there");
      master.GetFile(At("fetched"), "there");
      EXPECT_EQ(folder.Read("fetched"), bytes.substr(0, size));
    }
    folder.Write("empty", "");
    master.SendFile(At("empty"), "empty");
    EXPECT_EQ(master.progress,
              "sent > 0/1\nsent > 1/1\nfetched < 1/0\n"
              "sent > 0/260240\nsent > 260240/260240\nfetched < 260240/0\nfetched < 260240/0\n"
              "sent > 0/260244\nsent > 260240/260244\nsent > 260244/260244\n"
              "fetched < 260240/0\nfetched < 260244/0\n"
              "empty > 0/0\n");
    EXPECT_THROW(master.GetFile(At("fetched"), "nowhere"), Zavuv::FS_FileNotFoundX);
  }
  EXPECT_FALSE(slave.files.contains("empty"));
}

TEST_F(RenderControl, FetchesExtraOutputsWithThePicture) {
  const std::string longFile(kRCP_BlockSize * 2 + 1, 'x');
  StandInSlave slave;
  slave.files = {{"picture", "p"}};
  slave.extraOutputs = {{"a.b.psd", "layers"}, {"long", longFile}};
  Master master(slave.Address());
  for (const bool areNumbered : {false, true}) {
    const std::string job = StartJob(areNumbered);
    std::filesystem::create_directory(folder / "out");
    master.Acquire(job, "Shot1");
    master.GetFile(At("out/Frame0000012"), "picture");
    Jf_DeleteJob(job);
    const std::string suffix = areNumbered ? "_12" : "";
    EXPECT_EQ(folder.Files(), (Files{{"out/Frame0000012", "p"},
                                     {"out/ExtraOut/a.b" + suffix + ".psd", "layers"},
                                     {"out/ExtraOut/long" + suffix, longFile}}));
    std::filesystem::remove_all(folder / "out");
  }
}

TEST_F(RenderControl, TakesNothingElseFromASlave) {
  const std::string job = StartJob(false);
  std::filesystem::create_directories(folder / "out/ExtraOut");
  const auto fetch = [&](const std::string& name, const StandInSlave::Meddler& meddler) {
    StandInSlave slave({}, meddler);
    slave.files = {{"picture", std::string(10, 'p')}};
    slave.extraOutputs = {{name, std::string(10, 'x')}};
    Master master(slave.Address());
    master.Acquire(job, "Shot1");
    master.GetFile(At("out/picture"), "picture");
  };
  for (const char* name : {"../stolen", "..", "/tmp/stolen", "a\\b", "a\x1b[2J"}) {
    EXPECT_THROW(fetch(name, {}), RCP_BadFileNameX) << name;
  }
  const auto lie = [](RCP_RequestType request, size_t offset, char byte) {
    return [=](RCP_RequestType type, std::string& result) {
      if (type == request) result.at(offset) = byte;
    };
  };
  constexpr size_t kData = 11, kSizeOfExtra = kData + 4 + 1;
  EXPECT_THROW(fetch("x", lie(RCP_RequestType::getBlock, kData, 1)), RCP_BadResponseX);
  EXPECT_THROW(fetch("x", lie(RCP_RequestType::extraOutput, kSizeOfExtra, 1)), RCP_BadResponseX);
  EXPECT_THROW(fetch("x", lie(RCP_RequestType::extraOutput, kSizeOfExtra + 3, 9)), RCP_BadResponseX);
  for (const auto& [name, content] : folder.Files()) {
    EXPECT_TRUE(name.starts_with("out/") || name.starts_with("Tarvona Jobs/")) << name;
  }
}

}  // namespace
