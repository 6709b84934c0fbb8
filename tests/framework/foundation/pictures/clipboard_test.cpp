#include "framework/foundation/pictures/clipboard.h"

#include <gtest/gtest.h>

namespace {

struct Note : FWClipboardData {
  explicit Note(int& deleted) : deleted(deleted) {}
  ~Note() override { ++deleted; }
  int& deleted;
};
struct LongNote : Note {
  using Note::Note;
};

TEST(Clipboard, HoldsOneObjectOfEachClass) {
  int deleted = 0;
  FWClipboard clipboard;
  clipboard.PutData(std::make_unique<Note>(deleted));
  clipboard.PutData(std::make_unique<LongNote>(deleted));
  EXPECT_EQ(deleted, 0);

  auto second = std::make_unique<Note>(deleted);
  const Note* held = second.get();
  clipboard.PutData(std::move(second));
  EXPECT_EQ(deleted, 1);
  EXPECT_EQ(clipboard.GetData(typeid(Note)), held);
  EXPECT_TRUE(clipboard.HasData(typeid(LongNote)));
  EXPECT_FALSE(clipboard.HasData(typeid(FWClipboardData)));

  clipboard.Clear();
  EXPECT_EQ(deleted, 3);
  EXPECT_FALSE(clipboard.HasData(typeid(Note)));
}

TEST(Clipboard, CopiesPicturesAsTheyShow) {
  ImageBuffer image(FWRect(5, 5, 7, 6)), other(image.GetBounds());
  other.Row<uint32_t>(0)[0] = 0xFF000001;  // its second pixel is transparent
  other.MakeAlphaMask();
  image.Fill(FWColor(255, 1, 2, 3));
  image.CopyMaskFrom(other);

  const FWClipboardImage copy(image);
  image.Fill(FWColor());
  EXPECT_EQ(copy.GetImage().GetBounds(), image.GetBounds());
  EXPECT_EQ(copy.GetImage().Row<uint32_t>(0)[0], 0xFF010203u);
  EXPECT_EQ(copy.GetImage().Row<uint32_t>(0)[1], 0u);
}

}  // namespace
