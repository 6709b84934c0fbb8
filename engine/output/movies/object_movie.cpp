#include "engine/media/quicktime.h"
#include "engine/output/movies/movie_atoms.h"
#include "engine/output/movies/quicktime_vr.h"
#include "engine/output/movies/stored_movie.h"
#include "engine/runtime/rounding.h"

namespace engine {
namespace {

constexpr uint32_t kTag = FourCC("QVRW");

// ---- The views ----

using Fixed = int32_t;  // 16 bits behind the point
Fixed FixedAngle(float degrees) { return RoundToInt(degrees * 65536.0); }

// The angle of the first of some steps, or of a later one.
Fixed AngleOfStep(Fixed start, Fixed end, uint32_t stepCount, uint32_t step) {
  if (stepCount == 0) return start;
  const int64_t each = (int64_t{end} - start) / stepCount;
  return TruncateToInt(start + double(each) * step);
}

struct Navigation {
  uint16_t columns, rows, loopSize, frameDuration, movieType, loopTicks;
  Fixed fieldOfView, startPan, endPan, endTilt, startTilt, pan, tilt;
};

// The viewer begins with the view that the movie shows on its poster.
Navigation Navigate(const ObjectMovieRec& settings, uint32_t frameDuration, uint32_t posterTime) {
  constexpr Fixed kFullTurn = 360 << 16;
  const auto atLeast1 = [](uint32_t number) { return std::max<uint16_t>(uint16_t(number), 1); };
  Navigation views = {.columns = atLeast1(settings.columns),
                      .rows = atLeast1(settings.rows),
                      .loopSize = atLeast1(settings.loopSize),
                      .frameDuration = atLeast1(frameDuration),
                      .movieType = uint16_t(settings.movieType),
                      .loopTicks = uint16_t(settings.loopTicks),
                      .fieldOfView = FixedAngle(settings.fieldOfView),
                      .startPan = FixedAngle(settings.startPan),
                      .endPan = FixedAngle(settings.endPan),
                      .endTilt = FixedAngle(settings.endTilt),
                      .startTilt = FixedAngle(settings.startTilt),
                      .pan = 0,
                      .tilt = 0};
  const uint32_t view = posterTime / views.frameDuration / views.loopSize;
  // After a full turn the last column meets the first.
  const bool isFullTurn = int64_t{views.endPan} - views.startPan == kFullTurn;
  const uint32_t panSteps = isFullTurn ? views.columns : views.columns - 1;
  views.pan = AngleOfStep(views.startPan, views.endPan, panSteps, view % views.columns);
  views.tilt = AngleOfStep(views.startTilt, views.endTilt, views.rows - 1, view / views.columns);
  return views;
}

// ---- The movie ----

// Of the first track's first frame, in the movie's units.
uint32_t FrameDuration(const StoredMovie& movie) {
  const Atom media = FindAtom(movie.moov, {FourCC("trak"), FourCC("mdia")});
  const Atom header = FindAtom(media, {FourCC("mdhd")});
  const Atom durations = FindAtom(media, {FourCC("minf"), FourCC("stbl"), FourCC("stts")});
  if (header.size() < 24 || durations.size() < 16) return 0;
  const auto movieScale =
      LoadBigEndian<uint32_t>(MovieHeader(FindAtom(movie.moov, {FourCC("mvhd")})).timeScale);
  const auto mediaScale = std::max(LoadBigEndian<uint32_t>(&header[header[0] ? 20 : 12]), 1u);
  return uint32_t(uint64_t{LoadBigEndian<uint32_t>(&durations[12])} * movieScale / mediaScale);
}

// Of the poster, the selection, its duration, and the current one.
uint8_t* TimesOf(Atom movieHeader) { return &movieHeader[movieHeader.size() - 20]; }

// The movie opens with the poster's view selected.
void SelectPoster(Atom movieHeader, const Navigation& views) {
  uint8_t* const times = TimesOf(movieHeader);
  const auto poster = LoadBigEndian<uint32_t>(times);
  StoreBigEndian(times + 4, poster);
  StoreBigEndian(times + 8, uint32_t{views.loopSize} * views.frameDuration);
  StoreBigEndian(times + 12, poster);
}

void WriteNavigation(FileSpec* file, const Navigation& views) {
  constexpr uint16_t kVersion = 1;
  const MovieAtom atom(file, FourCC("NAVG"));
  BfioWriteShorts(file, {kVersion, views.columns, views.rows, 0, views.loopSize, views.frameDuration,
                         views.movieType, views.loopTicks});
  for (const Fixed angle : {views.fieldOfView, views.startPan, views.endPan, views.endTilt, views.startTilt,
                            views.pan, views.tilt}) {
    BfioWriteLong(file, uint32_t(angle));
  }
  BfioWriteLong(file, 0);
}

// All atoms but those of some types.
void CopyAtoms(FileSpec* file, Atom parent, std::initializer_list<uint32_t> replaced) {
  ForEachAtom(parent, [&](uint32_t type, Atom, Atom whole) {
    if (std::ranges::count(replaced, type) == 0) BfioWriteBytes(file, whole.data(), whole.size());
  });
}

void WriteMovie(FileSpec* file, Atom moov, const Navigation& views) {
  const MovieAtom movie(file, FourCC("moov"));
  CopyAtoms(file, moov, {FourCC("udta")});
  const MovieAtom userData(file, FourCC("udta"));
  CopyAtoms(file, FindAtom(moov, {FourCC("udta")}), {FourCC("NAVG"), FourCC("ctyp")});
  WriteNavigation(file, views);
  const MovieAtom kind(file, FourCC("ctyp"));
  BfioWriteLong(file, FourCC("stna"));
}

// The new 'moov' goes to the end. Viewers take the first one that they find, so the old one counts until a
// single write makes it free space.
void ReplaceMoov(const StoredMovie& movie, const Navigation& views) {
  FileSpec* const file = movie.file;
  BfioCloseRead(file);
  if (!BfioOpenWrite(file)) return;
  CutRest(file, movie.length);
  BfioSeekWrite(file, movie.length);
  WriteMovie(file, movie.moov, views);
  BfioFlush(file);
  if (!errors.AbortFlag) AnioFlush(file);
  if (errors.AbortFlag) AnioCut(file, movie.length);
  BfioWriteLongAt(file, FourCC("free"), movie.moovStart + 4);
  BfioCloseWrite(file);
}

}  // namespace

void QvrwMakeObjectMovie(FileSpec* file, const ObjectMovieRec& settings) {
  if (!QtutStartQuickTime()) return;
  if (!AnioOutputExists(file)) return ReportSystemError(kTag, 44, 1, file);
  StoredMovie movie(file);
  OpenStoredMovie(movie, kTag, 45);
  if (errors.AbortFlag) return;
  const Atom header = FindAtom(movie.moov, {FourCC("mvhd")});
  const Navigation views = Navigate(settings, FrameDuration(movie), LoadBigEndian<uint32_t>(TimesOf(header)));
  SelectPoster(header, views);
  ReplaceMoov(movie, views);
}

}  // namespace engine
