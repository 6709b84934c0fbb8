#include "engine/scene/sized_records.h"

#include <gtest/gtest.h>

#include "common/four_char_code.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "tests/support/stored_bytes.h"
#include "tests/support/temporary_folder.h"

namespace engine {
namespace {

using test_support::StoredBytes;

// A file of a data pool and, behind it, a stream. Each test runs with the pool in memory and in the file.
class SizedRecords : public testing::TestWithParam<bool> {
 protected:
  void SetUp() override {
    ResetErrorState();
    InitHeaps(64 << 20);
    control = {};
  }

  void TearDown() override {
    CtrlReleaseDataPool();
    if (control.file) {
      BfioCloseRead(control.file);
      AnioFreeFileSpec(control.file);
    }
    control = {};
    run = {};
    FreeAllHeaps();
    ResetErrorState();
  }

  void Open(const StoredBytes& pool, const StoredBytes& stream) {
    const std::string path = folder.Write("scene.pxq", "head" + pool.bytes + stream.bytes);
    ASSERT_TRUE(AnioSpecFromPath(path.c_str(), &control.file));
    ASSERT_TRUE(BfioOpenRead(control.file));
    control.poolOffset = 4;
    control.poolSize = pool.bytes.size();
    if (GetParam()) {
      run.settings.blockSize = 7;
      CtrlLoadDataPool();
      ASSERT_EQ(control.pool != nullptr, control.poolSize > 0);
    }
    BfioSeek(control.file, control.poolOffset + int64_t(control.poolSize));
  }

  void ExpectError(uint32_t tag, int32_t number) {
    EXPECT_TRUE(errors.AbortFlag);
    EXPECT_EQ(errors.moduleTag, tag);
    EXPECT_EQ(errors.number, number);
  }

  test_support::TemporaryFolder folder;
};
INSTANTIATE_TEST_SUITE_P(Pool, SizedRecords, testing::Bool(),
                         [](const auto& info) { return info.param ? "InMemory" : "InFile"; });

constexpr uint32_t kNext = 0x12345678;  // follows a record, to see where it ended

StoredBytes Outline(float width) { return StoredBytes().Put(1u).Raw("\x01\x02\x03\x04").Put(width); }

TEST_P(SizedRecords, StandInPlaceOrInThePool) {
  StoredBytes pool, stream;
  pool.Put(99u, 12).Raw(Outline(2).bytes).Put(88u);
  stream.Put(12).Raw(Outline(3).bytes);
  stream.Put(-4);
  stream.Put(0);
  stream.Put(28 + 5).Raw(Outline(4).bytes).Repeat(16 + 5, uint8_t(7));  // longer than what is known
  stream.Put(kNext);
  Open(pool, stream);

  const struct {
    int32_t length;
    float width, width2;
  } expected[] = {{12, 3, 1}, {12, 2, 1}, {0, 1, 1}, {33, 4, LoadBigEndian<float>("\7\7\7\7")}};
  for (const auto& record : expected) {
    OutlineRec outline;
    EXPECT_EQ(GrprReadSizedRecord(outline), record.length);
    EXPECT_EQ(outline.line[0].width, record.width);
    EXPECT_EQ(outline.line[1].width, record.width2);
  }
  EXPECT_EQ(BfioReadLong(control.file), kNext);
  EXPECT_FALSE(errors.AbortFlag);
}

TEST_P(SizedRecords, NeverReachBeyondThePool) {
  const int32_t pastPool = GetParam() ? 2 : 3;
  const struct {
    int32_t reference, length, number;
  } cases[] = {
      {-8, 0, 1},        {INT32_MIN, 0, 1},         {-5, 0, pastPool},  // the length itself reaches beyond
      {-4, 1, pastPool}, {-4, INT32_MAX, pastPool}, {-4, -1, pastPool},
  };
  for (const auto& record : cases) {
    SCOPED_TRACE(testing::Message() << record.reference << " " << record.length);
    Open(StoredBytes().Put(0, record.length), StoredBytes().Put(record.reference, 0));
    OutlineRec outline;
    EXPECT_EQ(GrprReadSizedRecord(outline), 0);
    ExpectError(FourCC("GRPR"), record.number);
    TearDown();
    SetUp();
  }
}

TEST_P(SizedRecords, LongerThanTheFileMakeNoRoom) {
  Open({}, StoredBytes().Put(INT32_MAX, 1u, 2u));
  const DataBlock block = GrprReadDataBlock(FourCC("TEST"), 1);
  EXPECT_EQ(block.bytes, nullptr);
  EXPECT_EQ(block.size, 0u);
  ExpectError(FourCC("BFIO"), 3);
}

TEST_P(SizedRecords, OfAnyLengthComeInNewMemory) {
  StoredBytes pool, stream;
  pool.Put(0u, 45).Put(0.5f, 0.25f, 3u, 1000u, 2000u).Put(1.0f, 2.0f, 4u, 5u, 6u).Raw("extra");
  stream.Put(5).Raw("bytes").Put(-4, -4, kNext);
  Open(pool, stream);

  const DataBlock inPlace = GrprReadDataBlock(FourCC("TEST"), 1);
  EXPECT_EQ(std::string(reinterpret_cast<char*>(inPlace.bytes), inPlace.size), "bytes");
  const DataBlock pooled = GrprReadDataBlock(FourCC("TEST"), 1);
  ASSERT_EQ(pooled.size, 45u);
  EXPECT_EQ(std::string(reinterpret_cast<char*>(pooled.bytes) + 40, 5), "extra");
  const MorphList morphs = GrprReadMorphList(FourCC("TEST"), 2);
  ASSERT_EQ(morphs.count, 2);
  EXPECT_EQ(morphs.targets[0].motionWeight, 0.25f);
  EXPECT_EQ(morphs.targets[1].normalOffset, 6u);
  EXPECT_EQ(BfioReadLong(control.file), kNext);
}

TEST_P(SizedRecords, ShadersBringTheirParametersWhole) {
  const auto shader = [](uint32_t parameterSize) {
    return StoredBytes().Repeat(16, 2.0f).Put(3u, 4u, 0.5f, 0.25f, parameterSize).Raw("parameter").bytes;
  };
  StoredBytes pool, stream;
  pool.Put(0u, 93).Raw(shader(9));
  stream.Put(-4);
  stream.Put(93).Raw(shader(10));
  stream.Put(80).Raw(shader(9).substr(0, 80)).Put(kNext);
  Open(pool, stream);

  ShaderHeaderRec whole, tooLong, cut;
  GrprReadSizedRecord(whole);
  EXPECT_EQ(whole.transform[15], 2);
  EXPECT_EQ(whole.bumpScale, 0.25f);
  ASSERT_TRUE(whole.parameters);
  EXPECT_EQ(std::string(reinterpret_cast<char*>(whole.parameters), whole.parameterSize), "parameter");
  GrprReadSizedRecord(tooLong);
  EXPECT_EQ(tooLong.parameters, nullptr);
  GrprReadSizedRecord(cut);
  EXPECT_EQ(cut.parameters, nullptr);
  EXPECT_EQ(BfioReadLong(control.file), kNext);
  EXPECT_FALSE(errors.AbortFlag);
}

TEST_P(SizedRecords, TransformsMayLeaveOutTheMotion) {
  StoredBytes pool, stream;
  pool.Put(256);
  for (int i = 0; i < 32; ++i) pool.Put(double(i));
  stream.Put(128).Repeat(16, 5.0).Put(0, kNext);
  Open(pool, stream);

  // A camera's record is named by its place in the pool, which may be 0.
  TransformPairRec camera, still, none;
  RecordReader in = OpenPooledRecord(0);
  Decode(in, camera);
  EXPECT_EQ(camera.transform[3][2], 14);
  EXPECT_EQ(camera.motionTransform[0][1], 17);
  GrprReadSizedRecord(still);
  EXPECT_EQ(still.transform[1][1], 5);
  EXPECT_EQ(still.motionTransform, still.transform);
  GrprReadSizedRecord(none);
  EXPECT_EQ(none.transform, Matrix4d());
  EXPECT_EQ(none.motionTransform, Matrix4d());
  EXPECT_EQ(BfioReadLong(control.file), kNext);
}

template <class Record, class... Compact>
static void ExpectRefused(const char* what, Compact... compact) {
  SCOPED_TRACE(what);
  Record record;
  BfioSeek(control.file, 4);
  GrprReadSizedRecord(record, compact...);
  EXPECT_TRUE(errors.AbortFlag);
  EXPECT_EQ(errors.moduleTag, FourCC("GRPR"));
  EXPECT_EQ(errors.number, 2);
  ResetErrorState();
}

TEST_P(SizedRecords, MatricesAreMadeOfNumbers) {
  constexpr uint32_t kSize = 400;
  Open({}, StoredBytes().Put(kSize).Raw(std::string(kSize, '\xFF')));  // no numbers, wherever one begins
  ExpectRefused<TransformPairRec>("of a camera or a light");
  for (const bool compact : {false, true}) {
    ExpectRefused<GroupInfoRec>("of a group", compact);
    ExpectRefused<GroupBlurRec>("of its motion", compact);
  }
  ExpectRefused<MapRec>("of a map");
  ExpectRefused<CompactMapRec>("of a short map");
}

TEST_P(SizedRecords, SingleValuesOfAnyFile) {
  StoredBytes stream;
  stream.Put(uint16_t(5), 70000u);
  stream.Put(1.5f).Put(int16_t(-1), int16_t(2), int16_t(3), int16_t(4)).Put(uint8_t(24), uint8_t(0));
  stream.Put(int16_t(5), int16_t(6), int16_t(7), int16_t(8)).Put(uint8_t(1), uint8_t(8));
  stream.Put(100000u, uint16_t(1), uint16_t(9));
  Open({}, stream);

  const ShortLong header = ReadShortLong(control.file);
  EXPECT_EQ(header.first, 5);
  EXPECT_EQ(header.second, 70000u);
  const ImageInfoRec image = ReadImageInfo(control.file);
  EXPECT_EQ(image.imageRect.top, -1);
  EXPECT_EQ(image.frameRect.right, 8);
  EXPECT_EQ(image.alphaBits, 8);
  EXPECT_EQ(image.bodyLength, 100000u);
  EXPECT_EQ(image.backgroundIndex, 9);

  Matrix4d matrix;
  matrix[3][1] = -2.5;
  FileSpec* file = nullptr;
  AnioSpecFromPath((folder / "matrix").c_str(), &file);
  ASSERT_TRUE(BfioCreateWrite(file));
  WriteMatrix4d(file, matrix);
  BfioCloseWrite(file);
  ASSERT_TRUE(BfioOpenRead(file));
  EXPECT_EQ(ReadMatrix4d(file), matrix);
  BfioCloseRead(file);
  AnioFreeFileSpec(file);
}

}  // namespace
}  // namespace engine
