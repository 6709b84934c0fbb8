#pragma once

#include <filesystem>

#include "engine/runtime/buffered_file.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/run_state.h"

// What the writers of all formats know of the files of a frame.
namespace engine {

// A frame in fields is rendered twice. The rows of its first field wait in the field file, from which the
// second render takes them as it writes the whole picture. Temporary pictures are written whole at once, and
// so are effects, and what a job without an animation makes of finished pictures.
inline bool WritesFields() {
  return frame.settings.fieldRendering && !run.animation.temporaryRender && !frame.settings.effectOutput &&
         run.animation.fieldFile;
}
inline bool IsFirstField() { return WritesFields() && !frame.settings.secondField; }
inline bool IsSecondField() { return WritesFields() && frame.settings.secondField; }

// Whether a row of the picture belongs to this render.
inline bool IsRowOfField(int32_t row) {
  return !WritesFields() || (row % 2 != 0) != (frame.settings.secondField == frame.settings.oddField);
}

// The statistics show the animation's size.
inline void CloseOutputFile(FileSpec* file) {
  if (!run.animation.temporaryRender) run.animation.outputLength = BfioWriteLength(file);
  BfioCloseWrite(file);
}

// Takes back a failed frame that began at some place of its file: the first one of a new file is gone
// already. The run has its first error, and the file its old number of frames.
inline void RemoveFrame(FileSpec* file, int64_t start) {
  if (start == 0) return;
  if (run.animation.temporaryRender) {
    AnioDelete(file);
  } else {
    std::error_code error;
    std::filesystem::resize_file(AnioGetPath(file), uintmax_t(start), error);
  }
}

}  // namespace engine
