#pragma once

#include <cstdint>
#include <functional>

#include "common/four_char_code.h"
#include "engine/runtime/math_types.h"

// Movies with one track of pictures, each compressed by itself:
//
//   u32 where the 'moov' begins, 'mdat'; the samples; 'moov', which tells where they lie
//
// New samples take the place of the 'moov', and a new one follows them. Until they are complete they wait
// behind the old one, so that a program that is killed costs the frame at work and no other. All numbers are
// big-endian, all offsets have 32 bits.
namespace engine {

struct FileSpec;

struct MovieSample {
  uint32_t offset = 0, size = 0;
};

struct MovieTrackRec {
  uint32_t codec = FourCC("rle ");  // see codec_table.h
  int32_t width = 0, height = 0;
  int32_t depth = 24;  // 1, 8 for greys, 16, 24, 32 with alpha; -8 for indexes into the palette
  const ColorARGB* palette = nullptr;  // of 256 colours
  uint32_t timeScale = 600;            // units of time in a second
  uint32_t sampleDuration = 20;        // of every sample, in these units
  uint32_t time = 0;                   // when the movie was made, in seconds since 1904

  // From here on the functions below keep their own books.
  MovieSample* samples = nullptr;
  uint32_t sampleCount = 0;
  int64_t start = 8;           // where new samples belong
  int64_t wayBack = 0;         // to there from where they wait
  uint8_t* oldMoov = nullptr;  // null in a new movie, where nothing has to wait
  int64_t oldMoovStart = 0;
  uint64_t oldMoovSize = 0;
  int64_t end = 0;  // of all that counts in the file: the rest is cut off when it is closed
};

// The three numbers of time, for frames of that many seconds.
void SetMovieTime(MovieTrackRec& track, double frameDuration);

// Creates the movie, or gets ready to append to it when there is one of the same kind. One without a frame
// gives way to a new one. Any other file is refused and left as it is. False when nothing is open.
bool OpenMovie(FileSpec* file, MovieTrackRec& track);

// A sample holds a picture: rows of units as pixel_kinds.h has them, greys as indexes from white to black, or
// the bytes of a compressor that are written directly. Writing a row uses up its units.
void BeginMovieSample(FileSpec* file, MovieTrackRec& track);
void PutMovieRow(FileSpec* file, const MovieTrackRec& track, uint32_t* units);
void EndMovieSample(FileSpec* file, MovieTrackRec& track);

// Writes the 'moov', which movies of another shape than one track write themselves. Once the run stops, the
// file gets back what it held before it was opened.
using WriteMoov = std::function<void()>;
void CloseMovie(FileSpec* file, MovieTrackRec& track, const WriteMoov& writeMoov = nullptr);

void FreeMovieTables(MovieTrackRec& track);  // of a track that has no file of its own to close

}  // namespace engine
