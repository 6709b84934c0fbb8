#pragma once

#include <string>
#include <vector>

namespace platform {

std::vector<std::string> ProgramArguments();  // of this program, without its name

// Runs a program, which is looked for where commands are, and waits for its end. Whether all went well.
bool RunCommand(std::vector<std::string> command);

// Starts a program without arguments that goes on by itself in that folder, with a variable "NAME=VALUE" in
// its environment. What ends us from our terminal doesn't reach it. Whether it has begun.
bool StartProgram(const std::string& path, const std::string& folder, std::string variable);

// By the true path of its file, or because we have started it.
bool IsProgramRunning(const std::string& path);

// The first Ctrl-C, or the system's first request to end, calls the function in the middle of anything: it
// may only set flags. The same request again ends the program at once.
void CatchInterrupts(void (*interrupted)());

}  // namespace platform
