#pragma once

#include <cstdint>

#include "engine/scene/group_records.h"

namespace engine {

struct FileSpec;

// Adds the facets of an ELEM chunk to a group. They know the first vertices of the group, so many as there
// were in the file.
void RfacReadFacets(FileSpec* file, GroupRec* group, uint32_t vertexCount, uint32_t chunkSize);

}  // namespace engine
