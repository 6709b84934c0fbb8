#include "engine/plugins/protocol/host_interface.h"

int32_t Zq_GetAPIVersion() { return 1; }
