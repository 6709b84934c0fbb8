#pragma once

#include <cstdint>

#include "common/pstring.h"

// Every file of the engine is named by a FileSpec. A file that is missing in its folder is looked for in the
// engine folder, the host program's own. Failing system calls are reported under 'ANIO'; once the run stops,
// reads and writes do nothing.
namespace engine {

struct BufferedFile;

struct FileSpec {
  BufferedFile* buffer = nullptr;     // while the file is read or written through a buffer
  char* path = nullptr;               // native, used for every system call
  char* displayName = nullptr;        // for messages; the path when null
  uint8_t* referenceTable = nullptr;  // the control file's table of file references
  int handle = -1;
  bool open = false;
  bool exists = false;  // once seen, a file counts as existing until it is deleted here
};

FileSpec* AnioNewFileSpec();
FileSpec* AnioDuplicateSpec(const FileSpec* file);      // not open; null for null
void AnioMoveSpec(FileSpec* source, FileSpec* target);  // the target takes over path, handle and flags
void AnioFreeFileSpec(FileSpec* file);

// Each makes a FileSpec and answers whether its file exists.
bool AnioSpecFromPath(const char* path, FileSpec** file);
bool AnioSpecFromPString(const PString& path, FileSpec** file);
bool AnioOpenDefaultControlFile(FileSpec** file);  // "Pellix.pxq"; null when it is missing
bool AnioOpenCacheFile(const char* name, FileSpec** file);

// Folders end with a separator, or are empty.
void AnioResetFolders();
void AnioSetEngineFolder(const char* programPath);
void AnioSetTempFolder(const FileSpec* file);
const char* AnioGetEngineFolder();
const char* AnioGetTempFolder();

// Paths, as new blocks of the general heap.
char* AnioJoinPath(const char* folder, const char* name);     // a bare name goes into the folder
char* AnioSiblingPath(const char* folder, const char* name);  // the folder's part, then the name's file name
char* AnioCopyPath(const char* path);                         // null: the engine folder

const char* AnioGetPath(const FileSpec* file);
void AnioGetPathText(const FileSpec* file, int which, char* buffer,
                     int32_t* length);  // 0 path, 1 display name
PString AnioGetFolderName(const FileSpec* file);
PString AnioGetFileName(const FileSpec* file);
PString AnioGetDisplayName(const FileSpec* file);
uint32_t AnioGetTypeCode(
    const FileSpec* file);  // '.PXQ' for a name.pxq, '????' without extension, 0 if missing
FileSpec* AnioFindInEngineFolder(const FileSpec* file);

struct PathHash {
  uint32_t first = 0, second = 0;
  bool operator==(const PathHash&) const = default;
};
PathHash AnioPathHash(const FileSpec* file);
bool AnioPathHashEquals(const FileSpec* file, const PathHash& hash);
bool AnioSamePath(const FileSpec* a, const FileSpec* b);

bool AnioOpenRead(FileSpec* file);
bool AnioOpenReadWrite(FileSpec* file);
bool AnioOpenWrite(FileSpec* file);
bool AnioCreateReadWrite(FileSpec* file);
bool AnioCreateWrite(FileSpec* file);
void AnioClose(FileSpec* file);

void AnioRead(FileSpec* file, void* bytes, uint64_t count);
void AnioReadReversed(FileSpec* file, void* bytes, uint64_t count);
void AnioWrite(FileSpec* file, const void* bytes, uint64_t count);
int64_t AnioTell(FileSpec* file);
void AnioSeek(FileSpec* file, int64_t position);
void AnioSeekWrite(FileSpec* file, int64_t position);
void AnioFlush(FileSpec* file);
int64_t AnioGetFileLength(FileSpec* file);
int64_t AnioFreeDiskSpace(const FileSpec* file);

bool AnioExists(FileSpec* file);  // may turn to the file of that name in the engine folder
bool AnioFileExists(FileSpec* file);
bool AnioDelete(FileSpec* file);  // the file at the path itself; true when there was one
void AnioRename(FileSpec* file, const FileSpec* target);
bool AnioDeleteByName(const FileSpec* folder, const char* name, FileSpec** file);
void AnioDeleteTempFiles(const FileSpec* folder);  // this process's numbered photon maps

// File references of a control file: indexes into the table that the check of its header has loaded.
bool AnioCheckControlHeader(FileSpec* control);
bool AnioResolveReference(const FileSpec* control, uint32_t index, FileSpec** file);
bool AnioDeleteReference(const FileSpec* control, uint32_t index, FileSpec** file);

}  // namespace engine
