#include <gtest/gtest.h>

#include <climits>

#include "common/four_char_code.h"
#include "framework/application/events/input.h"
#include "pellix/host/calls.h"
#include "pellix/host/files/resource_file.h"
#include "tests/support/opened_resources.h"
#include "tests/support/scripted_application.h"

namespace {

constexpr uint32_t kArgb = FourCC("argb");

struct ZqImages : testing::Test {
  test_support::ScriptedApplication application;
};

std::string OnePixel(char grey) { return std::string("\0\0\0\1\0\0\0\1\0\xFF", 10) + std::string(3, grey); }

TEST_F(ZqImages, OfResourcesComeFromTheGivenFile) {
  constexpr int32_t kCheckMark = 5008;  // of the program's own controls
  constexpr int32_t kDamaged = 128;
  const test_support::OpenedResources lower(
      {{kArgb, kCheckMark, "", OnePixel('\x11')}, {kArgb, kDamaged, "", std::string(40, '\0')}});
  Zq_ResourceFile lowerFile{MacCurResFile()};
  const test_support::OpenedResources upper({{kArgb, kCheckMark, "", OnePixel('\x22')}});
  Zq_ResourceFile upperFile{MacCurResFile()};

  const auto make = [](Zq_ResourceFile& file, uint32_t kind, int32_t id) {
    return Zq_MakeDiskImage(HandleOf<ZqResourceFile>(&file), kind, id);
  };
  ZqDiskImage *const dark = make(lowerFile, kArgb, kCheckMark),
                     *const light = make(upperFile, kArgb, kCheckMark),
                     *const again = make(lowerFile, kArgb, kCheckMark);
  ASSERT_TRUE(dark && light && again);
  const auto firstByte = [](ZqDiskImage* image) {
    return *static_cast<uint8_t*>(Zq_GetBufferBaseAddress(Zq_GetDiskImageBuffer(image)));
  };
  EXPECT_EQ(firstByte(light), 0x22);
  EXPECT_NE(again, dark);
  EXPECT_EQ(Zq_GetDiskImageBuffer(again), Zq_GetDiskImageBuffer(dark));
  Zq_DestroyDiskImage(dark);
  EXPECT_EQ(firstByte(again), 0x11);
  EXPECT_EQ(MacCurResFile(), upperFile.number);

  EXPECT_EQ(make(lowerFile, kArgb, 4711), nullptr);
  EXPECT_EQ(make(lowerFile, kArgb, kDamaged), nullptr);
  EXPECT_EQ(make(lowerFile, kArgb, kCheckMark + 0x10000), nullptr);
  EXPECT_EQ(Zq_MakeDiskImage(nullptr, kArgb, kCheckMark), nullptr);
  for (ZqDiskImage* const image : {light, again}) Zq_DestroyDiskImage(image);
  Zq_DestroyDiskImage(nullptr);
  EXPECT_EQ(Zq_GetDiskImageBuffer(nullptr), nullptr);
}

TEST_F(ZqImages, HaveTheWantedBoundsOrAreNull) {
  const ZqRect sound[] = {{0, 0, 1, 1}, {-7, 12, 6, 20}, {-32768, -1, 32767, 1}};
  for (const ZqRect& bounds : sound) {
    ZqImage* const image = Zq_MakeImageBuffer(&bounds);
    ASSERT_TRUE(image);
    ZqRect out;
    Zq_GetBufferBounds(image, &out);
    EXPECT_TRUE(Zq_AreRectsEqual(&out, &bounds));
    EXPECT_EQ(Zq_GetBufferRowBytes(image), 4 * Zq_GetRectWidth(&bounds));
    Zq_GetBufferBounds(image, nullptr);
    Zq_DestroyImageBuffer(image);
  }
  const ZqRect unsound[] = {{0, 0, 0, 9},     {9, 0, 3, 9},         {0, 0, 65546, 10},
                            {0, 0, 32768, 1}, {0, 0, 32767, 32767}, {INT_MIN, INT_MIN, INT_MAX, INT_MAX}};
  for (const ZqRect& bounds : unsound) EXPECT_EQ(Zq_MakeImageBuffer(&bounds), nullptr) << bounds.right;
  EXPECT_EQ(Zq_MakeImageBuffer(nullptr), nullptr);
  EXPECT_EQ(Zq_GetBufferRowBytes(nullptr), 0);
  EXPECT_EQ(Zq_GetBufferBaseAddress(nullptr), nullptr);
  Zq_DestroyImageBuffer(nullptr);
}

// ---- Cursors and colours ----

TEST_F(ZqImages, CursorsAreThoseOfTheResources) {
  ZqCursor* const cursor = Zq_MakeCursor(1000);
  EXPECT_NE(cursor, nullptr);
  EXPECT_EQ(Zq_MakeCursor(1000 + 0x10000), nullptr);
  EXPECT_EQ(Zq_MakeCursor(999), nullptr);
  Zq_SetCursor(cursor);
  Zq_DestroyCursor(cursor);
  Zq_DestroyCursor(nullptr);
  FWSetCursor(kFWTextCursor);
  Zq_SetCursor(nullptr);
  EXPECT_EQ(application.side->cursor, desktop::StandardCursor::arrow);
}

TEST_F(ZqImages, ColoursChangeOnlyWhenThePersonAccepts) {
  using desktop::keys::kEscape, desktop::keys::kReturn;
  const ZqRGB color{200, 101, 0};
  ZqRGB out{1, 2, 3};
  uint8_t alpha = 4;
  application.side->Stroke(kEscape, "\x1B");
  EXPECT_EQ(Zq_PickColorWithAlpha("Sky", &color, 77, &out, &alpha), 0);
  EXPECT_EQ(out.red, 1);
  EXPECT_EQ(alpha, 4);

  application.side->Stroke(kReturn, "\r");
  EXPECT_EQ(Zq_PickColor(nullptr, &color, &out), 1);
  EXPECT_EQ(FWRGBTriple(out.red, out.green, out.blue), FWRGBTriple(200, 101, 0));
  application.side->Stroke(kReturn, "\r");
  EXPECT_EQ(Zq_PickColorWithAlpha("Sky", &color, 0x100 + 77, &out, &alpha), 1);
  EXPECT_EQ(alpha, 77);

  EXPECT_EQ(Zq_PickColor("Sky", nullptr, &out), 0);
  EXPECT_EQ(Zq_PickColor("Sky", &color, nullptr), 0);
  EXPECT_EQ(Zq_PickColorWithAlpha("Sky", &color, 0, &out, nullptr), 0);
}

TEST_F(ZqImages, TheScreenIsTheInsideOfTheFrame) {
  ZqRect bounds{};
  Zq_GetMonitorBounds(&bounds);
  EXPECT_EQ(Zq_GetRectWidth(&bounds), 800);
  EXPECT_EQ(Zq_GetRectHeight(&bounds), 600);
  Zq_GetMonitorBounds(nullptr);
}

TEST(ZqQuickTime, IsNotThere) {
  ImageBuffer image;
  void* world = nullptr;
  EXPECT_EQ(Zq_ImageBufferToGWorld(HandleOf<ZqImage>(&image), &world), -2);
  EXPECT_EQ(Zq_ImageBufferToGWorld(nullptr, &world), -1);
  EXPECT_EQ(Zq_DialogToWindowPtr(nullptr, nullptr), -1);
  EXPECT_EQ(Zq_FileRefToFSSpec(nullptr, nullptr), -1);
}

}  // namespace
