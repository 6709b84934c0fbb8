#pragma once

#include <cstdint>

// Rows of pictures in the Animation codec, or raw: their units one after the other.
namespace engine {

struct FileSpec;

// Each writes a whole row, and may change its units in doing so.
using PutMovieUnits = void(FileSpec* file, uint32_t* units, int32_t count, bool raw);
PutMovieUnits MovieCodecPut32, MovieCodecPut24;  // colour words; the second leaves out their alpha
PutMovieUnits MovieCodecPut16;
PutMovieUnits MovieCodecPut8;  // pixels, of which four are coded as one
PutMovieUnits MovieCodecPut1;  // bytes of eight pixels, of which two are coded as one

}  // namespace engine
