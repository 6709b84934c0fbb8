#pragma once

// The directory of the cache page file: a header in front of the pages, and behind them what they belong to.
namespace engine {

struct FileSpec;

bool ReadPageDirectory(FileSpec* file);  // false when anything is wrong with it; it may be read in part then
void WritePageDirectory(FileSpec* file);
void CacbFreeDirectory();

}  // namespace engine
