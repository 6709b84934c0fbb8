#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

// Files by native path. Only regular files count: a folder neither opens nor exists here.
namespace platform {

enum class FileAccess {
  read,             // existing; others may read
  readWrite,        // existing; exclusive
  keepReadWrite,    // created, or as it is; exclusive
  write,            // existing; exclusive
  createReadWrite,  // created, or emptied once the exclusive lock is held
  createWrite,
};

constexpr int kNoFile = -1;

int OpenFile(const char* path, FileAccess access);  // kNoFile when the system or another's lock refuses

// To read and write, with an exclusive lock. Refuses whatever has this name already, a link to nowhere too.
int OpenNewFile(const char* path, unsigned permissions = 0666);

int OpenNamelessFile(const char* folder);  // to read and write; gone once it is closed
bool CloseFile(int file);
bool LockFile(int file, bool isExclusive);  // false only while another one holds it

// Both move as many bytes as asked unless the file ends or the system fails; the count tells.
size_t ReadFile(int file, void* bytes, size_t count);
size_t ReadFileAt(int file, void* bytes, size_t count, int64_t position);  // leaves the file position alone
size_t WriteFile(int file, const void* bytes, size_t count);
size_t WriteFileAt(int file, const void* bytes, size_t count, int64_t position);

bool SeekFile(int file, int64_t position);
int64_t FilePosition(int file);  // -1 on failure
int64_t FileLength(int file);    // -1 on failure

// Another number once a file has changed, even one whose date was set to an old one. 0 when there is none.
uint64_t FileState(const char* path);
bool CutFile(int file, int64_t length);
bool FlushFile(int file);  // down to the disk

// Gives what the disk holds of a part back to others: zeros from now on. False where the system can't.
bool EmptyFilePart(int file, int64_t position, int64_t count);

bool FileExists(const char* path);
bool DeleteFile(const char* path);                // refuses a file that is open elsewhere in this system
bool MoveFile(const char* from, const char* to);  // replaces a file with a whole one
bool RenameToFreeName(const char* from, const char* to);  // files and folders, on one device

// With its rights and its time. Nobody ever meets half a copy.
bool CopyOpenFile(int file, const char* to, bool replaces);
bool MoveAcrossDevices(const char* from, const char* to, bool replaces);  // a file, by way of a copy
int64_t FreeDiskSpace(const char* folder);                                // -1 on failure

// Scenes come from systems that ignore case in file names: the existing file whose path differs from this one
// only in the case of letters, or an empty text.
std::string FindFileIgnoringCase(const char* path);

}  // namespace platform
