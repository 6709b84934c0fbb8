#pragma once

#include <cstdint>

// Run-length codings, unit by unit. Their state lies with the buffered file, so a stream goes on across rows
// and bands.
namespace engine {

struct FileSpec;

// Appends some copies of a unit; count 0 ends what is pending, so that the next unit begins a packet.
//   8, 16    the low bits of the value, the most significant byte first
//   Float    the bits of a number
//   24, 32   a colour word: red, green, blue; or all four bytes
using PutUnits = void(FileSpec* file, uint32_t value, int32_t count);
PutUnits PutRun8, PutRun16, PutRunFloat, PutRun24, PutRun32;  // the engine's own coding
PutUnits PutPackBits8, PutPackBits16;

// Appends units that a function gives one by one, asked for each once, and ends nothing.
template <class UnitAt>
void PutInRuns(FileSpec* file, PutUnits& put, int32_t count, UnitAt unitAt) {
  if (count <= 0) return;
  uint32_t unit = unitAt(0);
  int32_t copies = 1;
  for (int32_t i = 1; i < count; ++i, ++copies) {
    const uint32_t next = unitAt(i);
    if (next == unit) continue;
    put(file, unit, copies);
    unit = next;
    copies = 0;
  }
  put(file, unit, copies);
}

// The next unit, in the same forms; a colour of three bytes gets alpha 255. The run state's count tells how
// much of the packet is left. A caller who sets it to INT32_MAX reads the units without any packets.
using NextUnit = uint32_t(FileSpec* file);
NextUnit NextRunValue8, NextRunValue16, NextRunValueFloat, NextRunValue24, NextRunValue32;
NextUnit UnpackByteRun;  // IFF ByteRun1
NextUnit NextTargaValue8, NextTargaValue16, NextTargaValue24, NextTargaValue32;

// Many units of the engine's own coding at once.
using ReadRuns = void(FileSpec* file, uint32_t* units, int32_t count);
ReadRuns ReadRuns8, ReadRuns16, ReadRuns24, ReadRuns32;

// Passes over units of the engine's own coding.
using SkipUnits = void(FileSpec* file, int64_t count);
SkipUnits UnpackRuns8, UnpackRuns16, UnpackRuns24, UnpackRuns32;

}  // namespace engine
