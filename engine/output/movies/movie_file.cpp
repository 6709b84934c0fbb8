#include "engine/output/movies/movie_file.h"

#include <algorithm>
#include <utility>

#include "engine/output/movies/movie_atoms.h"
#include "engine/output/movies/movie_codec.h"
#include "engine/output/movies/movie_reader.h"
#include "engine/output/movies/stored_movie.h"
#include "engine/output/pictures/output_file.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/rounding.h"

namespace engine {

constexpr uint32_t kTag = FourCC("QTIO");

// No time is 0, however fast or slow the frames.
void SetMovieTime(MovieTrackRec& track, double frameDuration) {
  constexpr int64_t kSecondsFrom1904To1970 = 2082844800;
  const auto duration = float(frameDuration);
  track.timeScale = uint32_t(std::max(RoundToInt(100.0f / duration), 1));
  track.sampleDuration = uint32_t(std::max(RoundToInt(duration * float(track.timeScale)), 1));
  track.time = uint32_t(run.animation.startTime + kSecondsFrom1904To1970);
}

// ---- Opening and closing ----

static void WriteMdatHeader(FileSpec* file) { BfioWriteLongs(file, {0, FourCC("mdat")}); }

// Others skip all that follows it. See EndOfMovie().
static void WriteFreeHeader(FileSpec* file) { BfioWriteLongs(file, {0, FourCC("free")}); }

void FreeMovieTables(MovieTrackRec& track) {
  EngineFree(std::exchange(track.samples, nullptr));
  EngineFree(std::exchange(track.oldMoov, nullptr));
  track.sampleCount = 0;
}

static void EndMovie(FileSpec* file, MovieTrackRec& track) {
  CloseOutputFile(file);
  FreeMovieTables(track);
}

bool OpenMovie(FileSpec* file, MovieTrackRec& track) {
  if (errors.AbortFlag) return false;
  const auto readTables = [&](FileSpec*) -> OldFile {
    track.start = ReadMovieTables(file, track);
    if (!track.oldMoov || errors.AbortFlag) return {OldFile::nothing};
    CutRest(file, track.end);
    return {OldFile::frames, track.end};
  };
  if (OpenToAppend(file, readTables)) {
    WriteFreeHeader(file);
    track.wayBack = BfioWriteLength(file) - track.start;
  } else if (BfioCreateWrite(file)) {
    WriteMdatHeader(file);
  }
  if (errors.AbortFlag) FreeMovieTables(track);
  return !errors.AbortFlag;
}

// Where the next byte belongs.
static int64_t PlaceOfNext(FileSpec* file, const MovieTrackRec& track) {
  return BfioWriteLength(file) - track.wayBack;
}

static void CheckOffsets(FileSpec* file) {
  const int64_t length = BfioWriteLength(file);
  if (length > UINT32_MAX) ReportInternalError(kTag, 24, int32_t(length >> 20), file);
}

// From the moment when the file's beginning tells where it is. The disk has it by then, and knows its place
// before anything else changes.
static void LetMoovCount(FileSpec* file, MovieTrackRec& track, int64_t moov) {
  BfioFlush(file);
  if (!errors.AbortFlag) AnioFlush(file);
  if (errors.AbortFlag) return;
  track.end = std::max(track.end, BfioWriteLength(file));  // should the next steps fail, either may count
  BfioWriteLongAt(file, uint32_t(moov), 0);
  AnioFlush(file);
  if (!errors.AbortFlag) track.end = BfioWriteLength(file);
}

// What has waited goes to its place. The old 'moov' counts until that is done: from behind it where it would
// stand in the way, which it doesn't after a program was killed right here.
static void TakePlaceOfOldMoov(FileSpec* file, MovieTrackRec& track) {
  constexpr int64_t kFreeHeader = 8;
  const int64_t end = BfioWriteLength(file), newEnd = PlaceOfNext(file, track);
  const bool isInTheWay = newEnd + kFreeHeader > track.oldMoovStart;
  if (isInTheWay) BfioWriteBytes(file, track.oldMoov, track.oldMoovSize);
  LetMoovCount(file, track, isInTheWay ? end : track.oldMoovStart);
  BfioMoveBack(file, track.start + track.wayBack, end, track.start);
  WriteFreeHeader(file);  // until the rest is cut off
  BfioSeekWriteBack(file, newEnd);
}

static void FinishMovie(FileSpec* file, MovieTrackRec& track, const WriteMoov& writeMoov) {
  const int64_t samplesEnd = PlaceOfNext(file, track);
  if (writeMoov) {
    writeMoov();
  } else {
    WriteMovieAtoms(file, track);
  }
  CheckOffsets(file);
  if (track.oldMoov) TakePlaceOfOldMoov(file, track);
  LetMoovCount(file, track, samplesEnd);
}

void CloseMovie(FileSpec* file, MovieTrackRec& track, const WriteMoov& writeMoov) {
  if (!file->open) return;
  if (!errors.AbortFlag) FinishMovie(file, track, writeMoov);
  AnioCut(file, track.end);
  EndMovie(file, track);
}

// ---- Samples ----

static void MakeRoomForSample(FileSpec* file, MovieTrackRec& track) {
  const uint64_t needed = (uint64_t{track.sampleCount} + 1) * sizeof(MovieSample);
  if (needed <= HeapBlockSize(track.samples)) return;
  auto* samples = static_cast<MovieSample*>(EngineRealloc(track.samples, 2 * needed));
  if (!samples) return ReportOutOfMemory(kTag, 2, 2 * needed, file);
  track.samples = samples;
}

void BeginMovieSample(FileSpec* file, MovieTrackRec& track) {
  if (errors.AbortFlag) return;
  MakeRoomForSample(file, track);
  if (errors.AbortFlag) return;
  track.samples[track.sampleCount] = {.offset = uint32_t(PlaceOfNext(file, track))};
  if (track.codec != FourCC("rle ")) return;
  BfioWriteLongs(file, {0});                                    // the size, once it is known
  BfioWriteShorts(file, {8, 0, 0, uint16_t(track.height), 0});  // all lines, from the first
}

static void PutRowInDepth(FileSpec* file, const MovieTrackRec& track, uint32_t* units) {
  const bool raw = track.codec == FourCC("raw ");
  const int32_t byteCount = (track.width + 7) / 8;
  switch (track.depth) {
    case 1:
      units[byteCount - 1] &= 0xFF << (8 * byteCount - track.width);  // no bits behind the row
      return MovieCodecPut1(file, units, byteCount, raw);
    case -8:
    case 8:
      return MovieCodecPut8(file, units, track.width, raw);
    case 16:
      return MovieCodecPut16(file, units, track.width, raw);
    case 24:
      return MovieCodecPut24(file, units, track.width, raw);
    default:
      return MovieCodecPut32(file, units, track.width, raw);
  }
}

constexpr uint32_t kKeyFrame = 0x40000000;  // the bits below it hold the size of an 'rle ' sample

static void CheckSampleSize(FileSpec* file, const MovieTrackRec& track) {
  const int64_t size = PlaceOfNext(file, track) - track.samples[track.sampleCount].offset;
  if (track.codec == FourCC("rle ") && size >= kKeyFrame) {
    ReportInternalError(kTag, 27, int32_t(size >> 20), file);
  }
  CheckOffsets(file);
}

// A picture that gets too large ends here, not after the hours that its other rows may take.
void PutMovieRow(FileSpec* file, const MovieTrackRec& track, uint32_t* units) {
  if (errors.AbortFlag) return;
  PutRowInDepth(file, track, units);
  CheckSampleSize(file, track);
}

void EndMovieSample(FileSpec* file, MovieTrackRec& track) {
  if (errors.AbortFlag) return;
  const bool isCoded = track.codec == FourCC("rle ");
  if (isCoded && track.depth == 1) BfioWriteByte(file, 0x80);
  if (isCoded) BfioWriteByte(file, 0);
  CheckSampleSize(file, track);
  if (errors.AbortFlag) return;
  MovieSample& sample = track.samples[track.sampleCount++];
  sample.size = uint32_t(PlaceOfNext(file, track) - sample.offset);
  if (isCoded) BfioWriteLongAt(file, sample.size | kKeyFrame, sample.offset + track.wayBack);
}

}  // namespace engine
