#pragma once

#include "plugins/tessmo/settings.h"

namespace plugins {

// Replaces the groups that the host has handed over by finer ones. What goes wrong is in the current call.
void TessmoTriangulate(const TessmoInstance& settings, uint32_t groupCount);

}  // namespace plugins
