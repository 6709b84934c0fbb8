#include "engine/output/movies/movie_codec.h"

#include <vector>

#include "engine/runtime/buffered_file.h"
#include "tests/engine/runtime/engine_files.h"

namespace engine {
namespace {

using namespace std::string_literals;

using MovieCodec = EngineFiles;

// Some units that all differ, as they are stored.
std::string Units(int first, int count) {
  std::string bytes;
  for (int i = first; i < first + count; ++i) bytes += "\0"s + char(i);
  return bytes;
}

TEST_F(MovieCodec, RowsAreCodedInPackets) {
  const auto copies = [](int count, uint32_t unit) { return std::vector<uint32_t>(count, unit); };
  const auto units = [](int count) {
    std::vector<uint32_t> row;
    for (int i = 0; i < count; ++i) row.push_back(uint32_t(i));
    return row;
  };
  std::vector<uint32_t> longRun = copies(129, 5);  // the last copy is coded with what follows
  longRun.insert(longRun.end(), {6, 7});
  const std::string unit = "\x12\x34";
  const struct {
    PutMovieUnits& put;
    std::vector<uint32_t> row;
    std::string coded;
  } cases[] = {
      {MovieCodecPut16, copies(1, 0x1234), "\1\1" + unit + "\xFF"},
      {MovieCodecPut16, copies(2, 0x1234), "\1\xFE" + unit + "\xFF"},
      {MovieCodecPut16, copies(129, 0x1234), "\1\x80" + unit + "\1" + unit + "\xFF"},
      {MovieCodecPut16, copies(300, 0x1234), "\1\x80" + unit + "\x80" + unit + "\xD4" + unit + "\xFF"},
      {MovieCodecPut16, units(127), "\1\x7F" + Units(0, 127) + "\xFF"},
      {MovieCodecPut16, units(128), "\1\x7F" + Units(0, 127) + "\1" + Units(127, 1) + "\xFF"},
      {MovieCodecPut16,
       {1, 2, 3, 3, 4},
       "\1\2" + Units(1, 2) + "\xFE" + Units(3, 1) + "\1" + Units(4, 1) + "\xFF"},
      {MovieCodecPut16, longRun, "\1\x80" + Units(5, 1) + "\3" + Units(5, 3) + "\xFF"},
      // Only what is stored of a colour counts.
      {MovieCodecPut24, {0x332211FF, 0x33221100}, "\1\xFE\x11\x22\x33\xFF"},
      {MovieCodecPut32, {0x332211FF, 0x33221100}, "\1\2\xFF\x11\x22\x33\0\x11\x22\x33\xFF"s},
      {MovieCodecPut8, {1, 2, 3, 4, 1, 2, 3, 4, 9, 8}, "\1\xFE\1\2\3\4\1\x9\x8\0\0\xFF"s},
      {MovieCodecPut1, {1, 2, 1, 2, 9}, "\x80\xFE\1\2\0\1\x9\0"s},
  };
  for (const auto& test : cases) {
    FileSpec* file = Spec("coded");
    ASSERT_TRUE(BfioCreateWrite(file));
    std::vector<uint32_t> row = test.row;
    test.put(file, row.data(), int32_t(row.size()), false);
    BfioCloseWrite(file);
    EXPECT_EQ(folder.Read("coded"), test.coded) << &test - cases;
  }
}

}  // namespace
}  // namespace engine
