#pragma once

#include <cstdint>

// Movies that a viewer turns: around an object, and of a landscape. Errors carry the tag 'QVRW'.
namespace engine {

struct FileSpec;

// In the order in which a control file stores them. Numbers have 16 bits, angles are degrees.
struct ObjectMovieRec {
  uint32_t movieType = 1;
  uint32_t columns = 1, rows = 1;  // views around the object, and from top to bottom
  uint32_t loopSize = 1;           // frames of each view
  uint32_t loopTicks = 0;          // between these frames
  float startPan = 0, endPan = 0;
  float startTilt = 0, endTilt = 0;
  float fieldOfView = 0;
};

// Tells viewers how the frames of a movie lie around an object.
void QvrwMakeObjectMovie(FileSpec* movie, const ObjectMovieRec& settings);

// Bends four pictures all around into one. Each must look a quarter turn to the left of the one before.
void QvrwWarpPanorama(FileSpec* source, FileSpec* output);

}  // namespace engine
