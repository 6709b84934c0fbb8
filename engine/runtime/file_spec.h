#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "common/pstring.h"

// Every file of the engine is named by a FileSpec. A file to be read that is missing is looked for once more
// ignoring case and with older names read as Windows-1252, then in the engine folder, the host program's own.
// A new file that its folder refuses is made in the engine folder instead, where the same path finds it again
// for the rest of the run. Writing and deleting never touch any other file than these. Failing system calls
// are reported under 'ANIO'; once the run stops, reads and writes do nothing.
//
// A job from the network stays in its folder: a file elsewhere does not exist for it and cannot be made, and
// the engine folder helps out with nothing.
namespace engine {

struct BufferedFile;

// Who names a file. What a scene names is confined to the folder of its job, if it has one.
enum class FileOrigin : uint8_t {
  scene,
  library,  // a scene too, but plug-ins and shaders of a job lie in "Zq Sockets" and "Zq Shaders"
  engine,   // a fixed name, or the control file: not confined
};

struct FileSpec {
  BufferedFile* buffer = nullptr;     // while the file is read or written through a buffer
  char* path = nullptr;               // native, as it was asked for
  const char* foundPath = nullptr;    // of another file found or made in its place, which then counts
  const char* newPath = nullptr;      // from creating to closing: where the new file waits for its place
  char* displayName = nullptr;        // for messages; the path when null
  uint8_t* referenceTable = nullptr;  // the control file's table of file references
  int handle = -1;
  bool open = false;
  bool exists = false;    // once seen, a file counts as existing until it is deleted here
  bool givesWay = false;  // see AnioCreateAside()
  FileOrigin origin = FileOrigin::scene;
};

FileSpec* AnioNewFileSpec();
FileSpec* AnioDuplicateSpec(const FileSpec* file);  // not open; null for null
void AnioFreeFileSpec(FileSpec* file);

// Each makes a FileSpec and answers whether its file exists.
bool AnioSpecFromPath(const char* path, FileSpec** file, FileOrigin origin = FileOrigin::scene);
bool AnioSpecFromPString(const PString& path, FileSpec** file);
bool AnioOpenDefaultControlFile(FileSpec** file);  // "Pellix.pxq"; null when it is missing
bool AnioOpenCacheFile(const char* name, FileSpec** file);

// Folders end with a separator, or are empty. Their reset also forgets where refused files were made.
void AnioResetFolders();
void AnioSetEngineFolder(const char* programPath);
void AnioSetTempFolder(const FileSpec* file);  // that of a job is always its own "Temp"
void AnioSetJobFolder(const char* folder);     // for the rest of the run; stops it when there is none
const char* AnioGetEngineFolder();
const char* AnioGetTempFolder();
const std::string& AnioGetJobFolder();                             // empty for a person's own control file
bool AnioMayLieAt(const FileSpec* file, const std::string& path);  // by the rule for jobs

// Paths, as new blocks of the general heap.
char* AnioJoinPath(const char* folder, const char* name);     // a bare name goes into the folder
char* AnioSiblingPath(const char* folder, const char* name);  // the folder's part, then the name's file name
char* AnioCopyPath(const char* path);                         // null: the engine folder

// A path up to and with its last separator, and what follows it.
std::string_view PathFolder(std::string_view path);
std::string_view PathFileName(std::string_view path);

const char* AnioGetPath(const FileSpec* file);
// Which: 0 the path, 1 the display name. The length goes in as the buffer's size and comes out as the size
// that the whole text needs, its zero included; without a buffer only that.
void AnioGetPathText(const FileSpec* file, int which, char* buffer, int32_t* length);
PString AnioGetFolderName(const FileSpec* file);
PString AnioGetFileName(const FileSpec* file);
PString AnioGetDisplayName(const FileSpec* file);

// '.PXQ' for a name.pxq, '????' without extension, 0 for a missing file.
uint32_t AnioGetTypeCode(const FileSpec* file);

struct PathHash {
  uint32_t first = 0, second = 0;
  auto operator<=>(const PathHash&) const = default;
};
PathHash AnioPathHash(const FileSpec* file);
bool AnioPathHashEquals(const FileSpec* file, const PathHash& hash);
bool AnioSamePath(const FileSpec* a, const FileSpec* b);

bool AnioOpenRead(FileSpec* file);
bool AnioOpenReadWrite(FileSpec* file);
bool AnioOpenWrite(FileSpec* file);
bool AnioCreateReadWrite(FileSpec* file);  // empties an old one: only for what belongs to the engine

// To be written, and read. An old file stays as it is until the new one is closed: that takes its place, or
// is gone when the run has stopped.
bool AnioCreateWrite(FileSpec* file);

// The same for what others may use at any time, as they can make it themselves. Nobody ever sees half of the
// new file, and where the old one is in use by then, that one stays.
bool AnioCreateAside(FileSpec* file);
bool AnioOpenNameless(FileSpec* file);  // a new file in the same folder, which is gone once it is closed
void AnioClose(FileSpec* file);

void AnioRead(FileSpec* file, void* bytes, uint64_t count);  // what cannot be read becomes zeros
void AnioReadReversed(FileSpec* file, void* bytes, uint64_t count);
void AnioWrite(FileSpec* file, const void* bytes, uint64_t count);
// The same, away from the file position.
void AnioReadAt(FileSpec* file, void* bytes, uint64_t count, int64_t position);
void AnioWriteAt(FileSpec* file, const void* bytes, uint64_t count, int64_t position);
void AnioCut(FileSpec* file, int64_t length);  // also once the run stops: a writer takes back what it did
int64_t AnioTell(FileSpec* file);
void AnioSeek(FileSpec* file, int64_t position);
void AnioSeekWrite(FileSpec* file, int64_t position);
void AnioFlush(FileSpec* file);
int64_t AnioGetFileLength(FileSpec* file);
int64_t AnioFreeDiskSpace(const FileSpec* file);

// Called when a disk is full, before a write fails. It may give up room there, and answers whether it did.
using DiskRoomCallback = bool (*)();
void AnioSetDiskRoomCallback(DiskRoomCallback callback);
bool AnioEmptyPart(FileSpec* file, int64_t position, uint64_t count);  // which takes no more room on the disk

bool AnioExists(FileSpec* file);        // a file to be read: may turn to the one found in its place
bool AnioFileExists(FileSpec* file);    // the same
bool AnioOutputExists(FileSpec* file);  // a file to be written or appended to
bool AnioDelete(FileSpec* file);        // true when there was one
void AnioRename(FileSpec* file, const FileSpec* target);  // replaces the target at once

// Deletes the file of that name in the folder, null for the temporary one; true when there was one. The
// FileSpec is made in any case.
bool AnioDeleteByName(const FileSpec* folder, const char* name, FileSpec** file);
std::string AnioTemporaryName(const char* purpose);  // no other program's, and new each time

// File references of a control file: indexes into the table that the check of its header has loaded.
bool AnioCheckControlHeader(FileSpec* controlFile);
bool AnioNamesNothing(const FileSpec* controlFile, uint32_t index);  // and is there
bool AnioResolveReference(const FileSpec* controlFile, uint32_t index, FileSpec** file,
                          FileOrigin origin = FileOrigin::scene);
bool AnioDeleteReference(const FileSpec* controlFile, uint32_t index, FileSpec** file);

}  // namespace engine
