#include "slave/strips/rpf_stitching.h"

#include <algorithm>
#include <ranges>

#include "common/byte_writer.h"
#include "zavuv/file_stream.h"
#include "zavuv/stream_tools.h"
#include "zavuv/typed_stream.h"

using namespace Zavuv;

// A header of 740 bytes, the place of each scanline in the file as 32 bits, then the scanlines; those at the
// bottom come first. The header begins with the image's window and the part of it that is stored: left,
// right, bottom and top of each, as 16 bits. The numbers of colours and mattes, 16 bits each, stand at 20. A
// scanline has these channels first: for each the number of its bytes as 16 bits, and the bytes.
static constexpr uint64_t kHeaderSize = 740, kWindowsSize = 16, kChannelCounts = 20;

static uint64_t DataOffset(int64_t height) { return kHeaderSize + sizeof(uint32_t) * uint64_t(height); }

uint64_t RpfStripInfo::GetDataOffset() const { return DataOffset(GetHeight()); }

static void SkipScanline(Strm_Stream& file, uint64_t place) {
  file.SetPosition(kChannelCounts);
  const int colors = Strm_ReadSInt16(file), mattes = Strm_ReadSInt16(file);
  file.SetPosition(place);
  for (int i = 0; i < colors + mattes; ++i) Strm_Skip(file, Strm_ReadUInt16(file));
}

void RpfStripInfo::Read(const FS_Path& strip) {
  path = &strip;
  Strm_FileStream file(strip, Strm_Mode::read, false);
  fileSize = file.GetSize();
  for (int16_t* edge : {&left, &right, &bottom, &top}) *edge = Strm_ReadSInt16(file);
  if (GetHeight() < 1 || fileSize < GetDataOffset()) throw FS_EndOfDataX();
  file.SetPosition(kHeaderSize);
  scanlines.resize(size_t(GetHeight()));
  file.Read(scanlines.data(), scanlines.size() * sizeof scanlines[0]);
  for (uint32_t& place : scanlines) {
    place = LoadBigEndian<uint32_t>(&place);
    if (place < GetDataOffset() || place > fileSize) throw FS_EndOfDataX();
  }
  SkipScanline(file, std::ranges::max(scanlines));  // of a file that was cut, the end is missing
  if (file.GetPosition() > fileSize) throw FS_EndOfDataX();
}

namespace {

struct Joined {
  std::vector<RpfStripInfo> strips;
  int64_t height = 0;
  uint64_t dataSize = 0;

  int64_t Top() const { return strips[0].bottom + height - 1; }
  uint64_t FileSize() const { return DataOffset(height) + dataSize; }
};

}  // namespace

static bool AddStrip(Joined& joined, const FS_Path& path, StitchTarget& target) try {
  RpfStripInfo& strip = joined.strips.emplace_back();
  strip.Read(path);
  joined.height += strip.GetHeight();
  joined.dataSize += strip.GetDataSize();
  if (joined.Top() > INT16_MAX || joined.FileSize() > UINT32_MAX) throw FS_EndOfDataX();
  const RpfStripInfo& first = joined.strips[0];
  const bool fits = strip.left == first.left && strip.right == first.right;
  return fits || target.Fail("all fragments should have same width");
} catch (const Env_ExceptionX&) {
  return target.FailRead("can't read ", path);
}

static std::string Windows(const Joined& joined) {
  const RpfStripInfo& first = joined.strips[0];
  ByteWriter windows;
  for (int i = 0; i < 2; ++i) windows.Add(first.left, first.right, first.bottom, int16_t(joined.Top()));
  return std::move(windows).Content();
}

static std::string ScanlineTable(const Joined& joined) {
  ByteWriter table;
  uint64_t start = DataOffset(joined.height);
  for (const RpfStripInfo& strip : joined.strips | std::views::reverse) {
    for (const uint32_t place : strip.scanlines) table.Add(uint32_t(place - strip.GetDataOffset() + start));
    start += strip.GetDataSize();
  }
  return std::move(table).Content();
}

bool TarvUtils_II::StitchRPF(const StripGroup& paths, StitchTarget& target) {
  if (paths.empty()) return true;
  target.message = "Error Stitching RPF: ";
  Joined joined;
  return std::ranges::all_of(paths, [&](const FS_Path& path) { return AddStrip(joined, path, target); }) &&
         WriteJoinedFile(paths, target, [&](Strm_Stream& output, BlockCopier& copier) {
           const std::string windows = Windows(joined), table = ScanlineTable(joined);
           output.Write(windows.data(), windows.size());
           copier.CopyFileRange(paths[0], kWindowsSize, kHeaderSize - kWindowsSize);
           output.Write(table.data(), table.size());
           for (const RpfStripInfo& strip : joined.strips | std::views::reverse)
             copier.CopyFileRange(*strip.path, strip.GetDataOffset(), strip.GetDataSize());
         });
}
