#pragma once

#include "engine/output/row_writer.h"

// The engine's own picture and animation file. All numbers are big-endian.
//
//   file    u16 version, 5; u32 number of frames; the frames
//   frame   f32 time in seconds; 4 x u16 top, left, bottom, right; u8 depth; u8 kind (0 colours, 1 palette,
//           2 depths); the rectangle again; u8 1; u8 alpha bits; u32 length of the rows; u16 entries of the
//           palette; u16 entry of the background; the palette; the rows, run-length coded
//   palette entries of red, green, blue; for depths f32 background, minimum, maximum
namespace engine {

struct FileSpec;

void NativeImageBeginFrame(FileSpec* file);
void WriteNativeRows(FileSpec* file, const FinishedBand& band);
void NativeImageClose(FileSpec* file);

}  // namespace engine
