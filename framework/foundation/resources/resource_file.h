#pragma once

#include <cstdint>

#include "common/pstring.h"

// Reads resource files: many small pieces of data in one file, each found by a type of four characters and a
// number. Up to ten are open at once, in slots numbered from 1, the lowest free one first. Nothing here
// throws. The rest of the system calls what resources.h has.
//
// Who gets a resource shares its bytes with all others that do. They stay until each of them has released it,
// or until the file is closed.

using ResHandle = uint8_t**;  // points at the address of the data, which lies right behind it

constexpr int16_t kResNotLoaded = -1;
constexpr int16_t kResNoSuchHandleOrType = -192;
constexpr int16_t kResNoCurrentFile = -193;
constexpr int16_t kResNotFound = -199;
constexpr int16_t kHandleNoMemory = -108;
constexpr int16_t kHandleSizeOfNull = -109;
constexpr int16_t kHandleDisposeNull = -111;

// The slot, or 0. What is opened becomes the current file.
int32_t ResFileOpen(const char* path);
int32_t ResFileOpenPascal(const PString& path);
int32_t ResFileOpenPlugin(int32_t kind, const PString& name);  // kind 69: a plug-in's own file

void ResFileClose(int32_t file);  // with all that was loaded from it; its slot may stay the current one
void ResFileResetAll();           // forgets the files, not what was loaded from them
int32_t ResFileGetCurrent();
void ResFileUse(int32_t file);          // what is no open file leaves none to look in
int64_t ResFileGetStamp(int32_t file);  // tells it from a later file in the same slot; 0 when none is open
int16_t ResFileGetError();              // of the last call that had one; only opening and ResFileGet clear it

// In the current file. Indexes count from 1.
int32_t ResFileCountTypes();
void ResFileGetIndType(uint32_t& type, int32_t index);
int32_t ResFileCount1(uint32_t type);
ResHandle ResFileGet(uint32_t type, int16_t id);
ResHandle ResFileGetInd1(uint32_t type, int32_t index);

// In all files.
int32_t ResFileCountAllTypes();
int32_t ResFileCount(uint32_t type);
int64_t ResFileAskFirst(int64_t stamp);              // by the next two; answers the one before, 0 for none
ResHandle ResFileGetAny(uint32_t type, int16_t id);  // else the highest slot wins
int64_t ResFileFindAny(uint32_t type, int16_t id);   // the stamp of the file it would come from, 0 for none
ResHandle ResFileGetInd(uint32_t type, int32_t index);          // counts from the lowest slot up
ResHandle ResFileGetNamed(uint32_t type, const PString& name);  // looks only into the lowest slot
bool ResFileGetInfo(ResHandle resource, int16_t& id, uint32_t& type, PString& name);
void ResFileRelease(ResHandle resource);  // one that is gone is ignored

ResHandle ResHandleNew(int32_t size);
ResHandle ResHandleResize(ResHandle handle, int32_t size);  // on failure null, and the old one stays
int32_t ResHandleSize(ResHandle handle);
int16_t ResHandleDispose(ResHandle handle);
ResHandle ResHandleFromData(const void* data);
inline void ResHandleLock(ResHandle) {}  // handles never move by themselves
inline void ResHandleUnlock(ResHandle) {}
int16_t ResHandleGetError();
