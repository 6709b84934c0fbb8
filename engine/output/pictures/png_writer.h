#pragma once

#include <cstdint>

namespace engine {

struct FileSpec;

// One PNG picture at a time, at the write position of an open file. The library changes the rows of colour
// words that it gets.
void BeginPng(FileSpec* file, int32_t width, int32_t height, bool hasAlpha);
void PutPngRow(uint32_t* row);
void EndPng();  // once for every beginning

}  // namespace engine
