#include "pellix/link/slave_link_block.h"

#include <gtest/gtest.h>

#include "pellix/link/slave_preferences.h"
#include "tests/pellix/program_folder.h"

using namespace std::string_literals;

namespace {

constexpr char kPreferences[] = "Preferences/TarvonaSlavePrefs";

class SlaveLink : public testing::Test {
 protected:
  const ProgramFolder folder;
};

}  // namespace

TEST_F(SlaveLink, HasTheBytesThatOtherProgramsExpect) {
  SlaveLinkBlock slave, renderer;
  slave.AttachAsSlave();
  renderer.AttachAsRenderer();
  const std::string status(255, 's'), message(255, 'm');
  slave.SetAbortRequest(true);
  renderer.SetStatusText(TempPString(status));
  renderer.SetUserAborted(true);
  renderer.SetError(41, 0x4354524C, -1, TempPString(message));
  slave.SetRenderRequest(true);
  renderer.SetRenderDone(true);

  EXPECT_TRUE(folder.Has("Mutex14775"));
  EXPECT_EQ(folder.Read("Mem14775"), "\x18\2\0\0\4\1\1\4\1\xFF"s + status + "\1\0\0"s +
                                         "\x29\0\0\0LRTC\xFF\xFF\xFF\xFF\xFF"s + message + "\1\1\0\0"s);
  int32_t number, kind;
  uint32_t module;
  std::string text;
  slave.GetStatusText(text);
  EXPECT_EQ(text, status);
  slave.GetError(number, module, kind, text);
  EXPECT_EQ(std::tuple(number, module, kind, text), std::tuple(41, 0x4354524Cu, -1, message));

  // Nothing of that render counts for the next one.
  slave.RequestRender();
  slave.GetError(number, module, kind, text);
  EXPECT_EQ(std::tuple(number, text), std::tuple(0, ""));
  EXPECT_FALSE(slave.GetRenderDone() || slave.GetUserAborted() || renderer.GetAbortRequest());
  EXPECT_TRUE(renderer.TakeRenderRequest());
  EXPECT_FALSE(renderer.TakeRenderRequest());
}

TEST_F(SlaveLink, RefusesAnotherVersionOnlyWhileItIsThere) {
  SlaveLinkBlock link;
  SlaveLinkRec& record = *static_cast<SlaveLinkRec*>(link.GetData());
  record.slaveVersion = 3;
  EXPECT_NO_THROW(link.AttachAsRenderer());
  record.slaveAttached = 2;
  EXPECT_THROW(link.AttachAsRenderer(), Rs_ExceptionX);

  record.rendererVersion = 5;
  EXPECT_THROW(link.AttachAsSlave(), Rs_ExceptionX);
  record.rendererAttached = 0;
  EXPECT_NO_THROW(link.AttachAsSlave());
}

TEST_F(SlaveLink, WithoutMemoryNobodyIsThere) {
  std::filesystem::create_directory(folder / "Mem14775");
  SlaveLinkBlock link;
  link.AttachAsSlave();
  link.RequestRender();
  EXPECT_FALSE(link.IsSlaveAttached() || link.TakeRenderRequest());
}

// A slave's folder is often a copy of that in which a person works.
TEST_F(SlaveLink, JoinsNoProgramsOfOtherFolders) {
  SlaveLinkBlock slave;
  slave.AttachAsSlave();
  const test_support::TemporaryFolder copy;
  Zavuv::FS_RemoveSpecialFolder(Zavuv::kFS_ProgramFolder);
  Zavuv::FS_SetSpecialFolder(Zavuv::kFS_ProgramFolder, PathOf(copy.Path()));
  EXPECT_FALSE(SlaveLinkBlock().IsSlaveAttached());
}

// The slave is started again, and a person's Pellix too.
TEST_F(SlaveLink, KeepsAJobWhoeverComes) {
  SlaveLinkBlock renderer, slave;
  for (const auto& [set, get] :
       {std::pair(&SlaveLinkBlock::SetRenderDone, &SlaveLinkBlock::GetRenderDone),
        std::pair(&SlaveLinkBlock::SetRenderRequest, &SlaveLinkBlock::GetRenderRequest)}) {
    (renderer.*set)(true);
    slave.AttachAsSlave();
    slave.SetSlaveAttached(false);
    renderer.AttachAsRenderer();
    EXPECT_TRUE((slave.*get)());
  }
}

TEST_F(SlaveLink, IsFoundByThePortOfThePreferences) {
  for (const uint16_t port : {2000, 65535}) {
    SetSlavePort(port);
    EXPECT_EQ(folder.Read(kPreferences), "\0\0\0\1"s + char(port >> 8) + char(port));
    const SlaveLinkBlock link;
    EXPECT_TRUE(folder.Has("Mem" + std::to_string(13159 + port)));
  }
  EXPECT_EQ(folder.Files().size(), 3u);  // the preferences, and a mutex for each port
  for (const std::string& damaged : {""s, "\0\0\0\1\6"s, "\0\0\0\2\6\x50"s}) {
    folder.Write(kPreferences, damaged);
    EXPECT_THROW(SlaveLinkBlock(), Rs_SlavePrefsX);
  }
}
