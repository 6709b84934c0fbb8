#pragma once

namespace engine {

// Does what the open control file asks for, command by command, and ends the run.
void CtrlRunCommands();

}  // namespace engine
