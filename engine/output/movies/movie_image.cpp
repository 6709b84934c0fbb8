#include "engine/output/movies/movie_image.h"

#include "engine/output/movies/movie_file.h"
#include "engine/output/pictures/pixel_kinds.h"

namespace engine {

static MovieTrackRec track;  // of the frame being written

void MovieBeginFrame(FileSpec* file) {
  const Rect& size = frame.settings.raster.imageRect;
  track = MovieTrackRec();
  if (run.choice.rawMovie) track.codec = FourCC("raw ");
  track.width = size.width;
  track.height = size.height;
  track.depth = int32_t(frame.settings.bitsPerPixel);
  SetMovieTime(track, frame.duration);
  if (OpenMovie(file, track)) BeginMovieSample(file, track);
}

template <class Pixels>
static void PutRows(FileSpec* file, const FinishedBand& band) {
  WriteUnitRows<Pixels>(band, [=](uint32_t* units) { PutMovieRow(file, track, units); });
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
  EndMovieSample(file, track);
  CloseMovie(file, track);
}

}  // namespace engine
