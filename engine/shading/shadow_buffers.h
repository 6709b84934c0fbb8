#pragma once

namespace engine {

struct FileSpec;

void ShdoDropBuffersOfFile(const FileSpec* file);
void ShdoDropUnusedBuffers();

}  // namespace engine
