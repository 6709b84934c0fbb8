#include "engine/output/pictures/output_file.h"

#include <filesystem>

#include "common/four_char_code.h"

namespace engine {

// ---- Opening ----

bool OpenToAppend(FileSpec* file, const std::function<OldFile(FileSpec*)>& look) {
  if (errors.AbortFlag) return false;
  const bool isOfThisRun = !run.animation.outputs.insert(AnioPathHash(file)).second;
  if (run.animation.temporaryRender && !isOfThisRun) return false;
  if (!AnioOutputExists(file) || !AnioOpenReadWrite(file)) return false;
  const OldFile old = look(file);
  if (!errors.AbortFlag && old.content == OldFile::frames && BfioAttachWriteBuffer(file)) {
    AnioCut(file, old.end);
    BfioSeekWrite(file, old.end);
    return true;
  }
  AnioClose(file);
  if (!errors.AbortFlag && old.content == OldFile::foreign && isOfThisRun) {
    ReportMessage(FourCC("WRTI"), 9, TempPString("Frames of another kind lie in this file already: "), file);
  }
  return false;
}

bool MayCreatePicture(FileSpec* file, int64_t markPosition, std::string_view mark) {
  OpenToAppend(file, [=](FileSpec*) -> OldFile {
    std::string found(mark.size(), 0);
    const int64_t length = AnioGetFileLength(file);
    if (length >= markPosition + int64_t(mark.size())) {
      AnioReadAt(file, found.data(), found.size(), markPosition);
    }
    return {length == 0 || found == mark ? OldFile::nothing : OldFile::foreign};
  });
  return !errors.AbortFlag;
}

// ---- Closing ----

// The statistics show the animation's size.
void CloseOutputFile(FileSpec* file) {
  if (!run.animation.temporaryRender) run.animation.outputLength = BfioWriteLength(file);
  BfioCloseWrite(file);
}

void RemoveFrame(FileSpec* file, int64_t start) {
  if (start == 0) return;
  if (run.animation.temporaryRender) {
    AnioDelete(file);
  } else {
    std::error_code error;
    std::filesystem::resize_file(AnioGetPath(file), uintmax_t(start), error);
  }
}

}  // namespace engine
