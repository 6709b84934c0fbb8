#include <algorithm>
#include <memory>

#include "common/four_char_code.h"
#include "common/pict_instructions.h"
#include "engine/media/pict_bitmap.h"
#include "engine/media/picture_import.h"
#include "engine/media/quicktime.h"
#include "engine/media/quicktime/jpeg_reader.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/rectangles.h"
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
  const Rect units = ReadPictRect(in);
  in.Read<uint32_t>();
  if (kind == kWithResolution && units.width > 0 && units.height > 0) header.units = units;
}

// Files have 512 bytes of another program's in front, resources do not.
bool ReadPictHeader(Bytes file, PictHeader& header) {
  for (const size_t start : {512, 0}) {
    if (start > file.size()) continue;
    ByteReader in(file.subspan(start));
    in.Read<uint16_t>();
    header.frame = header.units = ReadPictRect(in);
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
  const Rect source = ReadPictRect(record);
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

constexpr PictSkip kTextSettings[] = {{0x2C, 0x2F, 2, 2}};
constexpr bool DrawsShapes(uint32_t opcode) {
  return opcode >= 0x20 && opcode <= 0x6F && (opcode & ~3u) != 0x2C;
}

PictResult DrawPict(Bytes file, const PictHeader& header, PictCanvas& canvas) {
  constexpr uint32_t kClip = 0x01, kEnd = 0xFF, kCompressed = 0x8200;
  ByteReader in(file.subspan(header.start));
  bool hasBitmap = false, hasShapes = false, hasCompressed = false;
  while (!in.HasFailed()) {
    if (header.hasWords && in.Position() % 2 != 0) in.Read<uint8_t>();
    const uint32_t opcode = header.hasWords ? in.Read<uint16_t>() : in.Read<uint8_t>();
    PictResult result = PictResult::done;
    if (SkipPictInstruction(kTextSettings, opcode, in)) {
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
  if (!QtutStartQuickTime()) return false;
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
