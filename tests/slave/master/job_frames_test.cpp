#include "slave/master/job_frames.h"

#include <gtest/gtest.h>

#include <functional>

#include "common/byte_writer.h"
#include "common/native_frame_header.h"
#include "tests/support/job_store.h"

namespace {

const std::string kJob = "Shot120240131235959";

ImageInfoRec SoundInfo() {
  return {.imageRect = {0, 0, 20, 30},
          .depth = 8,
          .colorKind = 1,
          .frameRect = {5, 5, 20, 30},
          .bodyLength = 100,
          .paletteCount = 256,
          .backgroundIndex = 255};
}

std::string PictureFile(uint16_t version, uint32_t count, const ImageInfoRec& info = SoundInfo()) {
  ByteWriter out;
  out.Add(version, count);
  for (uint32_t i = 0; i < count && i < 3; ++i) {
    out.AddText(EncodeImageInfo(info));
    out.AddText(std::string(3u * info.paletteCount + info.bodyLength % 1000, 'x'));
  }
  return out.Content();
}

class JobFrames : public testing::Test {
 protected:
  bool IsValid(const std::string& bytes) const {
    store.Write(Jf_GetFramePath(kJob, 0), bytes);
    return Jf_IsValidImageFile(Jf_GetFramePath(kJob, 0));
  }

  const test_support::JobStore store;
};

TEST_F(JobFrames, OnlyWholePicturesAreValid) {
  const std::string sound = PictureFile(5, 2);
  EXPECT_TRUE(IsValid(sound));
  EXPECT_TRUE(IsValid(PictureFile(1, 1)));
  EXPECT_TRUE(IsValid(PictureFile(5, 0)));
  for (const size_t length : {0, 5, 6, 20, 37, 500, int(sound.size()) - 1})
    EXPECT_FALSE(IsValid(sound.substr(0, length))) << length;
  EXPECT_FALSE(IsValid(PictureFile(0, 1)));
  EXPECT_FALSE(IsValid(PictureFile(6, 1)));
  EXPECT_FALSE(IsValid(PictureFile(5, 0x80000000)));
  EXPECT_FALSE(Jf_IsValidImageFile(Jf_GetFramePath(kJob, 1)));
}

TEST_F(JobFrames, OnlySoundHeadersAreValid) {
  struct Case {
    const char* what;
    bool isValid;
    std::function<void(ImageInfoRec&)> change;
  } const cases[] = {
      {"colours", true, [](auto& info) { info.depth = 24; }},
      {"alpha", true, [](auto& info) { info.depth = 24, info.alphaBits = 8; }},
      {"alpha of 16 bits", false, [](auto& info) { info.depth = 16, info.alphaBits = 8; }},
      {"other alpha", false, [](auto& info) { info.depth = 24, info.alphaBits = 1; }},
      {"depths", false, [](auto& info) { info.depth = 32, info.colorKind = 2; }},
      {"other kind", false, [](auto& info) { info.colorKind = 2; }},
      {"other depth", false, [](auto& info) { info.depth = 3; }},
      {"other coding", false, [](auto& info) { info.runLengthCoded = 2; }},
      {"no picture", false, [](auto& info) { info.imageRect.right = 0; }},
      {"no pixels", false, [](auto& info) { info.frameRect.top = 20; }},
      {"pixels below the picture", false, [](auto& info) { info.frameRect.bottom = 21; }},
      {"pixels left of the picture", false, [](auto& info) { info.frameRect.left = -1; }},
      {"background beyond the palette", false, [](auto& info) { info.backgroundIndex = 256; }},
      {"background without a palette", true, [](auto& info) { info.paletteCount = 0; }},
      {"longer than the file", false, [](auto& info) { info.bodyLength = 1100; }},
      {"negative length", false, [](auto& info) { info.bodyLength = 0xFFFFFFFF; }},
  };
  for (const auto& [what, isValid, change] : cases) {
    ImageInfoRec info = SoundInfo();
    change(info);
    EXPECT_EQ(IsValid(PictureFile(5, 1, info)), isValid) << what;
  }
}

std::string calls;

TEST_F(JobFrames, AreFinishedWithTheirPicture) {
  for (const uint32_t frame : {1, 2, 3}) store.Write(Jf_GetControlPath(kJob, frame), "scene");
  store.Write(Jf_GetFramePath(kJob, 2), PictureFile(5, 1));
  store.Write(Jf_GetFramePath(kJob, 3), PictureFile(5, 1).substr(0, 900));
  const auto list = [](bool verify) {
    uint32_t count = 99;
    std::string text;
    for (const auto& [frame, isFinished] : Jf_ListFrames(kJob, verify, &count))
      text += std::to_string(frame) + (isFinished ? "+ " : "- ");
    return text + std::to_string(count);
  };
  EXPECT_EQ(list(false), "1- 2+ 3+ 2");
  Jf_SetVerifyHooks({.begin = [](std::string_view job) { calls = job; },
                     .tick = [] { calls += " tick"; },
                     .step = [] { calls += " step"; },
                     .end = [] { calls += " end"; }});
  EXPECT_EQ(list(true), "1- 2+ 3- 1");
  EXPECT_EQ(calls, kJob + " step step end");
  EXPECT_EQ(Jf_CountFiles(Jf_GetOutputFolder(kJob)), 2u);
  EXPECT_EQ(calls, kJob + " step step end tick tick");
  Jf_SetVerifyHooks({});

  std::vector<bool> finished;
  uint32_t count = 99;
  store.Write(Jf_GetFramePath(kJob, 4), PictureFile(5, 1));
  CheckFramesAction check(&finished, &count, 4);
  FS_ForEachFile(Jf_GetOutputFolder(kJob), check);
  EXPECT_EQ(finished, (std::vector{false, false, true, false}));
  EXPECT_EQ(count, 1u);
}

}  // namespace
