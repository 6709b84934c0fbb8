#pragma once

#include "engine/plugins/protocol/geometry_protocol.h"

// The one function that a geometry plug-in exports, as "main". The plug-in defines it.
extern "C" [[gnu::visibility("default")]] int32_t ServeHost(uint32_t selector, uint32_t recordSize,
                                                            void* record) asm("main");
