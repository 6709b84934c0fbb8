#include <algorithm>
#include <utility>
#include <vector>

#include "common/four_char_code.h"
#include "engine/media/quicktime.h"
#include "engine/output/movies/movies.h"
#include "engine/output/movies/stored_movie.h"
#include "engine/runtime/buffered_file.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/temporary_file.h"

// Everything of the movie stays as it is but the places of its chunks: only whole tracks and their chunks are
// added.
namespace engine {
namespace {

constexpr uint32_t kTag = FourCC("QTUT");

// ---- Tracks ----

bool IsSound(Atom track) {
  const Atom handler = FindAtom(track, {FourCC("mdia"), FourCC("hdlr")});
  return handler.size() >= 12 && LoadBigEndian<uint32_t>(&handler[8]) == FourCC("soun");
}

// Whether a track is sound and has its data in its own file: others stay closed.
bool IsWhole(Atom track) {
  if (FindAtom(track, {FourCC("tkhd")}).size() < kSmallestHeader) return false;
  const Atom places = FindAtom(track, {FourCC("mdia"), FourCC("minf"), FourCC("dinf"), FourCC("dref")});
  if (places.size() < 8) return false;
  bool isOwn = true;
  ForEachAtom(places.subspan(8),
              [&](uint32_t, Atom place, Atom) { isOwn = isOwn && place.size() >= 4 && (place[3] & 1); });
  return isOwn;
}

template <Number Offset, class Move>
bool MoveTable(Atom table, Move move) {
  if (table.size() < 8) return true;
  const uint64_t count =
      std::min<uint64_t>(LoadBigEndian<uint32_t>(&table[4]), (table.size() - 8) / sizeof(Offset));
  bool fits = true;
  for (uint64_t i = 0; i < count; ++i) {
    uint8_t* offset = &table[8 + i * sizeof(Offset)];
    const uint64_t moved = move(LoadBigEndian<Offset>(offset));
    fits = fits && Offset(moved) == moved;
    StoreBigEndian(offset, Offset(moved));
  }
  return fits;
}

// `move` gets the offset of every chunk of a track and answers the new one. False when one needs more bits
// than it has.
template <class Move>
bool MoveChunks(Atom track, Move move) {
  const Atom sampleTable = FindAtom(track, {FourCC("mdia"), FourCC("minf"), FourCC("stbl")});
  const bool fits = MoveTable<uint32_t>(FindAtom(sampleTable, {FourCC("stco")}), move);
  return MoveTable<uint64_t>(FindAtom(sampleTable, {FourCC("co64")}), move) && fits;
}

// Durations in a track count in the time units of its movie.
void ScaleTrack(Atom track, double factor) {
  const auto scale = [=](Duration duration) {
    duration.Set(uint64_t(std::min(double(duration.Get()) * factor + 0.5, 0x1p63)));
  };
  scale(TrackHeader(FindAtom(track, {FourCC("tkhd")})).duration);
  const Atom edits = FindAtom(track, {FourCC("edts"), FourCC("elst")});
  if (edits.size() < 8) return;
  const size_t size = edits[0] ? 20 : 12;
  for (size_t i = 8; i + size <= edits.size(); i += size) scale(Duration(edits, i, i));
}

// ---- The sound ----

struct Chunk {
  uint64_t from, size, to;
};

struct Sound {
  std::vector<Atom> tracks;   // whole
  std::vector<Chunk> chunks;  // in their order in the file
  uint64_t size = 0;
};

// A chunk reaches up to the next one of any track, or to the end of its atom.
Sound FindSound(StoredMovie& source) {
  Sound sound;
  std::vector<uint64_t> bounds = std::move(source.bounds), starts;
  uint32_t trackCount = 0;
  ForEachTrack(source.moov, [&](Atom track, Atom whole) {
    const bool isSound = IsSound(track);
    ++trackCount;
    if (isSound) sound.tracks.push_back(whole);
    if (isSound && !IsWhole(track)) ReportSystemError(kTag, 94, 1, source.file);
    MoveChunks(track, [&](uint64_t offset) {
      bounds.push_back(offset);
      if (isSound) starts.push_back(offset);
      return offset;
    });
  });
  if (trackCount == 0) ReportSystemError(kTag, 88, 0, source.file);
  std::ranges::sort(bounds);
  std::ranges::sort(starts);
  starts.erase(std::unique(starts.begin(), starts.end()), starts.end());
  for (const uint64_t start : starts) {
    if (start >= uint64_t(source.length)) {
      ReportSystemError(kTag, 94, 1, source.file);
      break;
    }
    const uint64_t size = *std::ranges::upper_bound(bounds, start) - start;
    sound.chunks.push_back({start, size, sound.size});
    sound.size += size;
  }
  return sound;
}

// Makes the tracks of one movie tracks of another.
void AdoptTracks(const StoredMovie& source, const Sound& sound, const StoredMovie& movie) {
  const MovieHeader from(FindAtom(source.moov, {FourCC("mvhd")})), to(FindAtom(movie.moov, {FourCC("mvhd")}));
  const double factor =
      double(LoadBigEndian<uint32_t>(to.timeScale)) / std::max(LoadBigEndian<uint32_t>(from.timeScale), 1u);
  uint32_t number = 0;
  ForEachTrack(movie.moov, [&](Atom track, Atom) {
    number = std::max(number, LoadBigEndian<uint32_t>(TrackHeader(FindAtom(track, {FourCC("tkhd")})).number));
  });
  for (const Atom whole : sound.tracks) {
    const Atom track = whole.subspan(8);
    const TrackHeader header(FindAtom(track, {FourCC("tkhd")}));
    ScaleTrack(track, factor);
    StoreBigEndian(header.number, ++number);
    to.duration.Set(std::max(to.duration.Get(), header.duration.Get()));
    ForEachAtom(track, [](uint32_t type, Atom, Atom atom) {  // the tracks that it names stay behind
      if (type == FourCC("tref")) StoreBigEndian(&atom[4], FourCC("free"));
    });
  }
  StoreBigEndian(to.nextTrack, number + 1);
}

// ---- The new movie ----

void CopyPart(FileSpec* source, int64_t from, int64_t to, FileSpec* target) {
  BfioSeek(source, from);
  while (from < to && CheckHostCallback()) {
    const int64_t count = std::min<int64_t>(to - from, run.settings.blockSize);
    BfioCopyBytes(source, target, uint64_t(count));
    from += count;
  }
}

void WriteMoov(const StoredMovie& movie, const Sound& sound, uint64_t size, FileSpec* target) {
  BfioWriteLong(target, uint32_t(size));
  BfioWriteLong(target, FourCC("moov"));
  BfioWriteBytes(target, movie.moov.data(), movie.moov.size());
  for (const Atom track : sound.tracks) BfioWriteBytes(target, track.data(), track.size());
}

// The 'moov' goes behind the file's type or to the end; what was around the old one closes up, and the sound
// follows it.
void WriteMovie(const StoredMovie& movie, const StoredMovie& source, const Sound& sound, bool moovFirst,
                FileSpec* target) {
  constexpr uint64_t kDataHeader = 16;
  uint64_t moovSize = 8 + movie.moov.size();
  for (const Atom track : sound.tracks) moovSize += track.size();
  const uint64_t shift = moovFirst ? moovSize : 0, oldSize = uint64_t(movie.moovEnd - movie.moovStart);
  const uint64_t soundStart = uint64_t(movie.length) - oldSize + shift + kDataHeader;

  bool fits = moovSize <= UINT32_MAX;
  ForEachTrack(movie.moov, [&](Atom track, Atom) {
    const bool moved = MoveChunks(track, [&](uint64_t offset) {
      return offset + (offset >= uint64_t(movie.typeEnd) ? shift : 0) -
             (offset >= uint64_t(movie.moovEnd) ? oldSize : 0);
    });
    fits = fits && moved;
  });
  for (const Atom track : sound.tracks) {
    const bool moved = MoveChunks(track.subspan(8), [&](uint64_t offset) {
      return soundStart + std::ranges::lower_bound(sound.chunks, offset, {}, &Chunk::from)->to;
    });
    fits = fits && moved;
  }
  if (!fits) return ReportSystemError(kTag, 95, 1, movie.file);

  CopyPart(movie.file, 0, movie.typeEnd, target);
  if (moovFirst) WriteMoov(movie, sound, moovSize, target);
  CopyPart(movie.file, movie.typeEnd, movie.moovStart, target);
  CopyPart(movie.file, movie.moovEnd, movie.length, target);
  BfioWriteLong(target, 1);
  BfioWriteLong(target, FourCC("mdat"));
  BfioWriteLong(target, uint32_t((kDataHeader + sound.size) >> 32));
  BfioWriteLong(target, uint32_t(kDataHeader + sound.size));
  for (const Chunk& chunk : sound.chunks) {
    CopyPart(source.file, int64_t(chunk.from), int64_t(chunk.from + chunk.size), target);
  }
  if (!moovFirst) WriteMoov(movie, sound, moovSize, target);
}

void Assemble(FileSpec* soundSource, FileSpec* file, bool moovFirst, FileSpec* target) {
  StoredMovie movie(file), source(soundSource);
  OpenStoredMovie(movie, kTag, 83);
  OpenStoredMovie(source, kTag, 86);
  if (errors.AbortFlag) return;
  movie.moov = movie.moov.first(ForEachAtom(movie.moov, [](uint32_t, Atom, Atom) {}));
  ForEachTrack(movie.moov, [&](Atom track, Atom) {
    if (!IsWhole(track)) ReportSystemError(kTag, 95, 1, file);
  });
  const Sound sound = FindSound(source);
  if (errors.AbortFlag || !BfioCreateWrite(target)) return;
  AdoptTracks(source, sound, movie);
  WriteMovie(movie, source, sound, moovFirst, target);
  BfioFlush(target);
  if (!errors.AbortFlag) AnioFlush(target);
  BfioCloseWrite(target);
}

}  // namespace

void QtutAssembleMovie(FileSpec* soundSource, FileSpec* movie, uint32_t options) {
  if (!QtutStartQuickTime()) return;
  if (!AnioOutputExists(movie)) return ReportSystemError(kTag, 82, 1, movie);
  TemporaryFile result("Movie", movie);
  Assemble(soundSource, movie, (options & 255) == 0, result);
  result.Replace(movie);
}

}  // namespace engine
