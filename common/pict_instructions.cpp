#include "common/pict_instructions.h"

#include <algorithm>

static constexpr PictSkip kUsual[] = {
    {0x00, 0x00, 0, 0}, {0x02, 0x02, 8, 0},  {0x03, 0x03, 2, 0}, {0x04, 0x04, 1, 0}, {0x05, 0x05, 2, 0},
    {0x06, 0x07, 4, 0}, {0x08, 0x08, 2, 0},  {0x09, 0x0A, 8, 0}, {0x0B, 0x0B, 4, 0}, {0x0D, 0x0D, 2, 0},
    {0x0E, 0x0F, 4, 0}, {0x10, 0x10, 8, 0},  {0x15, 0x16, 2, 0}, {0x1A, 0x1B, 6, 0}, {0x1C, 0x1C, 0, 0},
    {0x1D, 0x1D, 6, 0}, {0x1E, 0x1E, 0, 0},  {0x1F, 0x1F, 6, 0}, {0x20, 0x20, 8, 0}, {0x21, 0x21, 4, 0},
    {0x22, 0x22, 6, 0}, {0x23, 0x23, 2, 0},  {0x28, 0x28, 5, 1}, {0x29, 0x2A, 2, 1}, {0x2B, 0x2B, 3, 1},
    {0x30, 0x37, 8, 0}, {0x38, 0x3F, 0, 0},  {0x40, 0x47, 8, 0}, {0x48, 0x4F, 0, 0}, {0x50, 0x57, 8, 0},
    {0x58, 0x5F, 0, 0}, {0x60, 0x67, 12, 0}, {0x68, 0x6F, 4, 0}, {0xA0, 0xA0, 2, 0}, {0xA1, 0xA1, 4, 2},
};

static const PictSkip* Find(std::span<const PictSkip> skips, uint32_t opcode) {
  const auto found = std::ranges::find_if(
      skips, [=](const PictSkip& skip) { return opcode >= skip.first && opcode <= skip.last; });
  return found == skips.end() ? nullptr : &*found;
}

bool SkipPictInstruction(std::span<const PictSkip> own, uint32_t opcode, ByteReader& in) {
  const PictSkip* skip = Find(own, opcode);
  if (!skip) skip = Find(kUsual, opcode);
  if (!skip) return false;
  in.Take(skip->size - skip->lengthSize);
  if (skip->lengthSize == 1) in.Take(in.Read<uint8_t>());
  if (skip->lengthSize == 2) in.Take(in.Read<uint16_t>());
  if (skip->lengthSize == 4) in.Take(in.Read<uint32_t>());
  return true;
}
