#include "framework/foundation/resources/resources.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "common/four_char_code.h"
#include "tests/support/stored_bytes.h"
#include "tests/support/temporary_folder.h"
#include "tools/resource_builder/packing.h"

using resource_builder::PackMacBinary;
using resource_builder::PackResourceFork;
using resource_builder::ResourceRecord;
using test_support::StoredBytes;
using test_support::TemporaryFolder;

namespace {

constexpr uint32_t kText = FourCC("TEXT"), kMenu = FourCC("FMNU");

const std::vector<ResourceRecord> kSamples = {{kText, 128, "Greeting", "Hello"},
                                              {kMenu, -1, "", std::string(300, 'm'), true},
                                              {kText, 129, "", "World"},
                                              {kText, 130, "Last", "!"}};

template <Number T>
void Turn(std::string& bytes, size_t place) {
  const auto number = LoadBigEndian<T>(&bytes[place]);
  StoreLittleEndian(&bytes[place], number);
}

// The other container: most of its numbers have their least significant byte first.
std::string AppleSingle(std::string fork) {
  const size_t map = LoadBigEndian<uint32_t>(&fork[4]), typeList = map + 28;
  for (size_t place = 0; place < 16; place += 4) Turn<uint32_t>(fork, place);
  const uint32_t typeCount = LoadBigEndian<uint16_t>(&fork[typeList]) + 1u;
  for (const size_t place : {map + 24, map + 26, typeList}) Turn<uint16_t>(fork, place);
  for (size_t type = typeList + 2; type < typeList + 2 + 8 * typeCount; type += 8) {
    Turn<uint32_t>(fork, type);
    Turn<uint16_t>(fork, type + 4);
    Turn<uint16_t>(fork, type + 6);
  }
  // Entries of the ids 2, 1 and 9. Only the second one leads to the fork.
  std::string header = StoredBytes().Put(0x00160500, 0x00000200).Repeat(4, 0).Put(uint16_t(0x0300)).bytes;
  for (const auto& [id, place] : {std::pair(2, 7), {1, 62}, {9, 7}}) {
    header += StoredBytes().Put(uint32_t(id) << 24, uint32_t(place) << 24, 0).bytes;
  }
  return header + fork;
}

class Resources : public testing::Test {
 protected:
  ~Resources() override {
    for (int16_t file = 1; file <= 10; ++file) MacCloseResFile(file);
    ResFileResetAll();
  }

  int16_t Open(const std::string& bytes) const {
    return MacOpenResFile(folder.Write("a.rsrc", bytes).c_str());
  }
  int16_t Open(const std::vector<ResourceRecord>& resources) const {
    return Open(PackMacBinary("a", PackResourceFork(resources)));
  }

  TemporaryFolder folder;
};

std::string TextOf(MacHandle handle) {
  return handle ? std::string(reinterpret_cast<char*>(*handle), size_t(MacGetHandleSize(handle))) : "none";
}

}  // namespace

TEST_F(Resources, AreFoundInBothContainers) {
  const std::string fork = PackResourceFork(kSamples);
  const std::string macBinary = PackMacBinary("a", fork, std::string(129, 'd'));
  EXPECT_EQ(macBinary.substr(384, fork.size()), fork);
  for (const std::string& file : {macBinary, AppleSingle(fork)}) {
    ASSERT_EQ(Open(file), 1);
    EXPECT_EQ(MacCount1Types(), 2);
    EXPECT_EQ(MacGet1IndType(2), kMenu);
    EXPECT_EQ(MacCount1Resources(kText), 3);
    for (const ResourceRecord& sample : kSamples) {
      const MacHandle found = MacGet1Resource(sample.type, sample.id);
      EXPECT_EQ(TextOf(found), sample.bytes);
      EXPECT_EQ(MacGetResource(sample.type, sample.id), found);
      EXPECT_EQ(MacRecoverHandle(*found), found);
      int32_t id;
      uint32_t type;
      PString name;
      MacGetResInfo(found, &id, &type, &name);
      EXPECT_EQ(id, sample.id);
      EXPECT_EQ(type, sample.type);
      EXPECT_EQ(name.View(), sample.name);
    }
    EXPECT_EQ(TextOf(ResFileGetNamed(kText, TempPString("Last"))), "!");
    EXPECT_EQ(MacResError(), 0);
    MacCloseResFile(1);
  }
}

TEST_F(Resources, AreAskedOfOneFileFirst) {
  const int16_t low = Open({{kText, 1, "", "low"}});
  const int16_t middle = Open({{kText, 1, "", "middle"}});
  Open({{kText, 1, "", "high"}, {kText, 2, "", "second"}});
  const FWFirstResourceFile first(FWFirstResourceFile::StampOf(low));
  EXPECT_EQ(TextOf(MacGetResource(kText, 1)), "low");
  EXPECT_EQ(TextOf(MacGetResource(kText, 2)), "second");
  {
    const FWFirstResourceFile inner(FWFirstResourceFile::StampOf(middle));
    EXPECT_EQ(TextOf(MacGetResource(kText, 1)), "middle");
  }
  EXPECT_EQ(TextOf(MacGetResource(kText, 1)), "low");

  // A later file in its place is another one.
  MacCloseResFile(low);
  ASSERT_EQ(Open({{kText, 1, "", "later"}}), low);
  EXPECT_EQ(TextOf(MacGetResource(kText, 1)), "high");
}

TEST_F(Resources, AreSearchedThroughAllFilesInOrder) {
  Open({{kText, 1, "", "low"}});
  Open({{kMenu, 1, "", "menu"}});
  Open({{kText, 1, "", "high"}, {kText, 2, "", "second"}});
  MacUseResFile(1);

  EXPECT_EQ(TextOf(MacGet1Resource(kText, 1)), "low");
  EXPECT_EQ(TextOf(MacGetResource(kText, 1)), "high");
  EXPECT_EQ(MacCountResources(kText), 3);
  EXPECT_EQ(TextOf(MacGetIndResource(kText, 1)), "low");
  EXPECT_EQ(TextOf(MacGetIndResource(kText, 3)), "second");
  EXPECT_EQ(MacGetIndResource(kText, 4), nullptr);

  MacCloseResFile(1);
  EXPECT_EQ(MacCurResFile(), 1);
  EXPECT_EQ(MacCount1Types(), -1);
  EXPECT_EQ(MacResError(), kResNoCurrentFile);
  EXPECT_EQ(Open({{kText, 1, "", "again"}}), 1);
}

TEST_F(Resources, TellWhyTheyAreMissing) {
  std::string file = PackMacBinary("a", PackResourceFork(kSamples));
  file.replace(128 + 256, 4, std::string("\0\x80\0\0", 4));  // the first one's length
  Open(file);
  EXPECT_EQ(MacGet1Resource(kText, 128), nullptr);
  EXPECT_EQ(MacResError(), 0);
  EXPECT_EQ(MacGetResource(kText, 128), nullptr);
  EXPECT_EQ(MacResError(), kResNotLoaded);
  EXPECT_EQ(MacGetResource(kText, 1), nullptr);
  EXPECT_EQ(MacResError(), kResNotFound);
  EXPECT_EQ(MacCountResources(FourCC("none")), 0);
  EXPECT_EQ(MacResError(), kResNoSuchHandleOrType);
}

TEST_F(Resources, StayLoadedUntilAllWhoGotThemHaveReleasedThem) {
  Open(kSamples);
  const MacHandle shared = MacGetResource(kText, 128);
  (*shared)[0] = 'J';
  EXPECT_EQ(TextOf(MacGet1Resource(kText, 128)), "Jello");
  MacReleaseResource(shared);
  EXPECT_EQ(FWResourceBuffer(kText, 128).GetData()[0], 'J');
  MacReleaseResource(shared);
  MacReleaseResource(shared);  // is gone by now
  EXPECT_EQ(MacResError(), kResNoSuchHandleOrType);
  EXPECT_EQ(TextOf(MacGetResource(kText, 128)), "Hello");

  // The file does not free again what was freed or moved behind its back.
  MacDisposeHandle(MacGetResource(kText, 128));
  const MacHandle moved = ResHandleResize(MacGetResource(kText, 129), 1 << 20);
  EXPECT_EQ(MacGetResource(kText, 129), moved);
}

TEST_F(Resources, FillABuffer) {
  Open(kSamples);
  const FWResourceBuffer text(kText, 129), missing(kText, 1);
  EXPECT_EQ(std::string(text.GetData(), text.GetData() + text.GetSize()), "World");
  EXPECT_EQ(missing.GetSize(), 0);
}

TEST_F(Resources, HandlesTellWhatFailed) {
  EXPECT_EQ(MacNewHandle(-1), nullptr);
  EXPECT_EQ(MacMemError(), kHandleNoMemory);
  const MacHandle handle = MacNewHandle(3);
  EXPECT_EQ(MacMemError(), 0);
  EXPECT_EQ(MacDisposeHandle(handle), 0);
  EXPECT_EQ(MacDisposeHandle(nullptr), kHandleDisposeNull);
  EXPECT_EQ(MacGetHandleSize(nullptr), 0);
  EXPECT_EQ(MacMemError(), kHandleSizeOfNull);
}

TEST_F(Resources, NoMoreThanTenFilesOpen) {
  const std::string fork = PackResourceFork(kSamples);
  for (int file = 1; file <= 10; ++file) EXPECT_EQ(Open(PackMacBinary("a", fork)), file);
  EXPECT_EQ(Open(PackMacBinary("a", fork)), 0);
  EXPECT_EQ(Open(AppleSingle(fork)), 0);
  EXPECT_EQ(MacCurResFile(), 10);
}

TEST_F(Resources, PluginFilesLieInTheirFolder) {
  const std::string file = PackMacBinary("a", PackResourceFork(kSamples));
  folder.Write("Zq Sockets/Own.rsrc", file);
  folder.Write("Other.rsrc", file);
  const std::filesystem::path before = std::filesystem::current_path();
  std::filesystem::current_path(folder.Path());
  EXPECT_EQ(ResFileOpenPlugin(69, TempPString("Own")), 1);
  EXPECT_EQ(ResFileOpenPlugin(69, TempPString("../Other")), 0);
  EXPECT_EQ(ResFileOpenPlugin(0, TempPString("Other.rsrc")), 2);
  std::filesystem::current_path(before);
}

TEST_F(Resources, AFileWithoutAnyOpens) {
  ASSERT_EQ(Open(std::vector<ResourceRecord>()), 1);
  EXPECT_EQ(MacCount1Types(), 0);
}

// Many types that share one list would fill the memory from a small file.
TEST_F(Resources, ListsThatOverlapAreRefused) {
  std::vector<ResourceRecord> resources;
  for (int16_t id = 0; id < 100; ++id) resources.push_back({kText, id, "", "x"});
  resources.push_back({kMenu, 0, "", "x"});
  std::string fork = PackResourceFork(resources);
  const size_t types = LoadBigEndian<uint32_t>(&fork[4]) + 30;
  fork.replace(types + 12, 4, fork, types + 4, 4);
  EXPECT_EQ(Open(PackMacBinary("a", fork)), 0);
}

TEST_F(Resources, DamagedFilesNeverLeadBeyondTheirEnd) {
  int openedCount = 0;
  const auto readAll = [&](const std::string& bytes) {
    const int16_t file = Open(bytes);
    if (file == 0) return;
    ++openedCount;
    for (int16_t i = 1; i <= MacCount1Types(); ++i) {
      const uint32_t type = MacGet1IndType(i);
      for (int16_t index = 1; index <= MacCount1Resources(type); ++index) {
        const MacHandle resource = MacGet1IndResource(type, index);
        ASSERT_TRUE(!resource || size_t(MacGetHandleSize(resource)) < bytes.size());
      }
    }
    ResFileGetNamed(kText, TempPString("Absent"));
    MacCloseResFile(file);
  };
  const std::string fork = PackResourceFork(kSamples);
  for (const std::string& whole : {PackMacBinary("a", fork), AppleSingle(fork)}) {
    for (size_t length = 0; length < whole.size(); ++length) readAll(whole.substr(0, length));
    for (size_t place = 0; place < whole.size(); ++place) {
      for (const int bits : {0x01, 0x80, 0xFF}) {
        std::string damaged = whole;
        damaged[place] = char(damaged[place] ^ bits);
        readAll(damaged);
      }
    }
  }
  EXPECT_GT(openedCount, 1000);  // most places are those of data
}
