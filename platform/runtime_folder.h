#pragma once

#include <string>

namespace platform {

// Where the programs of one user meet: the folder that his login provides, else a private one among the
// temporary files. Empty when somebody else has taken that name.
std::string RuntimeFolder();

}  // namespace platform
