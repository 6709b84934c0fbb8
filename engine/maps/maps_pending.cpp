// Neutral until texture maps are built: nothing is cached, so there is nothing to purge, drop or save.
#include "engine/maps/map_cache.h"
#include "engine/maps/page_cache.h"

namespace engine {

void CacbInit() {}
bool CacbPurgeHook(uint64_t) { return false; }
void CacbLoadPageFile() {}
void CacbFlushAll() {}
void CacbSavePageFile() {}
void TrtnDropMapsOfFile(const FileSpec*) {}
void TrtnDropUnusedMaps() {}

}  // namespace engine
