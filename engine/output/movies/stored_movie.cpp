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

// ---- Atoms in files ----

namespace {

constexpr int32_t kMostAtoms = 10'000;

struct AtomHead {
  uint32_t type;
  uint64_t headSize, size;

  bool IsWhole(int64_t left) const { return size >= headSize && size <= uint64_t(left); }
};

AtomHead ReadHead(FileSpec* file, int64_t start, int64_t fileEnd) {
  uint8_t bytes[16] = {};
  AnioReadAt(file, bytes, std::min(uint64_t(fileEnd - start), sizeof bytes), start);
  const auto size = LoadBigEndian<uint32_t>(bytes), type = LoadBigEndian<uint32_t>(bytes + 4);
  if (size == 1) return {type, 16, LoadBigEndian<uint64_t>(bytes + 8)};
  return {type, 8, size};
}

// A frame that waited for its place, or another 'moov' that didn't count yet. Nothing follows either.
bool IsRest(const AtomHead& head, int64_t left) {
  if (head.type == FourCC("free")) return head.size == 0;
  return head.type == FourCC("moov") && (head.size == 0 || head.size >= uint64_t(left));
}

}  // namespace

int64_t EndOfMovie(FileSpec* file) {
  const int64_t length = AnioGetFileLength(file);
  bool hasData = false, hasMoov = false, hasMoovBehindData = false;
  int64_t end = 0;
  for (int32_t i = 0; i < kMostAtoms && end < length; ++i) {
    const AtomHead head = ReadHead(file, end, length);
    if (hasData && hasMoov && IsRest(head, length - end)) return end;
    // Somebody may have joined two movies.
    const bool isNextMovie =
        head.type == FourCC("ftyp") ? end > 0 : hasMoovBehindData && head.type == FourCC("mdat");
    if (isNextMovie || !head.IsWhole(length - end)) break;
    hasMoovBehindData = hasMoovBehindData || (hasData && head.type == FourCC("moov"));
    hasData = hasData || head.type == FourCC("mdat");
    hasMoov = hasMoov || head.type == FourCC("moov");
    end += int64_t(head.size);
  }
  return length;
}

// A program that was killed may have let another 'moov' count just before: the disk must know that first.
void CutRest(FileSpec* file, int64_t end) {
  if (AnioGetFileLength(file) == end) return;
  AnioFlush(file);
  AnioCut(file, end);
}

// False when the file is no movie of that kind.
static bool ReadAtoms(StoredMovie& movie, uint32_t tag, int32_t errorNumber) {
  movie.length = EndOfMovie(movie.file);
  for (int64_t start = 0; start < movie.length && !errors.AbortFlag;) {
    const int64_t left = movie.length - start;
    const AtomHead head = ReadHead(movie.file, start, movie.length);
    if (!head.IsWhole(left) || movie.bounds.size() == kMostAtoms || head.type == FourCC("moof")) return false;
    const int64_t end = start + int64_t(head.size);
    movie.bounds.push_back(uint64_t(start));
    if (start == 0 && head.type == FourCC("ftyp")) movie.typeEnd = end;
    if (head.type == FourCC("moov")) {
      if (movie.moovEnd) return false;
      movie.moovStart = start;
      movie.moovEnd = end;
      BfioSeek(movie.file, start + int64_t(head.headSize));
      ReadMoov(movie, head.size - head.headSize, tag, errorNumber);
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
