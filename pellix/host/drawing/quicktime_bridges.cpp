#include "engine/plugins/protocol/host_interface.h"

// There is no QuickTime whose records could be filled.
static int32_t Refuse(const void* object, const void* out) { return object && out ? -2 : -1; }

int32_t Zq_FileRefToFSSpec(ZqFile* file, void* spec) { return Refuse(file, spec); }
int32_t Zq_DialogToWindowPtr(ZqDialog* dialog, void** port) { return Refuse(dialog, port); }
int32_t Zq_ImageBufferToGWorld(ZqImage* image, void** world) { return Refuse(image, world); }
