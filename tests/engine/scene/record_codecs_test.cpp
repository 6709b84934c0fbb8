#include "engine/scene/record_codecs.h"

#include <gtest/gtest.h>

#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using test_support::StoredBytes;

const uint8_t* Data(const std::string& bytes) { return reinterpret_cast<const uint8_t*>(bytes.data()); }

// Decodes the first bytes of a stored record over the defaults.
template <class Record, class... Compact>
Record Decoded(const std::string& bytes, size_t length, Compact... compact) {
  Record record;
  RecordReader in(Data(bytes), length);
  Decode(in, record, compact...);
  return record;
}

template <class Record, class... Compact>
size_t StoredSize(Compact... compact) {
  const std::string bytes(2000, '\0');
  Record record;
  RecordReader in(Data(bytes), bytes.size());
  Decode(in, record, compact...);
  return bytes.size() - in.BytesLeft();
}

TEST(RecordCodecs, RecordsHaveTheirStoredSizes) {
  EXPECT_EQ(StoredSize<GroupInfoRec>(false), 858u);
  EXPECT_EQ(StoredSize<GroupInfoRec>(true), 196u);
  EXPECT_EQ(StoredSize<GroupBlurRec>(false), 204u);
  EXPECT_EQ(StoredSize<GroupBlurRec>(true), 140u);
  EXPECT_EQ(StoredSize<OutlineRec>(), 28u);
  EXPECT_EQ(StoredSize<AttributeRec>(), 212u);
  EXPECT_EQ(StoredSize<MapRec>(), 988u);
  EXPECT_EQ(StoredSize<CompactMapRec>(), 256u);
}

TEST(RecordCodecs, GroupInfo) {
  StoredBytes stored;
  stored.Put(1u, 2u, 3u, -1.0f, -2.0f, -3.0f, 1.0f, 2.0f, 3.0f, 0x80000001u);
  stored.Raw("\xFF" + std::string(31, 'n')).Put(4u, uint16_t(5));
  for (int i = 0; i < 64; ++i) stored.Extended(i + 0.5L);
  stored.Put(6u, 7u, 8u);

  const GroupInfoRec info = Decoded<GroupInfoRec>(stored.bytes, stored.bytes.size(), false);
  EXPECT_EQ(info.box[5], 3);
  EXPECT_EQ(info.flags, 0x80000001u);
  EXPECT_EQ(info.name.length, 31) << "a longer one would read past the name";
  EXPECT_EQ(info.word76, 5);
  EXPECT_EQ(info.transform[3][2], 14.5);
  EXPECT_EQ(info.transform4[3][3], 63.5);
  EXPECT_EQ(info.descendantCount, 8u);

  // The box begins at byte 12, the first matrix at byte 78.
  const GroupInfoRec cutBox = Decoded<GroupInfoRec>(stored.bytes, 35, false);
  EXPECT_EQ(cutBox.reserved[2], 3u);
  EXPECT_EQ(cutBox.box[0], 0);
  EXPECT_EQ(cutBox.flags, 0x40000000u);
  const GroupInfoRec cutMatrix = Decoded<GroupInfoRec>(stored.bytes, 78 + 191, false);
  EXPECT_EQ(cutMatrix.word76, 5);
  EXPECT_EQ(cutMatrix.transform, Matrix4d());
}

TEST(RecordCodecs, NothingIsTakenBehindAFieldThatDoesNotFit) {
  StoredBytes stored;
  stored.Put(uint16_t(1)).Repeat(30, uint8_t(9));
  // Three bytes are left for the first colour; none may go to a smaller field behind it.
  const AttributeRec attributes = Decoded<AttributeRec>(stored.bytes, 5);
  EXPECT_EQ(attributes.flags, 1);
  EXPECT_EQ(attributes.surface, (ColorARGB{255, 255, 255, 255}));
  EXPECT_EQ(attributes.materialFlags, 0);
}

TEST(RecordCodecs, AttributesKeepTheirPlacesInMemory) {
  // Each byte tells its place in the file; the table gives the places in memory of the fields' first bytes.
  std::string bytes;
  for (int i = 0; i < 212; ++i) bytes += char(i);
  const AttributeRec attributes = Decoded<AttributeRec>(bytes, bytes.size());
  const auto* memory = reinterpret_cast<const uint8_t*>(&attributes);
  const struct {
    int inFile, inMemory, size;
    bool raw;
  } fields[] = {
      {0, 0, 2, false},    {2, 4, 4, true},      {10, 12, 4, true},   {14, 16, 4, false},
      {18, 20, 4, true},   {22, 24, 4, false},   {30, 32, 4, true},   {38, 40, 4, false},
      {46, 48, 4, true},   {50, 52, 4, false},   {78, 80, 2, false},  {80, 84, 4, true},
      {84, 88, 4, false},  {88, 92, 4, true},    {92, 96, 4, false},  {168, 172, 4, false},
      {172, 176, 4, true}, {176, 180, 4, false}, {196, 200, 4, true}, {208, 212, 4, false},
  };
  for (const auto& field : fields) {
    for (int i = 0; i < field.size; ++i) {
      const int source = field.inFile + (field.raw ? i : field.size - 1 - i);
      EXPECT_EQ(memory[field.inMemory + i], source) << "at " << field.inMemory;
    }
  }
}

TEST(RecordCodecs, Map) {
  StoredBytes stored;
  stored.Put(uint16_t(0x8001), uint16_t(2)).Raw(std::string(32, 'r')).Put(uint16_t(4));
  stored.Raw(std::string(32, 'r'));
  for (int i = 0; i < 16; ++i) stored.Extended(i);
  stored.Raw("\x04wood" + std::string(27, '\0'));
  stored.Put(int16_t(-1), int16_t(-2), int16_t(300), int16_t(400));
  for (int i = 0; i < 6; ++i) stored.Extended(i + 100);
  stored.Put(77u).Raw("\x04maps" + std::string(27, '\0')).Extended(-0.25L);
  for (int i = 0; i < 16; ++i) stored.Extended(i + 200);
  stored.Put(12u, 13u, 1.5f, uint16_t(14));
  for (int i = 0; i < 30; ++i) stored.Extended(i + 300);

  const MapRec map = Decoded<MapRec>(stored.bytes, stored.bytes.size());
  EXPECT_EQ(map.flags, 0x8001);
  EXPECT_EQ(map.projection, 4);
  EXPECT_EQ(map.transform[3][3], 15);
  EXPECT_EQ(std::string(map.fileName.text, map.fileName.length), "wood");
  EXPECT_EQ(map.crop.left, -2);
  EXPECT_EQ(map.crop.right, 400);
  EXPECT_EQ(map.scale.z, 105);
  EXPECT_EQ(map.fileReference, 77u);
  EXPECT_EQ(map.amount, -0.25);
  EXPECT_EQ(map.transform2[0][0], 200);
  EXPECT_EQ(map.filterSize, 1.5f);
  EXPECT_EQ(map.spans[4].scale.z, 329);
  EXPECT_EQ(Decoded<MapRec>(stored.bytes, 988 - 1).spans[4].scale.z, 1);
}

}  // namespace
}  // namespace engine
