#include "engine/control/control_header.h"

#include <algorithm>
#include <array>
#include <bit>

#include "common/four_char_code.h"
#include "engine/control/effect_settings.h"
#include "engine/output/movies/movies.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/run_state.h"

namespace engine {

constexpr uint32_t kTag = FourCC("CTRL");

struct Section {
  uint32_t size, offset;
};

struct ControlHeader {
  uint32_t version;  // in the low byte
  uint32_t flags;
  Section auxiliary1, references, auxiliary2, pool;
  uint32_t commands;  // offset
  uint32_t signature;
  uint32_t unused[2];
};
static_assert(sizeof(ControlHeader) == 56);

enum HeaderFlag : uint32_t {
  kPng = 1u << 18,
  kRawMovie = 1u << 19,
  kHasRayRecursion = 1u << 20,
  kHasEffectSettings = 1u << 21,
  kHasCacheStamp = 1u << 23,
  kHasCacheMemory = 1u << 24,
  kImportersFirst = 1u << 26,
  kHasMovieSettings = 1u << 27,
  kPict = 1u << 28,
  kMovie = 1u << 29,
  kHostFlagA = 1u << 30,
  kHostFlagB = 1u << 31,
};

static void ApplyFlags(uint32_t flags) {
  if (flags & kHostFlagA) host.record->headerFlagA = 1;
  if (flags & kHostFlagB) host.record->headerFlagB = 1;

  OutputChoice& choice = run.choice;
  choice.movie = flags & kMovie;
  choice.rawMovie = choice.movie && (flags & kRawMovie);
  choice.pict = !choice.movie && (flags & kPict);
  choice.png = !choice.movie && (flags & kPng);
  choice.hasMovieSettings = flags & kHasMovieSettings;
  choice.importersFirst = flags & kImportersFirst;
}

static MovieSettingsRec ReadMovieSettings() {
  std::array<uint32_t, 10> words;
  BfioReadNumbers(control.file, words.data(), words.size());
  return std::bit_cast<MovieSettingsRec>(words);
}

static void ReadOptionalBlocks(uint32_t flags) {
  if (flags & kHasEffectSettings) {
    ReadEffectSettings();
  } else {
    ReadEffectSettingsText();
  }
  run.choice.movieSettings =
      flags & kHasMovieSettings ? ReadMovieSettings() : DefaultMovieSettings(run.choice.rawMovie);
  if (flags & kHasRayRecursion) run.settings.rayRecursion = std::max(BfioReadLong(control.file), 1u);
  if (flags & kHasCacheMemory) BfioReadLong(control.file);  // the budget decides alone
  run.cacheStamp = flags & kHasCacheStamp ? int32_t(BfioReadLong(control.file)) : 0;
}

static void CheckLayout(const ControlHeader& header) {
  const auto length = uint64_t(BfioGetLength(control.file));
  const auto check = [length](int32_t number, uint64_t end, uint32_t value) {
    if (end > length) ReportInternalError(kTag, number, int32_t(value));  // only the first report counts
  };

  int32_t number = 20;
  for (const Section& section : {header.auxiliary1, header.references, header.auxiliary2, header.pool}) {
    check(number++, section.offset, section.offset);
    check(number++, uint64_t(section.offset) + section.size, section.size);
  }
  check(number, header.commands, header.commands);
  if (header.signature != FourCC("ZqDC")) ReportInternalError(kTag, 29, int32_t(header.signature));
}

void CtrlReadHeader() {
  constexpr uint8_t kVersion = 24;

  std::array<uint32_t, 14> words;
  BfioReadNumbers(control.file, words.data(), words.size());
  const auto header = std::bit_cast<ControlHeader>(words);
  if (uint8_t(header.version) != kVersion) ReportInternalError(0, 1, int32_t(header.version));
  if (errors.AbortFlag) return;

  ApplyFlags(header.flags);
  ReadOptionalBlocks(header.flags);
  if (!errors.AbortFlag) CheckLayout(header);

  control.poolOffset = header.pool.offset;
  control.poolSize = header.pool.size;
  BfioSeek(control.file, header.commands);
}

}  // namespace engine
