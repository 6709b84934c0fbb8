#include "slave/master/job_frames.h"

#include <algorithm>
#include <optional>

#include "common/native_frame_header.h"
#include "slave/master/job_names.h"
#include "zavuv/file_stream.h"
#include "zavuv/typed_stream.h"

using namespace Zavuv;

static Jf_VerifyHooks verifyHooks;
void Jf_SetVerifyHooks(const Jf_VerifyHooks& hooks) { verifyHooks = hooks; }

// ---- Pictures ----

static bool IsEmpty(const Rect16& rect) { return rect.top >= rect.bottom || rect.left >= rect.right; }
static bool Contains(const Rect16& outer, const Rect16& inner) {
  return inner.top >= outer.top && inner.left >= outer.left && inner.bottom <= outer.bottom &&
         inner.right <= outer.right;
}

static bool IsSound(const ImageInfoRec& info) {
  constexpr uint8_t kDepths[] = {1, 2, 4, 8, 16, 24};
  return std::ranges::count(kDepths, info.depth) > 0 && info.colorKind <= 1 && info.runLengthCoded <= 1 &&
         (info.alphaBits == 0 || (info.alphaBits == 8 && info.depth == 24)) && !IsEmpty(info.imageRect) &&
         !IsEmpty(info.frameRect) && Contains(info.imageRect, info.frameRect) &&
         info.bodyLength <= INT32_MAX && info.paletteCount <= INT16_MAX &&
         (info.paletteCount == 0 || info.backgroundIndex < info.paletteCount);
}

bool Jf_IsValidImageFrame(Strm_Stream& stream) {
  uint8_t stored[sizeof(ImageInfoRec)];
  stream.Read(stored, sizeof stored);
  const ImageInfoRec info = DecodeImageInfo(stored);
  const uint64_t end = stream.GetPosition() + 3 * uint64_t(info.paletteCount) + info.bodyLength;
  if (!IsSound(info) || end > stream.GetSize()) return false;
  stream.SetPosition(end);
  return true;
}

bool Jf_IsValidImageFile(const FS_Path& file) try {
  Strm_FileStream stream(file, Strm_Mode::read, false);
  const uint16_t version = Strm_ReadUInt16(stream);
  const uint32_t frameCount = Strm_ReadUInt32(stream);
  if (version < 1 || version > 5 || frameCount > INT32_MAX) return false;
  for (uint32_t i = 0; i < frameCount; ++i)
    if (!Jf_IsValidImageFrame(stream)) return false;
  return true;
} catch (const Env_ExceptionX&) {
  return false;
}

// ---- Frames of a job ----

namespace {

class ListFramesAction : public FS_FileAction {
 public:
  ListFramesAction(std::string_view job, bool verify) : job(job), verify(verify) {}

  void Do(const FS_Path& file) override {
    const std::string_view name = file.GetLastName();
    if (!Jf_IsControlName(name)) return;
    const uint32_t frame = Jf_GetControlFrame(name);
    const FS_Path picture = Jf_GetFramePath(job, frame);
    bool isFinished = FS_FileExists(picture);
    if (isFinished && verify) {
      isFinished = Jf_IsValidImageFile(picture);
      verifyHooks.step();
    }
    frames.push_back({frame, isFinished});
  }

  std::vector<FrameState> frames;

 private:
  const std::string_view job;
  const bool verify;
};

class Verification {
 public:
  explicit Verification(std::string_view job) { verifyHooks.begin(job); }
  ~Verification() { verifyHooks.end(); }
  Verification(const Verification&) = delete;
};

}  // namespace

std::vector<FrameState> Jf_ListFrames(std::string_view job, bool verify, uint32_t* finishedCount) {
  const FS_Path controls = Jf_GetControlFolder(job);
  std::optional<Verification> verification;
  if (verify) verification.emplace(job);
  ListFramesAction list(job, verify);
  FS_ForEachFile(controls, list);
  if (finishedCount)
    *finishedCount = uint32_t(std::ranges::count(list.frames, true, &FrameState::isFinished));
  return std::move(list.frames);
}

CheckFramesAction::CheckFramesAction(std::vector<bool>* finished, uint32_t* finishedCount,
                                     uint32_t frameCount)
    : finished(*finished), finishedCount(*finishedCount) {
  finished->assign(frameCount, false);
  *finishedCount = 0;
}

void CheckFramesAction::Do(const FS_Path& file) {
  const std::string_view name = file.GetLastName();
  if (!Jf_IsFrameName(name) || !Jf_IsValidImageFile(file)) return;
  const uint32_t frame = Jf_GetFrameNumber(name);
  if (frame >= finished.size()) return;
  finished[frame] = true;
  ++finishedCount;
}

namespace {

struct FileCounter : FS_FileAction {
  void Do(const FS_Path&) override {
    ++count;
    verifyHooks.tick();
  }
  uint32_t count = 0;
};

}  // namespace

uint32_t Jf_CountFiles(const FS_Path& folder) {
  FileCounter counter;
  FS_ForEachFile(folder, counter);
  return counter.count;
}
