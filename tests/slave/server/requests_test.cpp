#include "slave/server/requests.h"

#include <gtest/gtest.h>

#include <optional>

#include "tests/slave/server/slave_folder.h"

namespace {

using namespace std::string_literals;

class Requests : public testing::Test {
 protected:
  ~Requests() override {
    Master(renderer, {kMaster, "", ""}).Acquire();
    for (const uint32_t address : {kMaster, kMaster + 1}) Master(renderer, {address, "", ""}).Release();
  }

  const SlaveFolder folder;
  SlaveLinkBlock link;
  Rs_Renderer renderer{link};
  Master master{renderer, {kMaster, "first", "Shot1"}};
};

TEST_F(Requests, ServeOneMasterAtATime) {
  Master other(renderer, {kMaster + 1, "", "Shot2"}), impostor(renderer, {kMaster, "", "Shot3"}, kPeer + 1);
  EXPECT_EQ(master.Stop(), kRCP_SlaveIsBusy);
  EXPECT_EQ(master.Acquire(), 0);
  EXPECT_EQ(master.Acquire(), 0);
  const RCP_Reply refused = other.Ask(RCP_RequestType::acquire, RCP_WriteAcquire);
  EXPECT_TRUE(refused.code == kRCP_SlaveIsBusy && refused.endsConnection);
  EXPECT_EQ(refused.data.Content(), "\x0A\0\0\7\0\0\0\5Shot1"s);
  EXPECT_EQ(other.Get("a"), "3");
  EXPECT_EQ(impostor.Acquire(), kRCP_SlaveIsBusy);
  EXPECT_EQ(impostor.Put("a", "x"), kRCP_SlaveIsBusy);
  EXPECT_EQ(impostor.Stop(), kRCP_SlaveIsBusy);
  EXPECT_FALSE(link.GetAbortRequest());
  EXPECT_EQ(master.Stop(), 0);
  EXPECT_TRUE(link.GetAbortRequest());

  // Another program of the holder's machine takes it over. Who names no job is served as before.
  Master sameMachine(renderer, {kMaster, "", "Shot2"}), nameless(renderer, {kMaster, "", ""});
  EXPECT_EQ(master.Status(), "0 rests 0");
  EXPECT_EQ(sameMachine.Acquire(), 0);
  std::optional<RCP_OpenConnection> second(kPeer), first(kPeer);
  EXPECT_EQ(master.Get("a"), "3");
  EXPECT_EQ(master.Stop(), kRCP_SlaveIsBusy);
  EXPECT_EQ(master.Release(), kRCP_SlaveIsBusy);
  EXPECT_EQ(master.Ask(RCP_RequestType::status, RCP_WriteStatus).code, kRCP_SlaveIsBusy);
  EXPECT_EQ(nameless.Status(), "0 rests 0");
  EXPECT_EQ(nameless.Get("a"), "4");
  second.reset(), first.reset();

  // Strangers free a slave that nobody uses any more.
  std::optional<RCP_OpenConnection> connection(kPeer);
  EXPECT_EQ(impostor.Release(), kRCP_SlaveIsBusy);
  connection.reset();
  EXPECT_EQ(impostor.Release(), 0);
  EXPECT_EQ(other.Acquire(), 0);
  EXPECT_EQ(other.Release(), 0);
}

TEST_F(Requests, RefuseMastersWithoutAddressAndJobsThatLeadElsewhere) {
  EXPECT_EQ(Master(renderer, {0, "", "Shot1"}).Acquire(), 1);
  EXPECT_EQ(Master(renderer, {0, "", "Shot1"}).Put("a", "x"), kRCP_SlaveIsBusy);
  for (const std::string& name : {".."s, "a/b"s, "/tmp"s, "a\\b"s, "a\0b"s, "a\nb"s, std::string(256, 'a')}) {
    EXPECT_EQ(Master(renderer, {kMaster, "", name}).Acquire(), 1) << name;
  }
  EXPECT_EQ(Master(renderer, {kMaster, "", ""}).Acquire(), 0);
  Master(renderer, {kMaster, "", ""}).Put("a", "x");
  EXPECT_EQ(folder.Read("10_0_0_7/a"), "x");
}

TEST_F(Requests, KeepAJobsFilesAsTheMasterHasThem) {
  constexpr Zavuv::FS_DateTime kDate = {
      .year = 2024, .month = 1, .day = 28, .hour = 23, .minute = 59, .second = 1};
  const auto isCurrent = [&](uint32_t size, const Zavuv::FS_DateTime& date) {
    const auto reply = master.Ask(RCP_RequestType::queryFile, RCP_WriteQueryFile,
                                  RCP_QueryFile{.name = "wood.tif", .size = size, .date = date});
    return reply.data.Content() == "\1";
  };
  master.Acquire();
  EXPECT_FALSE(isCurrent(0, kDate));
  master.Put("wood.tif", "an old and longer one", 0, 100);
  EXPECT_EQ(master.Put("wood.tif", "abc", 0, 3), 0);
  EXPECT_EQ(master.Put("wood.tif", "g", 2, 3, kDate), 0);
  EXPECT_EQ(master.Put("wood.tif", "def", 1, 3), 0);
  EXPECT_EQ(master.Put("wood.tif", "", 7, 3), 0);
  EXPECT_EQ(folder.Read("10_0_0_7/Shot1/wood.tif"), "abcdefg");
  master.Put("wood.tif", "g", 2, 3, kDate);
  EXPECT_TRUE(isCurrent(7, kDate));
  EXPECT_FALSE(isCurrent(8, kDate));
  EXPECT_FALSE(isCurrent(7, {.year = 2024}));

  EXPECT_EQ(master.Get("wood.tif", 1, 3) + master.Get("wood.tif", 2, 3) + master.Get("wood.tif", 1, 7),
            "defg");
  EXPECT_EQ(master.Get("wood.tif", 2, 7), "6");
  EXPECT_EQ(master.Get("wood.tif", UINT32_MAX, 1 << 23), "6");
  EXPECT_EQ(master.Get("wood.tif", 0, 16 << 20), "2");
  EXPECT_EQ(master.Get("stone.tif"), "4");
  EXPECT_EQ(master.Put("wood.tif", "x", 0, 100, {.year = 2024, .month = 12}), 1);  // no month has this number
}

TEST_F(Requests, LeaveNoJobsFolder) {
  folder.Write("10_0_0_7/Shot2/secret", "secret");
  folder.Write("10_0_0_7/Shot1/below/a", "a");
  const auto before = folder.Files();
  master.Acquire();
  for (const std::string& name :
       {"../Shot2/secret"s, ".."s, "/etc/hostname"s, "below/a"s, "..\\Shot2\\secret"s, ""s, "a\0"s}) {
    EXPECT_EQ(master.Put(name, "x"), 1) << name;
    EXPECT_EQ(master.Get(name), "1") << name;
  }
  EXPECT_EQ(folder.Files(), before);
}

TEST_F(Requests, HandOutWhatARenderHasLeftBesideItsPicture) {
  const auto get = [&](uint32_t file, uint32_t index) {
    return master.Ask(RCP_RequestType::extraOutput, RCP_WriteExtraOutput, RCP_ExtraOutput{file, index, 3})
        .data.Content();
  };
  master.Acquire();
  EXPECT_EQ(get(0, 0), std::string(16, '\0'));
  folder.Write("10_0_0_7/Shot1/ExtraOut/b", "bcde");
  folder.Write("10_0_0_7/Shot1/ExtraOut/a", "");
  EXPECT_EQ(get(1, 1), "\0\0\0\1b\0\0\0\4\0\0\0\0\0\0\0\1e"s);
  EXPECT_EQ(get(2, 0), std::string(16, '\0'));
}

TEST_F(Requests, AnswerWhatDoesNotExist) {
  EXPECT_EQ(master.Ask(RCP_RequestType(12), RCP_WriteStatus).code, kRCP_BadRequest);
  master.Acquire();
  EXPECT_EQ(master.Ask(RCP_RequestType::getBlock, RCP_WriteStatus).code, kRCP_BadRequest);
}

}  // namespace
