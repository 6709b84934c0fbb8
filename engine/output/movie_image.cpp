#include "engine/output/movie_image.h"

#include <utility>

#include "engine/output/movie_file.h"
#include "engine/output/pixel_kinds.h"
#include "engine/runtime/heaps.h"

namespace engine {

// The frame being written.
static struct MovieFrame {
  MovieTrackRec track;
  uint32_t* units = nullptr;  // of a row
} current;

void MovieBeginFrame(FileSpec* file) {
  const Rect& size = frame.settings.imageRect;
  current = MovieFrame();
  MovieTrackRec& track = current.track;
  if (run.choice.rawMovie) track.codec = FourCC("raw ");
  track.width = size.width;
  track.height = size.height;
  track.depth = int32_t(frame.settings.bitsPerPixel);
  SetMovieTime(track, frame.duration);
  if (!OpenMovie(file, track)) return;
  BeginMovieSample(file, track);
  const uint64_t rowSize = uint64_t(size.width) * sizeof(uint32_t);
  current.units = static_cast<uint32_t*>(EngineAlloc(rowSize));
  if (!current.units) ReportOutOfMemory(FourCC("QTIO"), 1, rowSize, file);
}

template <class Pixels>
static void PutRows(FileSpec* file, const FinishedBand& band) {
  WriteRows<Pixels>(band, [=](uint32_t*, int32_t count, auto unitAt) {
    for (int32_t i = 0; i < count; ++i) current.units[i] = unitAt(i);
    PutMovieRow(file, current.track, current.units);
  });
}

constexpr RowWriter& WriteMovieRows1 = PutRows<Line1>;
constexpr RowWriter& WriteMovieRows8 = PutRows<Grey8>;
constexpr RowWriter& WriteMovieRows16 = PutRows<Color16>;
constexpr RowWriter& WriteMovieRows24 = PutRows<Color24>;
constexpr RowWriter& WriteMovieRows32 = PutRows<Color32>;

void WriteMovieRows(FileSpec* file, const FinishedBand& band) {
  WriterForFrame(WriteMovieRows1, WriteMovieRows8, WriteMovieRows16, WriteMovieRows24, WriteMovieRows32)(
      file, band);
}

void MovieEndFrame(FileSpec* file) {
  EngineFree(std::exchange(current.units, nullptr));
  EndMovieSample(file, current.track);
  CloseMovie(file, current.track);
}

}  // namespace engine
