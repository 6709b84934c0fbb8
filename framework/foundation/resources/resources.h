#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "common/pstring.h"
#include "framework/foundation/resources/resource_file.h"
#include "framework/foundation/streams/file_path.h"
#include "zavuv/path.h"

// Resource files as the rest of the system sees them. Files are numbered from 1 to 10, the last opened one is
// the current one. Calls with a 1 in their name look only there; the others look into all, those opened last
// first. No call throws: null and 0 mean failure, and the two error calls know why.

using MacHandle = ResHandle;  // points at the address of the data

int16_t MacOpenResFile(const FWFilePath& path);
inline int16_t MacOpenResFileRef(const Zavuv::FS_Path& path) {
  return MacOpenResFile(path.FileText().c_str());
}
void MacCloseResFile(int16_t file);
int16_t MacCurResFile();
void MacUseResFile(int16_t file);

// While one lives, a file is asked before all others. It is known by its stamp, so that another one that
// takes its place later is not meant.
class FWFirstResourceFile {
 public:
  explicit FWFirstResourceFile(int64_t stamp) : before(ResFileAskFirst(stamp)) {}
  ~FWFirstResourceFile() { ResFileAskFirst(before); }
  FWFirstResourceFile(const FWFirstResourceFile&) = delete;

  static int64_t StampOf(int16_t file) { return ResFileGetStamp(file); }

 private:
  const int64_t before;
};

int16_t MacCount1Types();
uint32_t MacGet1IndType(int16_t index);  // indexes count from 1
int16_t MacCount1Resources(uint32_t type);
MacHandle MacGet1Resource(uint32_t type, int16_t id);
MacHandle MacGet1IndResource(uint32_t type, int16_t index);

int16_t MacCountTypes();
uint32_t MacGetIndType(int16_t index);  // of the current file as well
int16_t MacCountResources(uint32_t type);
MacHandle MacGetResource(uint32_t type, int16_t id);
MacHandle MacGetIndResource(uint32_t type, int16_t index);  // counts from the file with the lowest number

void MacGetResInfo(MacHandle resource, int32_t* id, uint32_t* type, PString* name);
void MacReleaseResource(MacHandle resource);
int16_t MacResError();

MacHandle MacNewHandle(int32_t size);
int16_t MacDisposeHandle(MacHandle handle);
int32_t MacGetHandleSize(MacHandle handle);
inline void MacHLock(MacHandle) {}  // handles never move
inline void MacHUnlock(MacHandle) {}
MacHandle MacRecoverHandle(const void* data);
int16_t MacMemError();

// Releases a resource at its end. The handle can be null.
class FWHeldResource {
 public:
  explicit FWHeldResource(MacHandle taken) : handle(taken) {}
  ~FWHeldResource() {
    if (handle) MacReleaseResource(handle);
  }
  FWHeldResource(const FWHeldResource&) = delete;

  explicit operator bool() const { return handle != nullptr; }
  std::span<const uint8_t> GetBytes() const {
    if (!handle) return {};
    return {*handle, size_t(MacGetHandleSize(handle))};
  }

 private:
  const MacHandle handle;
};

// A copy of a resource's bytes; empty when there is none.
class FWResourceBuffer {
 public:
  FWResourceBuffer(uint32_t type, int16_t id);
  const uint8_t* GetData() const { return bytes.get(); }
  int32_t GetSize() const { return size; }

 private:
  std::unique_ptr<uint8_t[]> bytes;
  int32_t size = 0;
};
