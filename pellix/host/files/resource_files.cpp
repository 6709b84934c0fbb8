#include <memory>

#include "pellix/host/calls.h"
#include "pellix/host/files/file_ref.h"
#include "pellix/host/files/resource_file.h"

ZqResourceFile* Zq_OpenResourceFile(ZqFile* file) {
  return With<ZqFile, ZqResourceFile*>(file, nullptr, [](const Zq_FileRef& reference) -> ZqResourceFile* {
    const int16_t number = MacOpenResFileRef(reference.GetPath());
    if (number == 0) return nullptr;
    auto* const resources = new (std::nothrow) Zq_ResourceFile{number};
    if (!resources) MacCloseResFile(number);
    return HandleOf<ZqResourceFile>(resources);
  });
}

void Zq_CloseResourceFile(ZqResourceFile* resources) {
  With(resources, [](Zq_ResourceFile& file) {
    MacCloseResFile(file.number);
    delete &file;
  });
}

void* Zq_GetResource(ZqResourceFile* resources, uint32_t type, int32_t id, int32_t* size) {
  if (!resources) return nullptr;
  const int16_t current = MacCurResFile();
  MacUseResFile(Behind(resources)->number);
  const MacHandle resource = id == int16_t(id) ? MacGet1Resource(type, int16_t(id)) : nullptr;
  MacUseResFile(current);
  SetOut(size, resource ? MacGetHandleSize(resource) : 0);
  return resource ? *resource : nullptr;
}

void Zq_ReleaseResource(void* resource) {
  if (resource) MacReleaseResource(MacRecoverHandle(resource));
}
