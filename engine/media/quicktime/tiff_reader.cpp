#include "engine/media/quicktime/tiff_reader.h"

#include "engine/media/quicktime/codec_library.h"
#include "engine/media/quicktime/tiff_unpacking.h"
#include "engine/runtime/map_progress.h"

namespace engine {

static bool ReadParts(const TiffPicture& tiff, const PictureInfo& info, uint8_t* pixels) {
  const uint64_t across = tiff.PartsAcross(), partCount = across * tiff.PartsDown();
  const int usedSamples = tiff.colors.SampleCount(), samplesInPart = tiff.SamplesInPart();
  std::vector<TiffPart> planes;
  for (int i = 0; i < (tiff.hasPlanes ? usedSamples : 1); ++i) planes.emplace_back(tiff);
  for (uint64_t part = 0; part < partCount; ++part) {
    const uint64_t left = part % across * tiff.partWidth, top = part / across * tiff.partHeight;
    const auto width = int32_t(std::min<uint64_t>(tiff.partWidth, tiff.width - left));
    const auto height = int32_t(std::min<uint64_t>(tiff.partHeight, tiff.height - top));
    for (size_t i = 0; i < planes.size(); ++i) {
      if (!planes[i].Unpack(i * partCount + part, tiff.hasTiles ? tiff.partHeight : height)) return false;
    }
    StoredRow row(tiff.colors, width);
    uint8_t* texels = pixels + top * info.RowBytes() + left * BytesPerPixel(info.depthCode);
    for (int32_t y = 0; y < height; ++y, texels += info.RowBytes()) {
      int sample = 0;
      for (TiffPart& plane : planes) {
        const std::span<const uint16_t> samples = plane.Row(y);
        for (int i = 0; i < samplesInPart && sample < usedSamples; ++i, ++sample) {
          const uint16_t* from = &samples[i];
          for (uint16_t& value : row.Samples(sample)) value = *from, from += samplesInPart;
        }
      }
      row.Store(info.depthCode, texels);
      if (!RfrmMapProgress((double(part) + double(y + 1) / height) / double(partCount))) return false;
    }
  }
  return true;
}

bool TiffInfo(Bytes file, PictureInfo& info) {
  TiffPicture tiff;
  if (!DescribeTiff(file, tiff)) return false;
  info = tiff.colors.Describe(tiff.width, tiff.height);
  return true;
}

bool ReadTiff(Bytes file, const PictureInfo& info, uint8_t* pixels) {
  TiffPicture tiff;
  if (!DescribeTiff(file, tiff) || tiff.width != info.width || tiff.height != info.height) return false;
  if (!tiff.IsForLibrary()) return ReadParts(tiff, info, pixels);
  const CodecModule* const codecs = LoadCodecs();
  const ColorRange range = tiff.hasVideoBlack ? ColorRange::video : ColorRange::full;
  return codecs && codecs->readStill(StillCodec::tiff, file, range, info, pixels);
}

}  // namespace engine
