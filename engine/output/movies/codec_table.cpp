#include "engine/output/movies/codec_table.h"

#include <algorithm>
#include <iterator>

#include "common/four_char_code.h"
#include "common/pstring.h"

namespace engine {

using enum Compressor;

constexpr Codec kCodecs[] = {
    {FourCC("rle "), "Animation", 1, 32, rows},
    {FourCC("raw "), "None", 1, 32, rows},
    {FourCC("png "), "PNG", 24, 32, png},
    {FourCC("jpeg"), "Photo - JPEG", 24, 24, jpeg, true},
    {FourCC("mjpa"), "Motion JPEG A", 24, 24, installed, true},
    {FourCC("cvid"), "Cinepak", 24, 24, installed, true},
    {FourCC("SVQ1"), "Sorenson Video", 24, 24, installed, true},
    {FourCC("mp4v"), "MPEG-4 Video", 24, 24, installed, true},
    {FourCC("h263"), "H.263", 24, 24, installed, true},
    {FourCC("rpza"), "Video", 16, 16, installed},
    {FourCC("smc "), "Graphics", 8, 8, installed},
    {FourCC("dvc "), "DV - NTSC", 24, 24, installed},
    {FourCC("dvcp"), "DV - PAL", 24, 24, installed},
    {FourCC("apcn"), "ProRes 422", 24, 24, installed},
    {FourCC("tiff"), "TIFF", 24, 32, installed},
    {FourCC("tga "), "TGA", 24, 32, installed},
};

const Codec* FindCodec(uint32_t code) {
  const Codec* const codec = std::ranges::find(kCodecs, code, &Codec::code);
  return codec == std::end(kCodecs) ? nullptr : codec;
}

std::string NameOfCodec(uint32_t code) {
  const Codec* const codec = FindCodec(code);
  const std::string characters(FourCCToPString(code).View());
  return codec ? std::string(codec->name) + " (" + characters + ')' : characters;
}

}  // namespace engine
