#include "common/four_char_code.h"
#include "engine/media/file_at_work.h"
#include "engine/media/picture_import.h"
#include "engine/media/quicktime.h"
#include "engine/media/quicktime/codec_library.h"
#include "engine/runtime/file_spec.h"

namespace engine {

static bool ReadPart(FileSpec* file, int64_t position, uint8_t* bytes, int64_t count) {
  AnioReadAt(file, bytes, uint64_t(count), position);
  return !errors.AbortFlag;
}

template <class Use>
static MovieResult UseMovie(FileSpec* file, Use use) {
  const FileAtWork atWork(file);
  if (!QtutStartQuickTime() || !AnioOpenRead(file)) return MovieResult::noMovie;
  const MovieResult result = use(MovieSource{file, AnioGetFileLength(file), ReadPart});
  AnioClose(file);
  return result;
}

static void Report(int32_t number, FileSpec* file) { ReportSystemError(FourCC("QTUT"), number, 1, file); }

bool QtutMovieInfo(FileSpec* file, PictureInfo& info) {
  info = {};
  const MovieResult result =
      UseMovie(file, [&](const MovieSource& movie) { return LoadCodecs()->movieInfo(movie, info); });
  if (result == MovieResult::done && info.IsValid()) return true;
  Report(result == MovieResult::noMovie ? 12 : 13, file);
  return false;
}

bool QtutReadMovieFrame(FileSpec* file, const PictureInfo& info, double seconds, uint8_t* pixels) {
  const MovieResult result = UseMovie(file, [&](const MovieSource& movie) {
    return LoadCodecs()->readMovieFrame(movie, info, seconds, pixels);
  });
  if (result == MovieResult::done) return true;
  Report(result == MovieResult::noMovie ? 30 : 40, file);
  return false;
}

}  // namespace engine
