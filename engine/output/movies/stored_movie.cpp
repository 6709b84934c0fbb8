#include "engine/output/movies/stored_movie.h"

#include <zlib.h>  // which libpng needs

#include <utility>

#include "engine/runtime/buffered_file.h"
#include "engine/runtime/heaps.h"

namespace engine {

Atom FindAtom(Atom parent, std::initializer_list<uint32_t> path) {
  for (const uint32_t wanted : path) {
    Atom found;
    ForEachAtom(parent, [&](uint32_t type, Atom content, Atom) {
      if (type == wanted && found.empty()) found = content;
    });
    parent = found;
  }
  return parent;
}

StoredMovie::~StoredMovie() {
  BfioCloseRead(file);
  EngineFree(moovBlock);
}

static void ReadMoov(StoredMovie& movie, uint64_t size, uint32_t tag, int32_t errorNumber) {
  if (size == 0) return;
  auto* bytes = static_cast<uint8_t*>(EngineAlloc(size));
  if (!bytes) return ReportOutOfMemory(tag, errorNumber, size, movie.file);
  BfioReadBlock(movie.file, bytes, size);
  movie.moovBlock = bytes;
  movie.moov = {bytes, size};
}

// Some programs pack the 'moov'. Then it holds a 'cmov', which tells how, and the packed atom behind its
// size.
static void UnpackMoov(StoredMovie& movie, uint32_t tag, int32_t errorNumber) {
  constexpr uint32_t kLargest = 1 << 28;  // enough for days, while a few bytes could claim gigabytes
  const Atom method = FindAtom(movie.moov, {FourCC("cmov"), FourCC("dcom")});
  const Atom packed = FindAtom(movie.moov, {FourCC("cmov"), FourCC("cmvd")});
  if (method.size() < 4 || packed.size() < 4 || LoadBigEndian<uint32_t>(&method[0]) != FourCC("zlib")) return;
  uLongf size = LoadBigEndian<uint32_t>(&packed[0]);
  if (size == 0 || size > kLargest) return;
  auto* bytes = static_cast<uint8_t*>(EngineAlloc(size));
  if (!bytes) return ReportOutOfMemory(tag, errorNumber, size, movie.file);
  const bool isSound = uncompress(bytes, &size, &packed[4], packed.size() - 4) == Z_OK;
  EngineFree(std::exchange(movie.moovBlock, bytes));
  movie.moov = FindAtom({bytes, isSound ? size : 0}, {FourCC("moov")});
}

// False when the file is no movie of that kind.
static bool ReadAtoms(StoredMovie& movie, uint32_t tag, int32_t errorNumber) {
  constexpr size_t kMostAtoms = 10'000;
  movie.length = BfioGetLength(movie.file);
  for (int64_t start = 0; start < movie.length && !errors.AbortFlag;) {
    const int64_t left = movie.length - start;
    if (left < 8 || movie.bounds.size() == kMostAtoms) return false;
    BfioSeek(movie.file, start);
    uint64_t size = BfioReadLong(movie.file);
    const uint32_t type = BfioReadLong(movie.file);
    const uint64_t headerSize = size == 1 ? 16 : 8;
    if (size == 1 && left >= 16) size = BfioReadNumber<uint64_t>(movie.file);
    if (size < headerSize || size > uint64_t(left) || type == FourCC("moof")) return false;
    const int64_t end = start + int64_t(size);
    movie.bounds.push_back(uint64_t(start));
    if (start == 0 && type == FourCC("ftyp")) movie.typeEnd = end;
    if (type == FourCC("moov")) {
      if (movie.moovEnd) return false;
      movie.moovStart = start;
      movie.moovEnd = end;
      ReadMoov(movie, size - headerSize, tag, errorNumber);
      UnpackMoov(movie, tag, errorNumber);
    }
    start = end;
  }
  movie.bounds.push_back(uint64_t(movie.length));
  return FindAtom(movie.moov, {FourCC("mvhd")}).size() >= kSmallestHeader;
}

void OpenStoredMovie(StoredMovie& movie, uint32_t tag, int32_t errorNumber) {
  if (!BfioOpenRead(movie.file) || ReadAtoms(movie, tag, errorNumber)) return;
  ReportSystemError(tag, errorNumber, 1, movie.file);
}

}  // namespace engine
