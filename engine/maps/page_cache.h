#pragma once

#include <cstdint>

// Images that the engine samples live in 16 KB pages, backed by a file that outlives the run.
namespace engine {

void CacbInit();
bool CacbPurgeHook(uint64_t size);  // gives back cached pages; whether it freed something
void CacbLoadPageFile();
void CacbFlushAll();
void CacbSavePageFile();

}  // namespace engine
