#pragma once

namespace engine {

struct FileSpec;

// Hands the written frame to the compressor that the job chose.
void CompressOutputFrame(FileSpec* frameFile, FileSpec* output);

}  // namespace engine
