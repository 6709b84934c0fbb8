#pragma once

namespace engine {

// Reads the header of the open control file and its optional blocks, and leaves the file at its first
// command.
void CtrlReadHeader();

}  // namespace engine
