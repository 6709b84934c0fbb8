#include "tests/slave/strips/strips_fixture.h"

namespace {

using StripStitching = StripsFixture;

TEST_F(StripStitching, OtherFormatsAreCopiedStripByStrip) {
  for (const char* name : {"a_1.tga", "b_0.tga", "a_0.tga", "a_0.img"}) folder.Write(name, name);
  folder.Write("joined/a_0.tga", "old");
  EXPECT_TRUE(Join({}));
  EXPECT_TRUE(Join({"a_1.tga", "b_0.tga", "a_0.tga", "a_0.img"}));
  for (const char* name : {"a_1.tga", "b_0.tga", "a_0.tga", "a_0.img"})
    EXPECT_EQ(folder.Read("joined/" + std::string(name)), name);

  target.folder = At("");  // where they lie already
  EXPECT_TRUE(Join({"a_0.tga", "a_1.tga"}));
  EXPECT_EQ(folder.Read("a_0.tga") + folder.Read("a_1.tga"), "a_0.tgaa_1.tga");
}

TEST_F(StripStitching, ImagesMustHaveAllStrips) {
  const std::pair<std::vector<std::string>, std::string> cases[] = {
      {{"img_0.psd", "img_2.psd"}, "Error stitching img.psd, strip 1 is missed"},
      {{"a_0.tga", "b.x_1.tga"}, "Error stitching b.x.tga, strip 0 is missed"},
      {{"img_0.tga", "img_1.tga", "img_1.tga"}, "Error stitching img.tga, strip 2 is missed"},
      {{"img_10.tga", "img_2.tga", "img_4294967296.tga"}, "Error stitching img.tga, strip 0 is missed"},
  };
  for (const auto& [names, message] : cases) {
    for (const std::string& name : names) folder.Write(name, "x");
    EXPECT_EQ(JoinOrWhyNot(names), message);
  }
}

TEST_F(StripStitching, StripsAreSortedByTheirNumbers) {
  StripGroup group = {At("img_10.psd")};
  const auto add = [&](const char* name) { return TarvUtils_II::AddToStripGroup(group, At(name)); };
  for (const char* name : {"img_9.psd", "img_-1.psd", "img_11.psd"}) EXPECT_TRUE(add(name)) << name;
  for (const char* name : {"img_1.PSD", "img_1.rpf", "im_1.psd", "img_x.psd", "img1.psd", "img_1x.psd"})
    EXPECT_FALSE(add(name)) << name;
  EXPECT_EQ(group, (StripGroup{At("img_-1.psd"), At("img_9.psd"), At("img_10.psd"), At("img_11.psd")}));
  group.clear();
  EXPECT_FALSE(add("img_0.psd"));
}

}  // namespace
