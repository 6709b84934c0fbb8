#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "framework/foundation/text/strings.h"

// Which extensions the files of a four-character type have, and which program made them. Extensions stand
// without their dot and in lower case.
namespace Zavuv {

void FS_RegisterFileType(uint32_t type, std::string_view extension, uint32_t creator);
void FS_UnregisterFileType(uint32_t type, std::string_view extension);  // in lower case
void FS_UnregisterType(uint32_t type);
void FS_ResetFileTypes();

bool FS_IsRegisteredType(uint32_t type);  // no type is one too
uint32_t FS_GetTypeForExtension(std::string_view extension);
void FS_GetPrimaryExtension(uint32_t type, FWString& out);
inline void FS_GetDefaultExtension(uint32_t type, FWString& out) { FS_GetPrimaryExtension(type, out); }
void FS_GetExtensionsForType(uint32_t type, std::vector<FWStr<31>>& out);
uint32_t FS_GetCreatorForType(uint32_t type);
uint32_t FS_GetTypeForCreator(uint32_t creator);

}  // namespace Zavuv
