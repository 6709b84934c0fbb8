#include "engine/maps/pages/page_directory.h"

#include <algorithm>
#include <memory>
#include <tuple>
#include <utility>

#include "engine/maps/images/map_cache.h"
#include "engine/maps/pages/page_cache.h"
#include "engine/maps/pages/shadow_buffer_record.h"
#include "engine/media/texel_formats.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"

namespace engine {
namespace {

// ---- The stored form, in the machine's byte order ----
//
// The fields that a record has in memory too are listed once, for both ways.

struct StoredHeader {
  static constexpr uint32_t kMagic = 0x43414348, kVersion = 6;

  uint32_t magic = kMagic;
  uint32_t version = kVersion;
  uint32_t key = 0;
  uint32_t checksum = 0;  // of the directory, then of this page with a 0 here
  uint64_t end = 0;
  uint32_t freeRunCount = 0, mapCount = 0, shadowBufferCount = 0;
  uint8_t unused[kPageSize - 36] = {};
};
static_assert(sizeof(StoredHeader) == kPageSize);

struct StoredRun {
  uint32_t pageCount = 0;
  uint32_t unused = 0;
  uint64_t offset = 0;
};
static_assert(sizeof(StoredRun) == 16);

struct StoredMap {
  uint32_t pageCount = 0;
  uint32_t matteStamp = 0;
  uint64_t offset = 0;
  PathHash imageFile, matteFile;
  double frameDuration = 0;
  uint32_t effectCode = 0;
  uint32_t imageStamp = 0;
  Rect imageRect;
  AlphaColor background;
  int32_t frameNumber = 0;
  uint32_t faceCount = 0, depthCode = 0, tilesAcross = 0;
  uint8_t opaque = 0, converted = 0, isStill = 0, hasToneCurve = 0;
  float gamma = 0;

  static auto Fields(auto& map) {
    return std::tie(map.imageFile, map.matteFile, map.imageStamp, map.matteStamp, map.gamma, map.effectCode,
                    map.imageRect, map.background, map.frameNumber, map.frameDuration, map.faceCount,
                    map.depthCode, map.tilesAcross, map.opaque, map.converted, map.isStill, map.hasToneCurve);
  }
};
static_assert(sizeof(StoredMap) == 112);

// Follows a map of depth 8, for each face.
constexpr uint64_t kPaletteSize = 256 * sizeof(AlphaColor);

struct StoredShadowBuffer {
  uint32_t pageCount = 0;
  uint32_t fileStamp = 0;
  uint64_t offset = 0;
  Matrix4d matrix;
  BufferProjection projection;
  float nearest = 0, farthest = 0;
  PathHash file;
  Rect rect;
  uint32_t tilesAcross = 0;
  uint8_t isFromFile = 0;
  uint8_t padding[3] = {};

  static auto Fields(auto& buffer) {
    return std::tie(buffer.matrix, buffer.projection, buffer.nearest, buffer.farthest, buffer.file,
                    buffer.fileStamp, buffer.rect, buffer.tilesAcross, buffer.isFromFile);
  }
};
static_assert(sizeof(StoredShadowBuffer) == 248);

struct DirectoryFile {
  FileSpec* file;
  uint64_t position = pageDirectory.end;
  uint32_t checksum = 2166136261;

  void Read(void* bytes, uint64_t size) {
    AnioReadAt(file, bytes, size, int64_t(position));
    Pass(bytes, size);
  }
  void Write(const void* bytes, uint64_t size) {
    AnioWriteAt(file, bytes, size, int64_t(position));
    Pass(bytes, size);
  }
  void Pass(const void* bytes, uint64_t size) {
    position += size;
    const auto* next = static_cast<const uint8_t*>(bytes);
    for (const uint8_t* end = next + size; next != end; ++next) checksum = (checksum ^ *next) * 16777619;
  }
};

// ---- What can be right ----

bool IsInsidePages(const auto& stored) {
  return stored.pageCount > 0 && stored.offset >= kPageSize && stored.offset % kPageSize == 0 &&
         stored.offset < pageDirectory.end &&
         stored.pageCount <= (pageDirectory.end - stored.offset) / kPageSize;
}

// 0 when the image can't be right.
uint64_t PagesPerFace(const Rect& rect, uint32_t depthCode, uint32_t tilesAcross) {
  const TexelFormat format = TexelFormatOf(depthCode);
  const int64_t width = int64_t{rect.right} - rect.left, height = int64_t{rect.bottom} - rect.top;
  if (format.bytes == 0 || width <= 0 || height <= 0 || width != rect.width || height != rect.height)
    return 0;
  const uint64_t columns = (uint64_t(width) + format.tileWidth - 1) / format.tileWidth;
  const uint64_t rows = (uint64_t(height) + format.tileRows - 1) / format.tileRows;
  return columns == tilesAcross ? columns * rows : 0;
}

uint64_t PagesPerFace(const CachedMapRec& map) {
  return map.faceCount == 1 || map.faceCount == CachedMapRec::kMaximumFaces
             ? PagesPerFace(map.imageRect, map.depthCode, map.tilesAcross)
             : 0;
}

uint64_t PageCount(const CachedMapRec& map) { return PagesPerFace(map) * map.faceCount; }
uint64_t PageCount(const ShadowBufferRec& buffer) {
  return PagesPerFace(buffer.rect, 32, buffer.tilesAcross);
}

bool FitsItsRun(const auto& record) {
  return record.pageRun && PageCount(record) == record.pageRun->pageCount && record.pageRun->pageCount > 0;
}

// ---- Reading ----

PageRun* NewRun(const auto& stored) {
  auto* pageRun = IsInsidePages(stored) ? CacheNew<PageRun>() : nullptr;
  if (!pageRun) return nullptr;
  pageRun->pageCount = stored.pageCount;
  pageRun->offset = stored.offset;
  return pageRun;
}

PageDesc* NewPages(uint64_t offset, uint64_t count) {
  auto* pages = static_cast<PageDesc*>(CacheAlloc(count * sizeof(PageDesc)));
  for (uint64_t i = 0; pages && i < count; ++i) pages[i] = {.offset = offset + i * kPageSize};
  return pages;
}

bool ReadFreeRun(DirectoryFile& in) {
  StoredRun stored;
  in.Read(&stored, sizeof stored);
  PageRun* pageRun = NewRun(stored);
  if (pageRun) pageDirectory.freeRuns.AddLast(pageRun);
  return pageRun;
}

bool ReadMap(DirectoryFile& in) {
  StoredMap stored;
  in.Read(&stored, sizeof stored);
  auto* map = CacheNew<CachedMapRec>();
  if (!map) return false;
  pageDirectory.maps.AddLast(map);
  map->pageRun = NewRun(stored);
  StoredMap::Fields(*map) = StoredMap::Fields(stored);
  if (!FitsItsRun(*map)) return false;

  const uint64_t facePages = PagesPerFace(*map);
  for (uint32_t face = 0; face < map->faceCount; ++face) {
    map->pages[face] = NewPages(stored.offset + face * facePages * kPageSize, facePages);
    if (!map->pages[face]) return false;
    if (map->depthCode != 8) continue;
    map->palettes[face] = static_cast<AlphaColor*>(CacheAlloc(kPaletteSize));
    if (!map->palettes[face]) return false;
    in.Read(map->palettes[face], kPaletteSize);
  }
  return true;
}

bool ReadShadowBuffer(DirectoryFile& in) {
  StoredShadowBuffer stored;
  in.Read(&stored, sizeof stored);
  auto* buffer = CacheNew<ShadowBufferRec>();
  if (!buffer) return false;
  pageDirectory.shadowBuffers.AddLast(buffer);
  buffer->pageRun = NewRun(stored);
  StoredShadowBuffer::Fields(*buffer) = StoredShadowBuffer::Fields(stored);
  buffer->isInherited = true;
  if (!FitsItsRun(*buffer)) return false;
  buffer->pages = NewPages(stored.offset, stored.pageCount);
  return buffer->pages;
}

bool ReadRecords(DirectoryFile& in, uint32_t count, bool (*readRecord)(DirectoryFile&)) {
  while (count > 0 && readRecord(in)) --count;
  return count == 0;
}

// Images that shared pages would spoil each other.
bool RunsOverlap() {
  const PageDirectory& directory = pageDirectory;
  const uint64_t count =
      uint64_t{directory.freeRuns.count} + directory.maps.count + directory.shadowBuffers.count;
  if (count == 0) return false;
  using Runs = std::unique_ptr<const PageRun*[], decltype(&EngineFree)>;
  const Runs runs(static_cast<const PageRun**>(EngineAlloc(count * sizeof(PageRun*))), EngineFree);
  if (!runs) return true;
  const PageRun** next = runs.get();
  for (const PageRun* free = directory.freeRuns.head; free; free = free->next) *next++ = free;
  for (const CachedMapRec* map = directory.maps.head; map; map = map->next) *next++ = map->pageRun;
  for (const ShadowBufferRec* buffer = directory.shadowBuffers.head; buffer; buffer = buffer->next) {
    *next++ = buffer->pageRun;
  }
  std::sort(runs.get(), next, [](auto* a, auto* b) { return a->offset < b->offset; });
  return std::adjacent_find(runs.get(), next, [](auto* a, auto* b) {
           return b->offset - a->offset < uint64_t{a->pageCount} * kPageSize;
         }) != next;
}

}  // namespace

bool ReadPageDirectory(FileSpec* file) {
  StoredHeader header;
  AnioReadAt(file, &header, sizeof header, 0);
  if (header.magic != StoredHeader::kMagic || header.version != StoredHeader::kVersion ||
      header.key != uint32_t(run.cacheStamp) || header.end == 0 || header.end % kPageSize != 0 ||
      header.end > uint64_t(AnioGetFileLength(file)))
    return false;
  pageDirectory.end = header.end;

  DirectoryFile in{file};
  if (!ReadRecords(in, header.freeRunCount, ReadFreeRun) || !ReadRecords(in, header.mapCount, ReadMap) ||
      !ReadRecords(in, header.shadowBufferCount, ReadShadowBuffer))
    return false;
  const uint32_t checksum = std::exchange(header.checksum, 0);
  in.Pass(&header, sizeof header);
  return in.checksum == checksum && !RunsOverlap() && !errors.AbortFlag;
}

// ---- Writing ----

namespace {

bool AreWritten(const PageDesc* pages, uint64_t count) {
  return pages && std::none_of(pages, pages + count,
                               [](const PageDesc& page) { return page.offset & PageDesc::kNeverWritten; });
}

bool IsComplete(const CachedMapRec& map) {
  if (!FitsItsRun(map)) return false;
  for (uint32_t face = 0; face < map.faceCount; ++face) {
    if (!AreWritten(map.pages[face], PagesPerFace(map))) return false;
    if (map.depthCode == 8 && !map.palettes[face]) return false;
  }
  return true;
}

bool IsComplete(const ShadowBufferRec& buffer) {
  return FitsItsRun(buffer) && AreWritten(buffer.pages, buffer.pageRun->pageCount);
}

// Nobody could finish an image of this run in a later one.
template <class Record>
void FreeUnfinished(const RecordList<Record>& list) {
  for (Record* record = list.head; record; record = record->next) {
    if (record->pageRun && !IsComplete(*record)) CacbFreeRun(std::exchange(record->pageRun, nullptr));
  }
}

template <class Stored>
Stored StoredRecord(const auto& record) {
  Stored stored;
  Stored::Fields(stored) = Stored::Fields(record);
  stored.pageCount = record.pageRun->pageCount;
  stored.offset = record.pageRun->offset;
  return stored;
}

void WriteMap(DirectoryFile& out, const CachedMapRec& map) {
  const auto stored = StoredRecord<StoredMap>(map);
  out.Write(&stored, sizeof stored);
  for (uint32_t face = 0; map.depthCode == 8 && face < map.faceCount; ++face) {
    out.Write(map.palettes[face], kPaletteSize);
  }
}

}  // namespace

void WritePageDirectory(FileSpec* file) {
  FreeUnfinished(pageDirectory.maps);
  FreeUnfinished(pageDirectory.shadowBuffers);

  StoredHeader header;
  header.key = uint32_t(run.cacheStamp) & 0x7FFFFFFF;
  header.end = pageDirectory.end;
  DirectoryFile out{file};
  for (const PageRun* free = pageDirectory.freeRuns.head; free; free = free->next) {
    const StoredRun stored = {.pageCount = free->pageCount, .offset = free->offset};
    out.Write(&stored, sizeof stored);
    ++header.freeRunCount;
  }
  for (const CachedMapRec* map = pageDirectory.maps.head; map; map = map->next) {
    if (!map->pageRun) continue;
    WriteMap(out, *map);
    ++header.mapCount;
  }
  for (const ShadowBufferRec* buffer = pageDirectory.shadowBuffers.head; buffer; buffer = buffer->next) {
    if (!buffer->pageRun) continue;
    const auto stored = StoredRecord<StoredShadowBuffer>(*buffer);
    out.Write(&stored, sizeof stored);
    ++header.shadowBufferCount;
  }
  out.Pass(&header, sizeof header);
  header.checksum = out.checksum;

  // The header vouches for all the rest, so that has to be on the disk first.
  if (header.end > kPageSize) AnioFlush(file);
  AnioWriteAt(file, &header, sizeof header, 0);
}

// ---- Freeing ----

static void FreeRecord(PageRun* pageRun) { CacheFree(pageRun); }

static void FreeRecord(CachedMapRec* map) {
  for (PageDesc* pages : map->pages) CacheFree(pages);
  for (AlphaColor* palette : map->palettes) CacheFree(palette);
  CacheFree(map->pageRun);
  CacheFree(map);
}

static void FreeRecord(ShadowBufferRec* buffer) {
  CacheFree(buffer->pages);
  CacheFree(buffer->pageRun);
  CacheFree(buffer);
}

template <class Record>
static void FreeRecords(const RecordList<Record>& list) {
  for (Record *record = list.head, *next; record; record = next) {
    next = record->next;
    FreeRecord(record);
  }
}

void CacbFreeDirectory() {
  FreeRecords(pageDirectory.freeRuns);
  FreeRecords(pageDirectory.maps);
  FreeRecords(pageDirectory.shadowBuffers);
  pageDirectory = {.runClock = pageDirectory.runClock};
}

}  // namespace engine
