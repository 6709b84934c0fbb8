#include <algorithm>
#include <memory>

#include "common/four_char_code.h"
#include "engine/media/pict_bitmap.h"
#include "engine/media/picture_import.h"
#include "engine/media/quicktime/jpeg_reader.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/rounding.h"

// PICT files are the recorded instructions of a drawing. Those that draw pixels are understood here.
namespace engine {
namespace {

struct PictHeader {
  size_t start = 0;       // of the instructions
  bool hasWords = false;  // instructions of 16 bits at even positions, otherwise of 8 anywhere
  Rect frame;             // decides the size in pixels
  Rect units;             // the same area in the units of the instructions
};

// Pictures finer than 72 dots per inch count in their own dots, and their frame in 72.
void ReadUnits(ByteReader& in, PictHeader& header) {
  constexpr int16_t kWithResolution = -2;
  in.Read<uint16_t>();  // the instruction that always comes first
  const auto kind = in.Read<int16_t>();
  in.Take(10);
  const Rect units = in.ReadRect();
  in.Read<uint32_t>();
  if (kind == kWithResolution && units.width > 0 && units.height > 0) header.units = units;
}

// Files have 512 bytes of another program's in front, resources do not.
bool ReadPictHeader(Bytes file, PictHeader& header) {
  for (const size_t start : {512, 0}) {
    if (start > file.size()) continue;
    ByteReader in(file.subspan(start));
    in.Read<uint16_t>();
    header.frame = header.units = in.ReadRect();
    const auto version = in.Read<uint16_t>();
    header.hasWords = version == 0x0011;
    if (version != 0x1101 && !(header.hasWords && in.Read<uint16_t>() == 0x02FF)) continue;
    if (header.hasWords) ReadUnits(in, header);
    header.start = start + in.Position();
    return !in.HasFailed() && header.frame.width > 0 && header.frame.height > 0;
  }
  return false;
}

// ---- Compressed pictures ----

struct FreeBlock {
  void operator()(uint8_t* block) const { EngineFree(block); }
};

PictResult DrawJpeg(Bytes file, const Rect& source, const Rect& target, PictCanvas& canvas) {
  PictureInfo info;
  if (!JpegInfo(file, info)) return PictResult::damaged;
  if (canvas.IsLooking()) return PictResult::done;
  const std::unique_ptr<uint8_t, FreeBlock> pixels(static_cast<uint8_t*>(EngineAlloc(info.Size())));
  if (!pixels) {
    ReportOutOfMemory(0, 12, info.Size());
    return PictResult::damaged;
  }
  if (!ReadJpeg(file, info, pixels.get())) return PictResult::damaged;
  const auto* row = reinterpret_cast<const ColorARGB*>(pixels.get());
  for (int32_t y = 0; y < info.height; ++y, row += info.width) {
    if (!canvas.DrawRow(source, target, y, {row, size_t(info.width)})) return PictResult::damaged;
  }
  return PictResult::done;
}

PictResult DrawCompressed(ByteReader& in, PictCanvas& canvas) {
  ByteReader record(in.Take(in.Read<uint32_t>()));
  record.Read<uint16_t>();
  double matrix[3][3];  // points are rows in front of it
  for (auto& row : matrix) {
    for (double& number : row) number = record.Read<int32_t>() / 65536.0;
  }
  const auto matteSize = record.Read<uint32_t>();
  record.Take(10);  // the matte's rectangle, how to mix
  const Rect source = record.ReadRect();
  record.Read<uint32_t>();
  record.Take(record.Read<uint32_t>());  // mask
  const auto descriptionSize = record.Read<uint32_t>();
  const auto codec = record.Read<uint32_t>();
  record.Take(descriptionSize - 8ull);
  const Bytes file = record.TakeRest();
  if (in.HasFailed() || record.HasFailed()) return PictResult::damaged;
  if (codec != FourCC("jpeg") || matteSize != 0) return PictResult::unknown;

  const auto place = [](double units) { return std::clamp(RoundToInt(units), INT16_MIN, INT16_MAX); };
  const auto x = [&](int32_t units) { return place(units * matrix[0][0] + matrix[2][0]); };
  const auto y = [&](int32_t units) { return place(units * matrix[1][1] + matrix[2][1]); };
  Rect target;
  SetRect(target, x(source.left), y(source.top), x(source.right), y(source.bottom));
  return DrawJpeg(file, source, target, canvas);
}

// ---- Instructions ----

// What an instruction that draws no pixels is followed by: some bytes, and where these end with a length, as
// many more.
struct PictSkip {
  uint32_t first, last;
  uint32_t size, lengthSize;
};
constexpr PictSkip kSkips[] = {
    {0x00, 0x00, 0, 0}, {0x02, 0x02, 8, 0}, {0x03, 0x03, 2, 0},  {0x04, 0x04, 1, 0}, {0x05, 0x05, 2, 0},
    {0x06, 0x07, 4, 0}, {0x08, 0x08, 2, 0}, {0x09, 0x0A, 8, 0},  {0x0B, 0x0B, 4, 0}, {0x0D, 0x0D, 2, 0},
    {0x0E, 0x0F, 4, 0}, {0x10, 0x10, 8, 0}, {0x15, 0x16, 2, 0},  {0x1A, 0x1B, 6, 0}, {0x1C, 0x1C, 0, 0},
    {0x1D, 0x1D, 6, 0}, {0x1E, 0x1E, 0, 0}, {0x1F, 0x1F, 6, 0},  {0x20, 0x20, 8, 0}, {0x21, 0x21, 4, 0},
    {0x22, 0x22, 6, 0}, {0x23, 0x23, 2, 0}, {0x28, 0x28, 5, 1},  {0x29, 0x2A, 2, 1}, {0x2B, 0x2B, 3, 1},
    {0x2C, 0x2F, 2, 2}, {0x30, 0x37, 8, 0}, {0x38, 0x3F, 0, 0},  {0x40, 0x47, 8, 0}, {0x48, 0x4F, 0, 0},
    {0x50, 0x57, 8, 0}, {0x58, 0x5F, 0, 0}, {0x60, 0x67, 12, 0}, {0x68, 0x6F, 4, 0}, {0xA0, 0xA0, 2, 0},
    {0xA1, 0xA1, 4, 2},
};
constexpr bool DrawsShapes(uint32_t opcode) {
  return opcode >= 0x20 && opcode <= 0x6F && (opcode & ~3u) != 0x2C;
}

bool SkipInstruction(uint32_t opcode, ByteReader& in) {
  const auto* skip = std::ranges::find_if(kSkips, [=](const PictSkip& candidate) {
    return opcode >= candidate.first && opcode <= candidate.last;
  });
  if (skip == std::end(kSkips)) return false;
  in.Take(skip->size - skip->lengthSize);
  if (skip->lengthSize == 1) in.Take(in.Read<uint8_t>());
  if (skip->lengthSize == 2) in.Take(in.Read<uint16_t>());
  return true;
}

PictResult DrawPict(Bytes file, const PictHeader& header, PictCanvas& canvas) {
  constexpr uint32_t kClip = 0x01, kEnd = 0xFF, kCompressed = 0x8200;
  ByteReader in(file.subspan(header.start));
  bool hasBitmap = false, hasShapes = false, hasCompressed = false;
  while (!in.HasFailed()) {
    if (header.hasWords && in.Position() % 2 != 0) in.Read<uint8_t>();
    const uint32_t opcode = header.hasWords ? in.Read<uint16_t>() : in.Read<uint8_t>();
    PictResult result = PictResult::done;
    if (SkipInstruction(opcode, in)) {
      hasShapes = hasShapes || DrawsShapes(opcode);
    } else if (opcode == kClip) {
      Rect clip;
      result = ReadPictRegion(in, clip);
      canvas.SetClip(clip);
    } else if (opcode == kCompressed) {
      result = DrawCompressed(in, canvas);
      hasCompressed = true;
    } else if (hasCompressed) {
      return PictResult::done;  // what else is drawn is for programs that can't show compressed pictures
    } else if (IsPictBitmap(opcode)) {
      result = DrawPictBitmap(opcode, in, canvas);
      hasBitmap = true;
    } else {
      return opcode == kEnd && hasBitmap && !hasShapes ? PictResult::done : PictResult::unknown;
    }
    if (result != PictResult::done) return result;
  }
  return PictResult::damaged;
}

void Report(int32_t number, FileSpec* file) { ReportSystemError(FourCC("QTUT"), number, 1, file); }

}  // namespace

bool QtutPictInfo(FileSpec* file, PictureInfo& info) {
  const FileBytes bytes(file);
  PictHeader header;
  if (!ReadPictHeader(bytes, header)) {
    Report(9, file);
    return false;
  }
  info = {.width = header.frame.width, .height = header.frame.height};
  PictCanvas canvas(info, header.units, nullptr);
  DrawPict(bytes, header, canvas);
  info.hasAlpha = canvas.HasAlpha();
  return !errors.AbortFlag;
}

bool QtutReadPict(FileSpec* file, const PictureInfo& info, uint8_t* pixels) {
  const FileBytes bytes(file);
  PictHeader header;
  if (!ReadPictHeader(bytes, header) || header.frame.width != info.width ||
      header.frame.height != info.height) {
    Report(25, file);
    return false;
  }
  PictCanvas canvas(info, header.units, pixels);
  const PictResult result = DrawPict(bytes, header, canvas);
  if (result == PictResult::unknown) ReportInternalError(0, 4, 0, file);
  if (result == PictResult::damaged) Report(27, file);
  if (!info.hasAlpha) canvas.MakeOpaque();
  return result == PictResult::done;
}

}  // namespace engine
