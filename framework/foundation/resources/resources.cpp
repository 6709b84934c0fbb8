#include "framework/foundation/resources/resources.h"

#include <algorithm>
#include <string_view>

#include "common/byte_reader.h"
#include "common/four_char_code.h"
#include "framework/foundation/text/strings.h"

int16_t MacOpenResFile(const FWFilePath& path) { return int16_t(ResFileOpen(path.GetText())); }
void MacCloseResFile(int16_t file) { ResFileClose(file); }
int16_t MacCurResFile() { return int16_t(ResFileGetCurrent()); }
void MacUseResFile(int16_t file) { ResFileUse(file); }

int16_t MacCount1Types() { return int16_t(ResFileCountTypes()); }

uint32_t MacGet1IndType(int16_t index) {
  uint32_t type = 0;
  ResFileGetIndType(type, index);
  return type;
}

int16_t MacCount1Resources(uint32_t type) { return int16_t(ResFileCount1(type)); }
MacHandle MacGet1Resource(uint32_t type, int16_t id) { return ResFileGet(type, id); }
MacHandle MacGet1IndResource(uint32_t type, int16_t index) { return ResFileGetInd1(type, index); }

int16_t MacCountTypes() { return int16_t(ResFileCountAllTypes()); }
uint32_t MacGetIndType(int16_t index) { return MacGet1IndType(index); }
int16_t MacCountResources(uint32_t type) { return int16_t(ResFileCount(type)); }
MacHandle MacGetResource(uint32_t type, int16_t id) { return ResFileGetAny(type, id); }
MacHandle MacGetIndResource(uint32_t type, int16_t index) { return ResFileGetInd(type, index); }

void MacGetResInfo(MacHandle resource, int32_t* id, uint32_t* type, PString* name) {
  int16_t shortID;
  if (ResFileGetInfo(resource, shortID, *type, *name)) *id = shortID;
}

void MacReleaseResource(MacHandle resource) { ResFileRelease(resource); }
int16_t MacResError() { return ResFileGetError(); }

MacHandle MacNewHandle(int32_t size) { return ResHandleNew(size); }
int16_t MacDisposeHandle(MacHandle handle) { return ResHandleDispose(handle); }
int32_t MacGetHandleSize(MacHandle handle) { return ResHandleSize(handle); }
MacHandle MacRecoverHandle(const void* data) { return ResHandleFromData(data); }
int16_t MacMemError() { return ResHandleGetError(); }

FWResourceBuffer::FWResourceBuffer(uint32_t type, int16_t id) {
  const FWHeldResource resource(MacGetResource(type, id));
  if (!resource) return;
  const Bytes stored = resource.GetBytes();
  size = int32_t(stored.size());
  bytes = std::make_unique_for_overwrite<uint8_t[]>(stored.size());
  std::ranges::copy(stored, bytes.get());
}

// A count of 16 bits, then that many texts behind their lengths.
void FWString::SetFromStringList(int32_t resourceID, int32_t index) {
  const FWResourceBuffer list(FourCC("STR#"), int16_t(resourceID));
  ByteReader in({list.GetData(), size_t(list.GetSize())});
  const auto count = in.Read<uint16_t>();
  Bytes item;
  for (int32_t i = 1; i <= index && index <= count; ++i) item = in.Take(in.Read<uint8_t>());
  *this = std::string_view(reinterpret_cast<const char*>(item.data()), item.size());
}
