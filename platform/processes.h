#pragma once

#include <string>
#include <vector>

namespace platform {

std::vector<std::string> ProgramArguments();  // of this program, without its name

// Runs a program, which is looked for where commands are, and waits for its end. Whether all went well.
bool RunCommand(std::vector<std::string> command);

}  // namespace platform
