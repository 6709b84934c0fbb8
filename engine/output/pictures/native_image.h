#pragma once

#include "engine/output/pictures/row_writer.h"

// The engine's own picture and animation file. All numbers are big-endian.
//
//   file    u16 version, 5; u32 number of frames; the frames
//   frame   an ImageInfoRec; the palette; the rows, run-length coded
//   palette entries of red, green, blue; for depths f32 background, minimum, maximum
namespace engine {

struct FileSpec;

void NativeImageBeginFrame(FileSpec* file);
void WriteNativeRows(FileSpec* file, const FinishedBand& band);
void NativeImageClose(FileSpec* file);

// A new file with one picture of colour words and their alpha.
struct NativePicture {
  int32_t width = 0, height = 0;
  ColorARGB background;
  const uint32_t* pixels = nullptr;
};
void WriteNativeImage(FileSpec* file, const NativePicture& picture);

// A new file with any number of pictures of palette indexes, whose rows go through PutRun8.
void CreateNativeImage(FileSpec* file);
void BeginIndexedFrame(FileSpec* file, float time, int32_t width, int32_t height,
                       const ColorARGB (&palette)[256], uint8_t backgroundIndex);
void EndIndexedFrame(FileSpec* file);

}  // namespace engine
