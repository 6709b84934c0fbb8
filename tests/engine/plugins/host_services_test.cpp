#include "engine/plugins/host_services.h"

#include <gtest/gtest.h>

#include <cstring>

#include "engine/plugins/flare_plugin.h"
#include "engine/scene/light_record.h"
#include "tests/engine/plugins/plugin_call.h"

namespace engine {
namespace {

using namespace plugin_protocol;

class HostServices : public PluginCall {};

TEST_F(HostServices, BadBlocksAreRefused) {
  enum Needs { kBlock, kReference, kGroup };
  const struct {
    uint32_t code, size;
    Needs needs;
  } cases[] = {
      {Code("CHEK"), sizeof(CheckBlock), kBlock},
      {Code("CREA"), sizeof(CreatorBlock), kBlock},
      {Code("FREE"), sizeof(FreeMemoryBlock), kBlock},
      {Code("MMAL"), sizeof(AllocateBlock), kBlock},
      {Code("MFRE"), sizeof(ReleaseBlock), kBlock},
      {Code("PMAL"), sizeof(AllocateBlock), kBlock},
      {Code("PFRE"), sizeof(ReleaseBlock), kBlock},
      {Code("ALOC"), sizeof(ResizeDataBlock), kReference},
      {Code("STAT"), sizeof(StatusBlock), kBlock},
      {Code("ORES"), sizeof(HostBlock), kReference},
      {Code("CRES"), sizeof(HostBlock), kReference},
      {Code("RSET"), sizeof(HostBlock), kReference},
      {Code("GETC"), sizeof(CameraBlock), kReference},
      {Code("GETG"), sizeof(GetGroupBlock), kReference},
      {Code("CPYG"), sizeof(NewGroupBlock), kReference},
      {Code("ADDG"), sizeof(NewGroupBlock), kReference},
      {Code("DUPG"), sizeof(DuplicateGroupBlock), kGroup},
      {Code("DELG"), sizeof(GroupBlock), kGroup},
      {Code("GETD"), sizeof(GroupDataBlock), kGroup},
      {Code("SETD"), sizeof(GroupDataBlock), kGroup},
      {Code("GETV"), sizeof(GetVertexBlock), kGroup},
      {Code("ADDV"), sizeof(AddVertexBlock), kReference},
      {Code("GETF"), sizeof(GetFacetBlock), kGroup},
      {Code("ADDF"), sizeof(plugin_protocol::AddFacetBlock), kReference},
      {Code("GINF"), sizeof(GroupRecordBlock), kGroup},
      {Code("GATR"), sizeof(GroupRecordBlock), kGroup},
      {Code("GBLR"), sizeof(GroupRecordBlock), kGroup},
      {Code("TMAP"), sizeof(GroupRecordBlock), kGroup},
      {Code("TATR"), sizeof(GroupRecordBlock), kGroup},
      {Code("BMAP"), sizeof(GroupRecordBlock), kGroup},
      {Code("BATR"), sizeof(GroupRecordBlock), kGroup},
      {Code("RMAP"), sizeof(GroupRecordBlock), kGroup},
  };
  GroupRec stranger;
  for (const auto& test : cases) {
    SCOPED_TRACE(FourCCToPString(test.code).View());
    void* block[64] = {};
    CheckBlock check;
    check.code = test.code;
    EXPECT_EQ(Ask(Code("CHEK"), check), kHostDone);
    EXPECT_EQ(HostDispatch(test.code, test.size, nullptr), kHostBadBlock);
    EXPECT_EQ(HostDispatch(test.code, test.size - 1, block), kHostBadBlock);
    if (test.needs == kBlock) continue;
    EXPECT_EQ(HostDispatch(test.code, test.size, block), kHostBadBlock);
    if (test.needs == kReference) continue;
    for (void* group : {static_cast<void*>(nullptr), static_cast<void*>(&stranger)}) {
      block[0] = &*call;
      block[1] = group;
      EXPECT_EQ(HostDispatch(test.code, test.size, block), kHostBadBlock);
    }
  }
  EXPECT_EQ(call->target, plugin);
  EXPECT_EQ(groups.last, plugin);

  HostBlock block;
  EXPECT_EQ(Ask(Code("VERS"), block), kHostUnknown);
  errors.AbortFlag = true;
  EXPECT_EQ(Ask(Code("VERS"), block), kHostStopped);
  EXPECT_EQ(Ask(Code("RSET"), block), kHostStopped);
}

TEST_F(HostServices, FlaresGetMemoryAndProgressOnly) {
  LightRec light;
  FlareRec flare;
  CheckBlock check;
  for (const uint32_t code : {Code("RSET"), Code("ADDV"), Code("PMAL")}) {
    check.code = code;
    EXPECT_EQ(HostDispatchFlare(Code("CHEK"), sizeof check, &check), kHostBadBlock);
    EXPECT_EQ(HostDispatchFlare(code, sizeof check, &check), kHostUnknown);
  }
  ResizeDataBlock resize;
  resize.hostReference = &light;
  resize.dataSize = 8;
  EXPECT_EQ(HostDispatchFlare(Code("ALOC"), sizeof resize, &resize), kHostBadBlock);
  light.flare = &flare;
  EXPECT_EQ(HostDispatchFlare(Code("ALOC"), sizeof resize, &resize), kHostDone);
  EXPECT_EQ(flare.header.dataSize, 8u);
  EXPECT_EQ(flare.header.data, resize.data);
}

TEST_F(HostServices, BlocksKeepTheirBytes) {
  for (const auto& [allocate, release] :
       {std::pair{Code("MMAL"), Code("MFRE")}, std::pair{Code("PMAL"), Code("PFRE")}}) {
    const uint64_t blocksBefore = HeapGetStats().blockCount;
    AllocateBlock block;
    block.size = 6;
    ASSERT_EQ(Ask(allocate, block), kHostDone);
    std::memcpy(block.block, "bytes", 6);
    block.size = 100000;
    ASSERT_EQ(Ask(allocate, block), kHostDone);
    EXPECT_STREQ(static_cast<char*>(block.block), "bytes");

    AllocateBlock second;
    second.size = UINT32_MAX;  // more than the whole budget
    EXPECT_EQ(Ask(allocate, second), kHostFailed);
    EXPECT_EQ(second.block, nullptr);

    ReleaseBlock released;
    released.block = block.block;
    EXPECT_EQ(Ask(release, released), kHostDone);
    EXPECT_EQ(released.block, nullptr);
    EXPECT_EQ(HeapGetStats().blockCount, blocksBefore);
  }
}

TEST_F(HostServices, FreeMemoryFitsOldPlugins) {
  FreeMemoryBlock block;
  ASSERT_EQ(Ask(Code("FREE"), block), kHostDone);
  EXPECT_EQ(block.bytes, 1024000000u);
  HeapReserve(1 << 29);
  ASSERT_EQ(Ask(Code("FREE"), block), kHostDone);
  EXPECT_EQ(block.bytes, HeapFreeBudget());
}

TEST_F(HostServices, DataBlocksChangeTogetherOrNotAtAll) {
  const PluginRecordHeader& held = call->header;
  ResizeDataBlock block;
  const auto resize = [&](uint32_t dataSize, uint32_t secondSize) {
    block.dataSize = dataSize;
    block.secondSize = secondSize;
    return Ask(Code("ALOC"), block);
  };
  ASSERT_EQ(resize(13, 0), kHostDone);
  EXPECT_EQ(held.dataSize, 16u);
  EXPECT_EQ(held.data, block.data);
  EXPECT_EQ(held.second, nullptr);
  std::memcpy(block.data, "fifteen letters", 16);
  void* const data = block.data;
  ASSERT_EQ(resize(16, 5), kHostDone);
  EXPECT_EQ(block.data, data);
  EXPECT_EQ(held.secondSize, 8u);
  std::memcpy(block.second, "seventh", 8);

  // What does not fit is given in part, with the old contents.
  HeapReserve(int64_t(HeapFreeBudget() - (1 << 20)));
  ASSERT_EQ(resize(4000, 0), kHostDone);
  EXPECT_STREQ(static_cast<char*>(block.data), "fifteen letters");
  ASSERT_EQ(resize(4000, 4 << 20), kHostDone);
  EXPECT_EQ(held.secondSize, HeapBlockSize(held.second));
  EXPECT_GT(held.secondSize, 900000u);
  EXPECT_LT(held.secondSize, 1u << 20);

  const PluginRecordHeader before = held;
  EXPECT_EQ(resize(1 << 20, before.secondSize), kHostFailed);
  EXPECT_EQ(resize(UINT32_MAX, 0), kHostFailed);
  EXPECT_EQ(resize(0, UINT32_MAX), kHostFailed);
  block.second = nullptr;
  EXPECT_EQ(resize(0, 0), kHostBadBlock);
  EXPECT_EQ(std::memcmp(&before, &held, sizeof held), 0);
  EXPECT_EQ(block.data, held.data);

  block.second = held.second;
  EXPECT_EQ(resize(0, 0), kHostDone);
  EXPECT_EQ(held.data, nullptr);
  EXPECT_EQ(held.second, nullptr);
}

TEST_F(HostServices, ProgressFollowsTheHostsTick) {
  InterfaceRec record;
  SetHost(&record);
  SetProgressEnabled(true);
  StatusBlock block;
  block.fraction = 0.25f;
  block.title.length = 4;
  std::memcpy(block.title.characters, "Hair", 4);
  EXPECT_EQ(Ask(Code("STAT"), block), kHostDone);
  EXPECT_EQ(block.started, 1u);
  EXPECT_EQ(record.progressTitle.View(), "Hair");
  EXPECT_EQ(record.barFraction[2], 0.25f);

  block.fraction = 0.5f;
  record.redrawTick = 0;
  EXPECT_EQ(Ask(Code("STAT"), block), kHostDone);
  EXPECT_EQ(record.barFraction[2], 0.25f);
  record.redrawTick = 1;
  EXPECT_EQ(Ask(Code("STAT"), block), kHostDone);
  EXPECT_EQ(record.barFraction[2], 0.5f);

  block.fraction = NAN;  // of no steps at all
  record.redrawTick = record.callbackDue = record.abort = 1;
  EXPECT_EQ(Ask(Code("STAT"), block), kHostStopped);
  EXPECT_EQ(record.barFraction[2], 0.5f);
  SetHost(nullptr);
}

}  // namespace
}  // namespace engine
