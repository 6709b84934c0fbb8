#include "engine/output/movies/movie_atoms.h"

#include "engine/output/movies/codec_table.h"

namespace engine {

// ---- Atoms and numbers ----

MovieAtom::MovieAtom(FileSpec* atomFile, uint32_t type) : file(atomFile), start(BfioWriteLength(atomFile)) {
  BfioWriteLongs(file, {0, type});
}

static void WriteMatrix(FileSpec* file) {
  for (const uint32_t value : kMovieMatrix) BfioWriteLong(file, value);
}

// One byte for the length, and the characters.
static void WriteName(FileSpec* file, std::string_view name) {
  BfioWriteByte(file, uint8_t(name.size()));
  BfioWriteBytes(file, name.data(), name.size());
}

static uint32_t Duration(const MovieTrackRec& track) { return track.sampleDuration * track.sampleCount; }

// ---- What samples are ----

static void WritePalette(FileSpec* file, const ColorARGB* palette) {
  BfioWriteLongs(file, {0});
  BfioWriteShorts(file, {0, 255});
  for (uint16_t i = 0; i < 256; ++i) {
    const ColorARGB color = palette[i];
    BfioWriteShorts(file,
                    {i, ChannelInMovie(color.red), ChannelInMovie(color.green), ChannelInMovie(color.blue)});
  }
}

void WritePictureDescription(FileSpec* file, const MovieTrackRec& track, uint32_t dataSize) {
  constexpr uint32_t kDotsPerInch = 72 << 16, kBestQuality = 1024;
  constexpr size_t kNameSize = 32;
  const MovieAtom description(file, track.codec);
  const std::string_view name = FindCodec(track.codec)->name;
  const StoredMovieDepth stored = DepthInMovie(track.depth);
  BfioWriteLongs(file, {0});
  BfioWriteShorts(file, {0, 1, 1, 1});  // data reference, version, revision
  BfioWriteLongs(file, {FourCC("appl"), kBestQuality, kBestQuality});
  BfioWriteShorts(file, {uint16_t(track.width), uint16_t(track.height)});
  BfioWriteLongs(file, {kDotsPerInch, kDotsPerInch, dataSize});
  BfioWriteShorts(file, {1});  // frame in a sample
  WriteName(file, name);
  BfioWriteZeros(file, kNameSize - 1 - name.size());
  BfioWriteShorts(file, {stored.depth, stored.colorTable});
  if (track.depth == -8) WritePalette(file, track.palette);
}

// ---- Where samples are ----

static void WriteSampleTables(FileSpec* file, const MovieTrackRec& track, const TrackKind& kind) {
  const MovieAtom sampleTable(file, FourCC("stbl"));
  const std::span samples(track.samples, track.sampleCount);
  {
    const MovieAtom descriptions(file, FourCC("stsd"));
    BfioWriteLongs(file, {0, 1});
    if (kind.description.empty()) WritePictureDescription(file, track);
    BfioWriteBytes(file, kind.description.data(), kind.description.size());
  }
  {
    const MovieAtom durations(file, FourCC("stts"));
    BfioWriteLongs(file, {0, 1, track.sampleCount, track.sampleDuration});
  }
  {
    const MovieAtom chunks(file, FourCC("stsc"));
    BfioWriteLongs(file, {0, 1, 1, 1, 1});  // every chunk is one sample
  }
  {
    const MovieAtom sizes(file, FourCC("stsz"));
    const bool isSingle = samples.size() == 1;
    BfioWriteLongs(file, {0, isSingle ? samples[0].size : 0, track.sampleCount});
    for (const MovieSample& sample : samples.subspan(isSingle)) BfioWriteLong(file, sample.size);
  }
  const MovieAtom offsets(file, FourCC("stco"));
  BfioWriteLongs(file, {0, track.sampleCount});
  for (const MovieSample& sample : samples) BfioWriteLong(file, sample.offset);
}

// ---- Media ----

static void WriteHandler(FileSpec* file, std::initializer_list<uint32_t> types, uint32_t flagsMask,
                         std::string_view name) {
  const MovieAtom handler(file, FourCC("hdlr"));
  BfioWriteLongs(file, {0});
  BfioWriteLongs(file, types);
  BfioWriteLongs(file, {FourCC("appl"), 0x40000000, flagsMask});
  WriteName(file, name);
}

// How the media is drawn: mode, and the colour for it.
static void WriteMediaKind(FileSpec* file, const MovieTrackRec& track, const TrackKind& kind) {
  constexpr uint16_t kGrey = 0x8000, kDither = 0x0040, kWithAlpha = 0x0100;
  if (kind.mediaType == FourCC("vide")) {
    const MovieAtom pictures(file, FourCC("vmhd"));
    BfioWriteLongs(file, {1});
    return BfioWriteShorts(file, {track.depth == 32 ? kWithAlpha : kDither, kGrey, kGrey, kGrey});
  }
  const MovieAtom others(file, FourCC("gmhd"));
  const MovieAtom settings(file, FourCC("gmin"));
  BfioWriteLongs(file, {0});
  BfioWriteShorts(file, {kDither, kGrey, kGrey, kGrey, 0, 0});
}

static void WriteMediaInformation(FileSpec* file, const MovieTrackRec& track, const TrackKind& kind) {
  const MovieAtom information(file, FourCC("minf"));
  WriteMediaKind(file, track, kind);
  WriteHandler(file, {FourCC("dhlr"), FourCC("alis")}, 0x20026, "Apple Alias Data Handler");
  {
    const MovieAtom data(file, FourCC("dinf"));
    const MovieAtom references(file, FourCC("dref"));
    BfioWriteLongs(file, {0, 1});
    const MovieAtom thisFile(file, FourCC("alis"));
    BfioWriteLongs(file, {1});
  }
  WriteSampleTables(file, track, kind);
}

static void WriteMedia(FileSpec* file, const MovieTrackRec& track, const TrackKind& kind) {
  const MovieAtom media(file, FourCC("mdia"));
  {
    const MovieAtom header(file, FourCC("mdhd"));
    BfioWriteLongs(file, {0, track.time, track.time, track.timeScale, Duration(track), 0});
  }
  WriteHandler(file, {FourCC("mhlr"), kind.mediaType}, 0x20023, kind.handler);
  WriteMediaInformation(file, track, kind);
}

// ---- Tracks and the movie ----

static void WriteTrackHeader(FileSpec* file, const MovieTrackRec& track, const TrackKind& kind) {
  constexpr uint32_t kEnabled = 1, kInMoviePreviewAndPoster = 14;
  const MovieAtom header(file, FourCC("tkhd"));
  BfioWriteLongs(file, {kInMoviePreviewAndPoster | (kind.enabled ? kEnabled : 0), track.time, track.time,
                        kind.number, 0, Duration(track), 0, 0, 0, 0});
  WriteMatrix(file);
  BfioWriteLongs(file, {uint32_t(track.width) << 16, uint32_t(track.height) << 16});
}

void WriteMovieTrack(FileSpec* file, const MovieTrackRec& track, const TrackKind& kind) {
  const MovieAtom atom(file, FourCC("trak"));
  WriteTrackHeader(file, track, kind);
  {
    const MovieAtom edits(file, FourCC("edts"));
    const MovieAtom list(file, FourCC("elst"));
    BfioWriteLongs(file, {0, 1, Duration(track), 0, 0x10000});
  }
  WriteMedia(file, track, kind);
}

void WriteMovieHeader(FileSpec* file, const MovieTrackRec& track, uint32_t nextTrack) {
  constexpr uint32_t kNormalRate = 0x10000;
  constexpr uint16_t kFullVolume = 255;
  const MovieAtom header(file, FourCC("mvhd"));
  BfioWriteLongs(file, {0, track.time, track.time, track.timeScale, Duration(track), kNormalRate});
  BfioWriteShorts(file, {kFullVolume, 0});
  BfioWriteLongs(file, {0, 0});
  WriteMatrix(file);
  BfioWriteLongs(file, {0, 0, 0, 0, 0, 0, nextTrack});
}

void WriteMovieAtoms(FileSpec* file, const MovieTrackRec& track) {
  const MovieAtom movie(file, FourCC("moov"));
  WriteMovieHeader(file, track);
  WriteMovieTrack(file, track);
}

}  // namespace engine
