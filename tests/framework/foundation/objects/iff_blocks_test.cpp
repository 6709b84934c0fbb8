#include "framework/foundation/objects/iff_blocks.h"

#include <gtest/gtest.h>

#include <array>
#include <functional>

#include "common/four_char_code.h"
#include "framework/foundation/streams/memory_stream.h"

using namespace std::string_literals;

namespace {

struct IFFBlocks : testing::Test {
  FWMemoryStream file{FWAccess::readWrite, FWByteOrder::big};
  IFFDispatcher dispatcher;

  std::string Written() const {
    return {reinterpret_cast<const char*>(file.GetData()),
            size_t(const_cast<FWMemoryStream&>(file).GetStreamSize())};
  }
  void Load(std::string_view bytes) {
    file.Resize(0);
    file.Write(bytes.data(), int64_t(bytes.size()));
    file.SetPosition(0);
  }
};

}  // namespace

TEST_F(IFFBlocks, WritesASwatchFileAndReadsItBack) {
  IFFWriteSignature(file, dispatcher, FourCC("SWCH"));
  IFFWriteVersion(file, dispatcher, 0x010000C1);
  dispatcher.BeginWriteBlock(file, FourCC("swch"));
  file.WriteUChar(1);
  IFFWriteString(file, dispatcher, FWStr<31>("Test"));
  file.WriteULong(2);
  const std::array<uint8_t, 6> colors{255, 128, 0, 1, 2, 3};
  file.Write(colors.data(), colors.size());
  dispatcher.EndWriteBlock(file, FourCC("swch"));

  EXPECT_EQ(Written(),
            "sgtr\0\0\0\4SWCH"
            "vers\0\0\0\4\1\0\0\xC1"
            "swch\0\0\0\x18\1"
            "strg\0\0\0\5\1Test"
            "\0\0\0\2\xFF\x80\0\1\2\3"s);

  file.SetPosition(0);
  uint32_t signature, version, type, size;
  IFFReadSignature(file, dispatcher, &signature);
  IFFReadVersion(file, dispatcher, &version);
  dispatcher.BeginReadBlock(file, &type, &size);
  EXPECT_EQ(signature, FourCC("SWCH"));
  EXPECT_EQ(version, 0x010000C1u);
  EXPECT_EQ(type, FourCC("swch"));
  EXPECT_EQ(file.ReadUChar(), 1);
  FWStr<3> name;
  IFFReadString(file, dispatcher, name);
  EXPECT_EQ(name, "Tes");  // all there is room for
  EXPECT_EQ(file.ReadULong(), 2u);
  std::array<uint8_t, 6> readColors;
  file.ReadBytes(readColors.data(), readColors.size());
  EXPECT_EQ(readColors, colors);
  dispatcher.EndReadBlock(file, type, size);
}

TEST_F(IFFBlocks, KeepsAFileOfEveryKindOfBlock) {
  const float triangle[9] = {1, 2, 3, 4, 5, 6, 7, 8, 9};
  const double matrix[16] = {0.1, 0, 0, 0, 0, -1e300};
  FWFilePath stored("Maps:Wood");
  stored.SetSeparator(':');
  IFFBeginForm(file, dispatcher, FourCC("TEST"));
  IFFWriteFileRef(file, dispatcher, stored);
  IFFWritePoints(file, dispatcher, triangle, 3);
  IFFWriteMatrixD(file, dispatcher, matrix);
  IFFWriteVersion(file, dispatcher, 7);
  IFFWriteString(file, dispatcher, "abcdef");
  IFFEndForm(file, dispatcher);

  file.SetPosition(0);
  uint32_t formSize, formType, type, size;
  IFFBeginReadForm(file, dispatcher, &formSize, &formType);
  EXPECT_EQ(formSize, file.GetStreamSize() - 8);
  EXPECT_EQ(formType, FourCC("TEST"));
  FWFilePath path;
  IFFReadFileRef(file, dispatcher, &path);
  EXPECT_EQ(path, "Maps/Wood");

  int32_t count = 0;
  const auto points = IFFReadNewPoints(file, dispatcher, &count);
  ASSERT_EQ(count, 3);
  EXPECT_TRUE(std::equal(triangle, triangle + 9, points.get()));
  double readMatrix[16];
  IFFReadMatrixD(file, dispatcher, readMatrix);
  EXPECT_TRUE(std::ranges::equal(matrix, readMatrix));

  IFFPeekBlockHeader(file, &type, &size);
  EXPECT_EQ(type, FourCC("vers"));
  dispatcher.BeginReadBlock(file, &type, &size);
  IFFSkipBlock(file, dispatcher, type, size);
  char start[4];
  IFFReadString(file, dispatcher, start, 3);
  EXPECT_STREQ(start, "abc");
  IFFEndReadForm(file, dispatcher, formSize);

  IFFBeginForm(file, dispatcher, FourCC("TEST"));  // no block is open, so it can write again
}

TEST_F(IFFBlocks, RefusesBlocksThatAreNotWhatTheySeem) {
  const auto readText = [&] {
    std::string text;
    IFFReadString(file, dispatcher, text);
  };
  const auto readStart = [&] {
    char text[4];
    IFFReadString(file, dispatcher, text, 3);
  };
  const auto readVersion = [&] {
    uint32_t version;
    IFFReadVersion(file, dispatcher, &version);
  };
  const auto readNewPoints = [&] {
    int32_t count;
    IFFReadNewPoints(file, dispatcher, &count);
  };
  const auto readOnePoint = [&] {
    float xyz[3];
    int32_t count = 1;
    IFFReadPoints(file, dispatcher, xyz, &count);
  };
  const auto skip = [&] {
    uint32_t type, size;
    dispatcher.BeginReadBlock(file, &type, &size);
    IFFSkipBlock(file, dispatcher, type, size);
  };
  const struct {
    std::string bytes;
    std::function<void()> read;
    IFFIOException expected;
  } cases[] = {
      {"vers\0\0\0\4\1abc"s, readText, IFFUnexpectedIFF()},
      {"strg\0\0\0\4\2abc"s, readText, IFFUnknownVersion()},
      {"strg\0\0\0\0\1abc"s, readText, IFFUnexpectedSize()},
      {"strg\0\0\0\0\1abc"s, readStart, IFFUnexpectedSize()},
      {"strg\0\0\0\5\1abc"s, readText, IFFUnexpectedSize()},
      {"strg\xFF\xFF\xFF\xFF\1abc"s, readText, IFFUnexpectedSize()},
      {"vers\0\0\0\x08\0\0\0\1\0\0\0\0"s, readVersion, IFFUnexpectedSize()},
      {"ptas\xFF\xFF\xFF\xFC\0\0\0\0"s, readNewPoints, IFFUnexpectedSize()},
      {"ptas\0\0\0\4\0\0\0\0"s, readNewPoints, IFFUnexpectedSize()},
      {"ptas\0\0\0\x18"s + std::string(24, 0), readOnePoint, IFFUnexpectedSize()},
      {"what\0\0\0\4abc"s, skip, IFFUnexpectedSize()},
  };
  for (const auto& [bytes, read, expected] : cases) {
    Load(bytes);
    try {
      read();
      ADD_FAILURE() << bytes;
    } catch (const FWException& exception) {
      EXPECT_STREQ(exception.GetMessage(), expected.GetMessage()) << bytes;
    }
    // Its block stays open, and only reading goes on.
    EXPECT_THROW(IFFWriteVersion(file, dispatcher, 1), IFFUnexpectedMode);
  }
}

TEST_F(IFFBlocks, ChecksThatBlocksAreBalanced) {
  EXPECT_THROW(dispatcher.EndWriteBlock(file, FourCC("aaaa")), IFFBlockNotOpen);
  EXPECT_THROW(dispatcher.EndReadBlock(file, FourCC("aaaa"), 0), IFFBlockNotOpen);
  dispatcher.BeginWriteBlock(file, FourCC("aaaa"));
  dispatcher.BeginWriteBlock(file, FourCC("bbbb"));
  uint32_t type, size;
  EXPECT_THROW(dispatcher.EndWriteBlock(file, FourCC("aaaa")), IFFUnexpectedIFF);
  EXPECT_THROW(dispatcher.BeginReadBlock(file, &type, &size), IFFUnexpectedMode);
  file.WriteLong(0);
  dispatcher.EndWriteBlock(file, FourCC("bbbb"));
  dispatcher.EndWriteBlock(file, FourCC("aaaa"));

  file.SetPosition(0);
  dispatcher.BeginReadBlock(file, &type, &size);
  file.ReadLong();
  EXPECT_THROW(dispatcher.EndReadBlock(file, type, size), IFFUnexpectedSize);
  file.SetPosition(file.GetStreamSize());
  dispatcher.EndReadBlock(file, type, size);
}

// ---- Objects ----

namespace {

struct Shape {
  virtual ~Shape() = default;
  int32_t size = 0;
};
struct Box : Shape {};
struct Ball : Shape {};

struct ShapeHandler : IFFInterface {
  explicit ShapeHandler(int& deleted) : deleted(deleted) {}
  ~ShapeHandler() override { ++deleted; }
  void Write(FWStream& stream, IFFDispatcher&, uint32_t, const void* object) override {
    stream.WriteLong(static_cast<const Shape*>(object)->size);
  }
  void* Read(FWStream& stream, IFFDispatcher& dispatcher, uint32_t blockType, uint32_t) override {
    auto shape = blockType == FourCC("box ") ? std::unique_ptr<Shape>(new Box) : std::make_unique<Ball>();
    shape->size = stream.ReadLong();
    if (shape->size < 0) dispatcher.BeginReadBlock(stream, &blockType, &blockType);  // and leaves it open
    return shape.release();
  }
  int& deleted;
};

}  // namespace

TEST_F(IFFBlocks, WriteAndReadObjectsByTheirClass) {
  int deleted = 0;
  {
    IFFDispatcher shapes;
    const auto handler = new ShapeHandler(deleted);
    handler->Register(shapes, typeid(Box), FourCC("box "));
    handler->Register(shapes, typeid(Ball), FourCC("ball"));
    EXPECT_THROW(handler->Register(shapes, typeid(Ball), FourCC("sphr")), IFFAlreadyRegisteredType);
    EXPECT_THROW(handler->Register(shapes, typeid(Shape), FourCC("ball")), IFFAlreadyRegisteredIFF);

    Ball ball;
    ball.size = 5;
    const Shape *const known = &ball, unknown;
    EXPECT_TRUE(shapes.IsRegistered(known));
    EXPECT_FALSE(shapes.IsRegistered(&unknown));
    EXPECT_THROW(shapes.WriteObject(file, &unknown), IFFCantFindType);
    shapes.WriteObject(file, known);
    EXPECT_EQ(Written(), "ball\0\0\0\4\0\0\0\5"s);

    file.SetPosition(0);
    const std::unique_ptr<Shape> read(static_cast<Shape*>(shapes.ReadObject(file)));
    EXPECT_TRUE(dynamic_cast<Ball*>(read.get()));
    EXPECT_EQ(read->size, 5);

    // A failure leaves the dispatcher idle, so that it can write.
    Load("cone\0\0\0\4\0\0\0\5"s);
    EXPECT_THROW(shapes.ReadObject(file), IFFCantFindIFF);
    shapes.WriteObject(file, known);
  }
  EXPECT_EQ(deleted, 1);

  const auto handler = new ShapeHandler(deleted);
  dispatcher.RegisterType(typeid(Box), FourCC("box "), handler);
  dispatcher.RemoveHandler(handler);
  EXPECT_EQ(deleted, 2);
  EXPECT_THROW(dispatcher.WriteObject(file, std::make_unique<Box>().get()), IFFCantFindType);
}

// ---- Damaged files ----

static void ReadWholeFile(FWStream& file) {
  IFFDispatcher dispatcher;
  uint32_t size, formType;
  IFFBeginReadForm(file, dispatcher, &size, &formType);
  FWFilePath path;
  IFFReadFileRef(file, dispatcher, &path);
  int32_t count = 2;
  float xyz[6];
  IFFReadPoints(file, dispatcher, xyz, &count);
  IFFReadNewPointsD(file, dispatcher, &count);
  char text[5];
  IFFReadString(file, dispatcher, text, 4);
  uint32_t type, rest;
  dispatcher.BeginReadBlock(file, &type, &rest);
  IFFSkipBlock(file, dispatcher, type, rest);
  IFFEndReadForm(file, dispatcher, size);
}

TEST_F(IFFBlocks, EndWithAnExceptionWhereTheFileIsDamaged) {
  const double points[6] = {1, 2, 3, 4, 5, 6};
  const float points4[6] = {};
  IFFBeginForm(file, dispatcher, FourCC("TEST"));
  IFFWriteFileRef(file, dispatcher, "a/b");
  IFFWritePoints(file, dispatcher, points4, 2);
  IFFWritePointsD(file, dispatcher, points, 2);
  IFFWriteString(file, dispatcher, "abcdef");
  IFFWriteVersion(file, dispatcher, 1);
  IFFEndForm(file, dispatcher);
  const std::string whole = Written();
  file.SetPosition(0);
  ReadWholeFile(file);

  for (size_t length = 0; length < whole.size(); ++length) {
    Load(whole.substr(0, length));
    EXPECT_THROW(ReadWholeFile(file), FWException) << length;
  }
  int refused = 0;
  for (size_t bit = 0; bit < 8 * whole.size(); ++bit) {
    std::string damaged = whole;
    damaged[bit / 8] = char(damaged[bit / 8] ^ 1 << bit % 8);
    Load(damaged);
    try {
      ReadWholeFile(file);
    } catch (const FWException&) {
      ++refused;
    }
  }
  // Every bit of seven sizes, of the types but that of the skipped block, and of three versions.
  EXPECT_EQ(refused, 8 * (7 * 4 + 6 * 4 + 3));
}
