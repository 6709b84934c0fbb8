#include "engine/output/movies/movie_reader.h"

#include <algorithm>
#include <utility>

#include "engine/output/movies/codec_table.h"
#include "engine/output/movies/movie_atoms.h"
#include "engine/output/movies/stored_movie.h"
#include "engine/runtime/heaps.h"

namespace engine {
namespace {

constexpr uint32_t kTag = FourCC("QTIO");

// ---- Numbers and atoms ----

// The rest of an atom. After an error all numbers are 0.
struct AtomContent {
  FileSpec* file;  // for reports
  const uint8_t* at;
  uint64_t left;

  void Report(int32_t number, uint64_t value) const {
    ReportInternalError(kTag, number, int32_t(value), file);
  }

  const uint8_t* Take(uint64_t count) {
    left -= count;
    return std::exchange(at, at + count);
  }

  template <Number T>
  T Read(int32_t shortageError = sizeof(T) == 4 ? 6 : 3) {
    if (left < sizeof(T)) Report(shortageError, left);
    return errors.AbortFlag ? 0 : LoadBigEndian<T>(Take(sizeof(T)));
  }
  uint32_t Long() { return Read<uint32_t>(); }

  template <Number T>
  void Expect(std::initializer_list<T> values) {
    constexpr int32_t kShortage = sizeof(T) == 4 ? 7 : 4, kMismatch = kShortage + 1;
    for (const T value : values) {
      if (Read<T>(kShortage) != value) Report(kMismatch, value);
    }
  }
  void ExpectLongs(std::initializer_list<uint32_t> values) { Expect(values); }
  void ExpectShorts(std::initializer_list<uint16_t> values) { Expect(values); }
};

template <class Visit>
void ForEachAtom(AtomContent parent, Visit visit) {
  while (parent.left > 0 && !errors.AbortFlag) {
    const uint32_t size = parent.Long(), type = parent.Long();
    if (size < 8 || size - 8 > parent.left) parent.Report(14, size - 8);
    if (errors.AbortFlag) return;
    visit(type, AtomContent{parent.file, parent.Take(size - 8), size - 8});
  }
}

// ---- What must be as we write it ----

void CheckMovieHeader(AtomContent header, const MovieTrackRec& track) {
  header.ExpectLongs({0});
  header.Long();  // when it was made
  header.Long();
  header.ExpectLongs({track.timeScale});
  header.Long();  // duration
  header.ExpectLongs({0x10000});
  header.ExpectShorts({255, 0});
  header.ExpectLongs({0, 0});
  for (const uint32_t value : kMovieMatrix) header.ExpectLongs({value});
  header.ExpectLongs({0, 0, 0, 0, 0, 0, 2});
}

void CheckCompressorName(AtomContent& description, uint32_t codec) {
  constexpr uint64_t kSize = 32;
  const std::string_view name = FindCodec(codec)->name;
  if (description.left < kSize) description.Report(11, description.left);
  if (errors.AbortFlag) return;
  const uint8_t* stored = description.Take(kSize);
  if (stored[0] != name.size()) return description.Report(12, stored[0]);
  if (!std::equal(name.begin(), name.end(), stored + 1)) description.Report(13, 0);
}

void CheckPalette(AtomContent& description, const ColorARGB* palette) {
  description.ExpectLongs({0});
  description.ExpectShorts({0, 255});
  for (uint16_t i = 0; i < 256; ++i) {
    const ColorARGB color = palette[i];
    description.ExpectShorts(
        {i, ChannelInMovie(color.red), ChannelInMovie(color.green), ChannelInMovie(color.blue)});
  }
}

void CheckDescription(AtomContent description, const MovieTrackRec& track) {
  const StoredMovieDepth stored = DepthInMovie(track.depth);
  description.ExpectLongs({0, 1});
  description.ExpectLongs({uint32_t(description.left)});
  description.ExpectLongs({track.codec, 0});
  description.ExpectShorts({0, 1, 1, 1});
  description.ExpectLongs({FourCC("appl"), 1024, 1024});
  description.ExpectShorts({uint16_t(track.width), uint16_t(track.height)});
  description.ExpectLongs({0x480000, 0x480000, 0});
  description.ExpectShorts({1});
  CheckCompressorName(description, track.codec);
  description.ExpectShorts({stored.depth, stored.colorTable});
  if (track.depth == -8) CheckPalette(description, track.palette);
}

// ---- Samples ----

void ReadSizes(AtomContent table, MovieTrackRec& track) {
  table.ExpectLongs({0});
  const uint32_t size = table.Long(), count = table.Long();
  if (size != 0 && count != 1) table.Report(8, 0);
  if (size == 0 && count > table.left / sizeof(uint32_t)) table.Report(6, table.left);
  if (errors.AbortFlag) return;
  const uint64_t tableSize = (uint64_t{count} + 1) * sizeof(MovieSample);  // with room for the next one
  track.samples = static_cast<MovieSample*>(EngineAlloc(tableSize));
  if (!track.samples) return ReportOutOfMemory(kTag, 2, tableSize, table.file);
  track.sampleCount = count;
  for (uint32_t i = 0; i < count; ++i) track.samples[i] = {0, size ? size : table.Long()};
}

void ReadOffsets(AtomContent table, const MovieTrackRec& track) {
  table.ExpectLongs({0, track.sampleCount});
  for (uint32_t i = 0; i < track.sampleCount && !errors.AbortFlag; ++i)
    track.samples[i].offset = table.Long();
}

// ---- The movie ----

constexpr uint32_t kFirstSample = 8;
constexpr uint32_t kWayToTables[] = {FourCC("trak"), FourCC("mdia"), FourCC("minf"), FourCC("stbl")};
constexpr int32_t kTableLevel = std::size(kWayToTables);
constexpr uint32_t kSeenAll = 4;

// Each of what we look at stands there once, the sizes of samples before their offsets.
void ReadAtoms(AtomContent parent, int32_t level, MovieTrackRec& track, uint32_t& seen) {
  const auto isNext = [&](uint32_t number) {
    if (seen != number) parent.Report(25, seen);
    ++seen;
    return !errors.AbortFlag;
  };
  ForEachAtom(parent, [&](uint32_t type, AtomContent atom) {
    if (level < kTableLevel && type == kWayToTables[level]) return ReadAtoms(atom, level + 1, track, seen);
    if (level == 0 && type == FourCC("mvhd") && isNext(0)) CheckMovieHeader(atom, track);
    if (level < kTableLevel) return;
    if (type == FourCC("stsd") && isNext(1)) CheckDescription(atom, track);
    if (type == FourCC("stsz") && isNext(2)) ReadSizes(atom, track);
    if (type == FourCC("stco") && isNext(3)) ReadOffsets(atom, track);
  });
}

void ReadMoov(FileSpec* file, int64_t position, uint64_t size, MovieTrackRec& track) {
  track.oldMoov = static_cast<uint8_t*>(EngineAlloc(size));
  if (!track.oldMoov) return ReportOutOfMemory(kTag, 19, size, file);
  track.oldMoovStart = position;
  track.oldMoovSize = size;
  AnioReadAt(file, track.oldMoov, size, position);
  uint32_t seen = 0;
  if (!errors.AbortFlag) ReadAtoms({file, track.oldMoov + 8, size - 8}, 0, track, seen);
  if (seen != kSeenAll) ReportInternalError(kTag, 25, int32_t(seen), file);
}

// They lie in front of the 'moov'. Between them and it may be what a program that was killed has left.
uint32_t EndOfSamples(FileSpec* file, uint32_t moov, const MovieTrackRec& track) {
  uint32_t last = kFirstSample;
  for (const auto& [offset, size] : std::span(track.samples, track.sampleCount)) {
    const uint64_t end = uint64_t{offset} + size;
    if (offset < kFirstSample || end > moov) ReportInternalError(kTag, 26, int32_t(offset), file);
    last = std::max(last, uint32_t(end));
  }
  return last;
}

}  // namespace

uint32_t ReadMovieTables(FileSpec* file, MovieTrackRec& track) {
  const auto length = uint64_t(AnioGetFileLength(file));
  const auto report = [=](int32_t number, uint64_t value) {
    ReportInternalError(kTag, number, int32_t(value), file);
    return 0;
  };
  const auto longAt = [=](uint64_t position) {
    uint32_t value = 0;
    AnioReadAt(file, &value, sizeof value, int64_t(position));
    return SwappedWord(value);
  };
  if (length == 0) return kFirstSample;
  if (length < 8) return report(23, length);
  const uint32_t mediaSize = longAt(0), type = longAt(4);
  if (type != FourCC("mdat")) return report(16, type);
  if (mediaSize == 0) return kFirstSample;  // what follows is no complete frame
  if (mediaSize < 8 || length < uint64_t{mediaSize} + 8) return report(17, mediaSize);
  const uint64_t movieSize = longAt(mediaSize);
  if (movieSize <= 8 || mediaSize + movieSize > length) return report(18, movieSize);
  const uint32_t movieType = longAt(uint64_t{mediaSize} + 4);
  if (movieType != FourCC("moov")) return report(20, movieType);
  track.end = EndOfMovie(file);
  ReadMoov(file, mediaSize, movieSize, track);
  return errors.AbortFlag ? 0 : EndOfSamples(file, mediaSize, track);
}

}  // namespace engine
