#include <gtest/gtest.h>

#include <filesystem>

#include "tests/pellix/host/files/plugin_folder.h"

namespace {

struct Streams : testing::Test {
  ~Streams() override {
    Zq_CloseStream(stream);
    Zq_DestroyFileRef(file);
  }
  void Open(int32_t mode) {
    Zq_CloseStream(stream);
    stream = Zq_OpenFileStream(file, mode);
  }

  const PluginFolder folder;
  ZqFile* const file = folder.File("cache");
  ZqStream* stream = nullptr;
};

TEST_F(Streams, HoldNumbersWithTheHighestByteFirst) {
  Open(kZqWrite);
  EXPECT_EQ(Zq_WriteUInt8(stream, 0x1FE), 0);
  EXPECT_EQ(Zq_WriteSInt16(stream, -2), 0);
  EXPECT_EQ(Zq_WriteUInt16(stream, 65534), 0);
  EXPECT_EQ(Zq_WriteSInt32(stream, -2), 0);
  EXPECT_EQ(Zq_WriteUInt32(stream, 258), 0);
  EXPECT_EQ(Zq_WriteFloat32(stream, 1.5f), 0);
  EXPECT_EQ(Zq_WriteFloat64(stream, -1.5), 0);
  Open(kZqRead);
  using namespace std::string_literals;
  EXPECT_EQ(folder.Read("cache"),
            "\xFE\xFF\xFE\xFF\xFE\xFF\xFF\xFF\xFE\0\0\x01\x02\x3F\xC0\0\0\xBF\xF8\0\0\0\0\0\0"s);

  uint8_t byte = 0;
  int16_t word = 0;
  uint16_t unsignedWord = 0;
  int32_t number = 0;
  uint32_t unsignedNumber = 0;
  float real = 0;
  double longReal = 0;
  EXPECT_EQ(Zq_ReadUInt8(stream, &byte), 0);
  EXPECT_EQ(Zq_ReadSInt16(stream, &word), 0);
  EXPECT_EQ(Zq_ReadUInt16(stream, &unsignedWord), 0);
  EXPECT_EQ(Zq_ReadSInt32(stream, &number), 0);
  EXPECT_EQ(Zq_ReadUInt32(stream, &unsignedNumber), 0);
  EXPECT_EQ(Zq_ReadFloat32(stream, &real), 0);
  EXPECT_EQ(Zq_ReadFloat64(stream, &longReal), 0);
  EXPECT_EQ(byte, 0xFE);
  EXPECT_EQ(word, -2);
  EXPECT_EQ(unsignedWord, 65534);
  EXPECT_EQ(number, -2);
  EXPECT_EQ(unsignedNumber, 258u);
  EXPECT_EQ(real, 1.5f);
  EXPECT_EQ(longReal, -1.5);
  EXPECT_EQ(Zq_ReadFloat64(stream, &longReal), -1);
  EXPECT_EQ(longReal, -1.5);
}

TEST_F(Streams, OpenInThreeWays) {
  for (const int32_t mode : {kZqRead, ZqStreamMode(-1), ZqStreamMode(3)}) {
    Open(mode);
    EXPECT_EQ(stream, nullptr);
    EXPECT_FALSE(folder.Has("cache"));
  }
  folder.Write("cache", "abcdef");
  Open(kZqReadWrite);
  int32_t count = 2;
  EXPECT_EQ(Zq_SetStreamPosition(stream, 2), 0);
  EXPECT_EQ(Zq_WriteStream(stream, "XY", &count), 0);
  EXPECT_EQ(count, 2);
  EXPECT_EQ(Zq_GetStreamPosition(stream), 4);
  EXPECT_EQ(Zq_GetStreamSize(stream), 6);
  char text[10];
  count = 10;
  EXPECT_EQ(Zq_ReadStream(stream, text, &count), -1);
  EXPECT_EQ(count, 0);
  count = 2;
  EXPECT_EQ(Zq_SetStreamPosition(stream, 4), 0);
  EXPECT_EQ(Zq_ReadStream(stream, text, &count), 0);
  EXPECT_EQ(std::string_view(text, 2), "ef");

  Open(kZqRead);
  EXPECT_EQ(Zq_WriteUInt8(stream, 1), -1);
  EXPECT_EQ(folder.Read("cache"), "abXYef");
  Open(kZqWrite);
  EXPECT_EQ(Zq_GetStreamSize(stream), 0);
}

TEST_F(Streams, RefuseWhatTheirNumbersCannotTell) {
  folder.Write("cache", "");
  std::filesystem::resize_file(folder / "cache", uint64_t{1} << 31);
  Open(kZqReadWrite);
  EXPECT_EQ(Zq_GetStreamSize(stream), -1);
  EXPECT_EQ(Zq_SetStreamPosition(stream, INT32_MAX), 0);
  EXPECT_EQ(Zq_GetStreamPosition(stream), INT32_MAX);
  EXPECT_EQ(Zq_WriteUInt8(stream, 1), 0);
  EXPECT_EQ(Zq_GetStreamPosition(stream), -1);
  EXPECT_EQ(Zq_SetStreamPosition(stream, -1), -1);
  for (const auto& transfer :
       {+[](ZqStream*to, void*bytes, int32_t*count) { return Zq_WriteStream(to, bytes, count); },
        +[](ZqStream*from, void*bytes, int32_t*count) { return Zq_ReadStream(from, bytes, count); }}) {
    char byte = 0;
    int32_t count = -1;
    EXPECT_EQ(transfer(stream, &byte, &count), -1);
    EXPECT_EQ(count, 0);
    EXPECT_EQ(transfer(stream, &byte, nullptr), -1);
    EXPECT_EQ(transfer(stream, nullptr, &count), -1);
    EXPECT_EQ(transfer(nullptr, &byte, &count), -1);
  }
}

template <class T>
void ExpectNoReadFromNull(ZqStream* stream, int32_t (*read)(ZqStream*, T*)) {
  T value = 7;
  EXPECT_EQ(read(nullptr, &value), -1);
  EXPECT_EQ(value, T(7));
  EXPECT_EQ(read(stream, nullptr), -1);
}

TEST_F(Streams, TakeNullForNothing) {
  EXPECT_EQ(Zq_OpenFileStream(nullptr, kZqWrite), nullptr);
  Zq_CloseStream(nullptr);
  EXPECT_EQ(Zq_SetStreamPosition(nullptr, 0), -1);
  EXPECT_EQ(Zq_GetStreamPosition(nullptr), -1);
  EXPECT_EQ(Zq_GetStreamSize(nullptr), -1);
  for (const auto write : {Zq_WriteUInt8, Zq_WriteUInt16, Zq_WriteUInt32}) EXPECT_EQ(write(nullptr, 1), -1);
  for (const auto write : {Zq_WriteSInt16, Zq_WriteSInt32}) EXPECT_EQ(write(nullptr, 1), -1);
  EXPECT_EQ(Zq_WriteFloat32(nullptr, 1), -1);
  EXPECT_EQ(Zq_WriteFloat64(nullptr, 1), -1);
  folder.Write("cache", "bytes enough");
  Open(kZqRead);
  ExpectNoReadFromNull(stream, Zq_ReadUInt8);
  ExpectNoReadFromNull(stream, Zq_ReadSInt16);
  ExpectNoReadFromNull(stream, Zq_ReadUInt16);
  ExpectNoReadFromNull(stream, Zq_ReadSInt32);
  ExpectNoReadFromNull(stream, Zq_ReadUInt32);
  ExpectNoReadFromNull(stream, Zq_ReadFloat32);
  ExpectNoReadFromNull(stream, Zq_ReadFloat64);
}

}  // namespace
