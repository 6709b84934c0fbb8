#pragma once

#include <string>

// Code that is loaded while the program runs.
namespace platform {

// Takes the path of a file; a bare name would be looked for in the system's own folders. Null when the system
// refuses.
void* LoadSharedLibrary(const char* path);
void* FindExport(void* library, const char* name);  // null when there is none
bool FreeSharedLibrary(void* library);

// Of a file beside this code: beside the library that it is part of, or the program.
std::string PathBesideCode(const char* name);

}  // namespace platform
