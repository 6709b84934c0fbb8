#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The codecs by which movies and PICT files tell how their pictures are compressed.
namespace engine {

enum class Compressor {
  rows,  // none: a movie takes the rows as they are, or codes their runs
  png,
  jpeg,
  installed,  // the library of codecs, where it has the one in question
};

struct Codec {
  uint32_t code;
  std::string_view name;  // as movies have it
  int32_t smallestDepth, largestDepth;
  Compressor compressor;
  bool hasQuality = false;  // to choose from
};

const Codec* FindCodec(uint32_t code);   // null for an unknown one
std::string NameOfCodec(uint32_t code);  // for people, with its code

}  // namespace engine
