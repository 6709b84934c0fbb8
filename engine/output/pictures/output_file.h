#pragma once

#include <functional>
#include <string_view>

#include "engine/runtime/buffered_file.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/run_state.h"

// What the writers of all formats know of the files of a frame.
namespace engine {

// ---- Fields ----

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

// ---- Opening ----

// What a format makes of a file that lies where a frame is to go.
struct OldFile {
  enum Content {
    nothing,  // that must stay
    frames,   // of the same kind, which the new one follows
    foreign,
  };
  Content content = nothing;
  int64_t end = 0;  // where the new frame goes, in place of all that may follow
};

// Opens a file that the frame can be added to. Otherwise the answer is false, and the format creates a file
// in place of what lies there, if anything: but the run stops before a frame wipes out those of another kind
// that it has written itself. Where a format refuses more than that, its `look` reports it. What an earlier
// run has left of temporary pictures gives way, as this one makes them all again.
bool OpenToAppend(FileSpec* file, const std::function<OldFile(FileSpec*)>& look);

// The same for formats of one picture, which has such a mark there. It gives way to the next one.
bool MayCreatePicture(FileSpec* file, int64_t markPosition, std::string_view mark);

// ---- Closing ----

void CloseOutputFile(FileSpec* file);

// Takes back a failed frame that began at some place of its file: the first one of a new file is gone
// already. The run has its first error, and the file its old number of frames.
void RemoveFrame(FileSpec* file, int64_t start);

}  // namespace engine
