#pragma once

#include <cstdint>

namespace engine {

struct FileSpec;

// Makes the group of that id from the control file's records and the FORM at the offset of a geometry file,
// which is open for reading. Errors carry the tag 'RFAC'.
void RfacReadGeometryFile(FileSpec* file, int32_t groupId, uint32_t offset);

}  // namespace engine
