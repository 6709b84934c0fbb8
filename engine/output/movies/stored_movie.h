#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <vector>

#include "common/byte_order.h"
#include "common/four_char_code.h"

// A movie is a row of atoms: u32 size with these 8 bytes, u32 type, content. Size 1: a u64 size follows. What
// plays when stands in the 'moov', whose content is atoms too; the tracks in it tell where their chunks of
// data lie in the file.
namespace engine {

struct FileSpec;

using Atom = std::span<uint8_t>;  // its content

// ---- Atoms in memory ----

// Calls `visit` with the type, the content and the whole atom. Answers the size of all that are sound.
template <class Visit>
size_t ForEachAtom(Atom parent, Visit visit) {
  size_t position = 0;
  while (parent.size() - position >= 8) {
    const auto size = LoadBigEndian<uint32_t>(&parent[position]);
    if (size < 8 || size > parent.size() - position) break;
    const Atom whole = parent.subspan(position, size);
    visit(LoadBigEndian<uint32_t>(&whole[4]), whole.subspan(8), whole);
    position += size;
  }
  return position;
}

// The first one at the end of a path; empty when there is none.
Atom FindAtom(Atom parent, std::initializer_list<uint32_t> path);

template <class Visit>
void ForEachTrack(Atom moov, Visit visit) {
  ForEachAtom(moov, [&](uint32_t type, Atom content, Atom whole) {
    if (type == FourCC("trak")) visit(content, whole);
  });
}

// A number of 32 bits in the first version of an atom, of 64 in the next.
class Duration {
 public:
  Duration(Atom atom, size_t shortPosition, size_t longPosition)
      : isLong(atom[0] != 0), bytes(&atom[isLong ? longPosition : shortPosition]) {}

  uint64_t Get() const { return isLong ? LoadBigEndian<uint64_t>(bytes) : LoadBigEndian<uint32_t>(bytes); }
  void Set(uint64_t value) const {
    if (isLong) return StoreBigEndian(bytes, value);
    StoreBigEndian(bytes, uint32_t(std::min<uint64_t>(value, UINT32_MAX)));
  }

 private:
  bool isLong;
  uint8_t* bytes;
};

// The places of numbers that we need in a header that was checked for its size.
struct MovieHeader {
  explicit MovieHeader(Atom atom)
      : timeScale(&atom[atom[0] ? 20 : 12]), duration(atom, 16, 24), nextTrack(&atom[atom.size() - 4]) {}
  uint8_t* timeScale;
  Duration duration;
  uint8_t* nextTrack;
};
struct TrackHeader {
  explicit TrackHeader(Atom atom) : number(&atom[atom[0] ? 20 : 12]), duration(atom, 20, 28) {}
  uint8_t* number;
  Duration duration;
};
constexpr size_t kSmallestHeader = 84;  // of both kinds, and enough for all numbers above

// ---- Movies in files ----

struct StoredMovie {
  FileSpec* file;
  int64_t length = 0, typeEnd = 0;  // the type of the file stands first, when there is one
  int64_t moovStart = 0, moovEnd = 0;
  Atom moov;                     // unpacked
  uint8_t* moovBlock = nullptr;  // where it lies
  std::vector<uint64_t> bounds;  // where atoms begin, and the end

  explicit StoredMovie(FileSpec* movie) : file(movie) {}
  ~StoredMovie();
  StoredMovie(const StoredMovie&) = delete;
};

// Where the part of a movie file ends that counts. Behind the data and the 'moov' may lie what a program has
// left that was killed. The next change cuts it off.
int64_t EndOfMovie(FileSpec* file);
void CutRest(FileSpec* file, int64_t end);

// Leaves the file open for reading. What is no such movie is reported with the tag and the number.
void OpenStoredMovie(StoredMovie& movie, uint32_t tag, int32_t errorNumber);

}  // namespace engine
