#include "framework/foundation/resources/resource_file.h"

#include <algorithm>
#include <cstdlib>
#include <new>
#include <string>
#include <utility>

#include "framework/foundation/resources/resource_map.h"

namespace {

constexpr int32_t kSlotCount = 10;

struct ResourceFiles {
  std::unique_ptr<ResourceMap> slots[kSlotCount];
  int32_t current = 1;
  int64_t askedFirst = 0;  // a stamp
  int16_t error = 0;
  int16_t handleError = 0;
};
ResourceFiles files;

// Stands in front of the data.
struct alignas(16) HandleHeader {
  uint8_t* data;
  int32_t size;
};
static_assert(sizeof(HandleHeader) == 16);

}  // namespace

static ResourceMap* FileInSlot(int32_t file) {
  return file >= 1 && file <= kSlotCount ? files.slots[file - 1].get() : nullptr;
}

static ResourceMap* CurrentFile() {
  ResourceMap* current = FileInSlot(files.current);
  if (!current) files.error = kResNoCurrentFile;
  return current;
}

static ResHandle Load(const ResourceMap& file, ResourceEntry& entry) {
  if (entry.handle) return entry.handle;
  const int32_t length = file.DataLength(entry);
  if (length == 0) return nullptr;
  const ResHandle loaded = ResHandleNew(length);
  if (!loaded) return nullptr;
  if (!file.ReadData(entry, *loaded, length)) {
    std::free(loaded);
    return nullptr;
  }
  return entry.handle = loaded;
}

// For one user more.
static ResHandle Take(const ResourceMap& file, ResourceEntry& entry) {
  const ResHandle loaded = Load(file, entry);
  if (loaded) ++entry.userCount;
  return loaded;
}

// Entries of a damaged file can share their data: it is enough to load as much as the file is long.
static void Preload(ResourceMap& file) {
  int64_t bytesLeft = file.GetFileLength();
  for (ResourceType& type : file.types) {
    for (ResourceEntry& entry : type.entries) {
      if (!entry.isPreloaded || bytesLeft < file.DataLength(entry)) continue;
      if (const ResHandle loaded = Load(file, entry)) bytesLeft -= ResHandleSize(loaded);
    }
  }
}

int32_t ResFileOpen(const char* path) {
  files.error = 0;
  const auto slot = std::find(std::begin(files.slots), std::end(files.slots), nullptr);
  if (slot == std::end(files.slots)) return 0;
  try {
    *slot = ResourceMap::Open(path);
  } catch (const std::bad_alloc&) {
  }
  if (!*slot) return 0;
  Preload(**slot);
  return files.current = int32_t(slot - files.slots) + 1;
}

int32_t ResFileOpenPascal(const PString& path) { return ResFileOpen(std::string(path.View()).c_str()); }

int32_t ResFileOpenPlugin(int32_t kind, const PString& name) {
  if (kind != 69) return ResFileOpenPascal(name);
  const std::string_view own = name.View();
  if (own == ".." || own.find_first_of(std::string_view("/\\\0", 3)) != own.npos) return 0;
  return ResFileOpen(("./Zq Sockets/" + std::string(own) + ".rsrc").c_str());
}

void ResFileClose(int32_t file) {
  ResourceMap* closed = FileInSlot(file);
  if (!closed) return;
  for (const ResourceType& type : closed->types) {
    for (const ResourceEntry& entry : type.entries) std::free(entry.handle);
  }
  files.slots[file - 1].reset();
}

void ResFileResetAll() { files = ResourceFiles(); }

int32_t ResFileGetCurrent() { return files.current; }

void ResFileUse(int32_t file) { files.current = file; }

int64_t ResFileGetStamp(int32_t file) {
  const ResourceMap* const opened = FileInSlot(file);
  return opened ? opened->GetStamp() : 0;
}

int16_t ResFileGetError() { return files.error; }

int32_t ResFileCountTypes() {
  const ResourceMap* file = CurrentFile();
  return file ? int32_t(file->types.size()) : -1;
}

void ResFileGetIndType(uint32_t& type, int32_t index) {
  const ResourceMap* file = CurrentFile();
  if (!file) return;
  if (index < 1 || size_t(index) > file->types.size()) {
    files.error = kResNotFound;
  } else {
    type = file->types[size_t(index) - 1].code;
  }
}

static int32_t CountIn(ResourceMap* file, uint32_t code) {
  const ResourceType* type = file ? file->FindType(code) : nullptr;
  return type ? int32_t(type->entries.size()) : 0;
}

int32_t ResFileCount1(uint32_t type) {
  ResourceMap* file = CurrentFile();
  if (file && !file->FindType(type)) files.error = kResNoSuchHandleOrType;
  return CountIn(file, type);
}

static ResourceEntry* FindEntry(ResourceMap& file, uint32_t code, int16_t id) {
  ResourceType* type = file.FindType(code);
  if (!type) return nullptr;
  const auto found = std::ranges::find(type->entries, id, &ResourceEntry::id);
  return found == type->entries.end() ? nullptr : &*found;
}

ResHandle ResFileGet(uint32_t type, int16_t id) {
  files.error = 0;
  ResourceMap* file = CurrentFile();
  if (!file) return nullptr;
  if (ResourceEntry* entry = FindEntry(*file, type, id)) return Take(*file, *entry);
  files.error = kResNotFound;
  return nullptr;
}

ResHandle ResFileGetInd1(uint32_t type, int32_t index) {
  ResourceMap* file = FileInSlot(files.current);
  if (index < 1 || index > CountIn(file, type)) return nullptr;
  return Take(*file, file->FindType(type)->entries[size_t(index) - 1]);
}

int32_t ResFileCountAllTypes() {
  size_t count = 0;
  for (const auto& file : files.slots) count += file ? file->types.size() : 0;
  return int32_t(count);
}

int32_t ResFileCount(uint32_t type) {
  int32_t count = 0;
  bool isKnown = false;
  for (const auto& file : files.slots) {
    count += CountIn(file.get(), type);
    isKnown |= file && file->FindType(type);
  }
  if (!isKnown) files.error = kResNoSuchHandleOrType;
  return count;
}

int64_t ResFileAskFirst(int64_t stamp) { return std::exchange(files.askedFirst, stamp); }

static ResourceMap* FindFileWith(uint32_t type, int16_t id) {
  ResourceMap* found = nullptr;
  for (const auto& file : files.slots) {
    if (!file || !FindEntry(*file, type, id)) continue;
    found = file.get();
    if (found->GetStamp() == files.askedFirst) break;
  }
  return found;
}

ResHandle ResFileGetAny(uint32_t type, int16_t id) {
  ResourceMap* const file = FindFileWith(type, id);
  const ResHandle loaded = file ? Take(*file, *FindEntry(*file, type, id)) : nullptr;
  if (!loaded) files.error = file ? kResNotLoaded : kResNotFound;
  return loaded;
}

int64_t ResFileFindAny(uint32_t type, int16_t id) {
  const ResourceMap* const file = FindFileWith(type, id);
  return file ? file->GetStamp() : 0;
}

ResHandle ResFileGetInd(uint32_t type, int32_t index) {
  if (index < 1) return nullptr;
  for (const auto& file : files.slots) {
    const int32_t count = CountIn(file.get(), type);
    if (index <= count) return Take(*file, file->FindType(type)->entries[size_t(index) - 1]);
    index -= count;
  }
  return nullptr;
}

static PString NameOf(const ResourceEntry& entry) {
  PString name;
  if (entry.name) {
    name.length = entry.name[0];
    std::copy_n(entry.name + 1, name.length, name.text);
  }
  return name;
}

ResHandle ResFileGetNamed(uint32_t type, const PString& name) {
  const auto file = std::ranges::find_if(files.slots, [](const auto& slot) { return slot != nullptr; });
  if (ResourceType* found = file == std::end(files.slots) ? nullptr : (*file)->FindType(type)) {
    for (ResourceEntry& entry : found->entries) {
      if (entry.name && ComparePStrings(NameOf(entry), name) == 0) return Take(**file, entry);
    }
  }
  files.error = kResNotFound;
  return nullptr;
}

namespace {

struct LoadedResource {
  const ResourceType* type = nullptr;
  ResourceEntry* entry = nullptr;
};

LoadedResource FindLoaded(ResHandle handle) {
  for (const auto& file : files.slots) {
    if (!file || !handle) continue;
    for (ResourceType& type : file->types) {
      const auto entry = std::ranges::find(type.entries, handle, &ResourceEntry::handle);
      if (entry != type.entries.end()) return {&type, &*entry};
    }
  }
  return {};
}

}  // namespace

bool ResFileGetInfo(ResHandle resource, int16_t& id, uint32_t& type, PString& name) {
  const LoadedResource found = FindLoaded(resource);
  if (!found.entry) {
    files.error = kResNoSuchHandleOrType;
    return false;
  }
  id = found.entry->id;
  type = found.type->code;
  name = NameOf(*found.entry);
  return true;
}

void ResFileRelease(ResHandle resource) {
  ResourceEntry* const entry = FindLoaded(resource).entry;
  if (!entry) {
    files.error = kResNoSuchHandleOrType;
  } else if (--entry->userCount <= 0) {
    ResHandleDispose(resource);
  }
}

static HandleHeader* HeaderOf(ResHandle handle) { return reinterpret_cast<HandleHeader*>(handle); }

// Makes a handle or changes the size of one.
static ResHandle Allocate(HandleHeader* old, int32_t size) {
  auto* header =
      size < 0 ? nullptr : static_cast<HandleHeader*>(std::realloc(old, sizeof(HandleHeader) + size_t(size)));
  files.handleError = header ? 0 : kHandleNoMemory;
  if (!header) return nullptr;
  header->data = reinterpret_cast<uint8_t*>(header + 1);
  header->size = size;
  return &header->data;
}

ResHandle ResHandleNew(int32_t size) { return Allocate(nullptr, size); }

ResHandle ResHandleResize(ResHandle handle, int32_t size) {
  ResourceEntry* owner = FindLoaded(handle).entry;
  const ResHandle resized = Allocate(HeaderOf(handle), size);
  if (owner && resized) owner->handle = resized;
  return resized;
}

int32_t ResHandleSize(ResHandle handle) {
  if (handle) return HeaderOf(handle)->size;
  files.handleError = kHandleSizeOfNull;
  return 0;
}

int16_t ResHandleDispose(ResHandle handle) {
  if (!handle) return files.handleError = kHandleDisposeNull;
  if (ResourceEntry* owner = FindLoaded(handle).entry) {
    owner->handle = nullptr;
    owner->userCount = 0;
  }
  std::free(handle);
  return 0;
}

ResHandle ResHandleFromData(const void* data) {
  if (!data) return nullptr;
  return &(static_cast<HandleHeader*>(const_cast<void*>(data)) - 1)->data;
}

int16_t ResHandleGetError() { return files.handleError; }
