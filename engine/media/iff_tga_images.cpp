#include "engine/media/iff_tga_images.h"

#include "engine/media/picture_file.h"

namespace engine {

static bool NameContains(const FileSpec* file, std::string_view extension) {
  return UpperCasePStringCopy(AnioGetFileName(file)).View().find(extension) != std::string_view::npos;
}

bool OpenIffTgaMap(FileSpec* file, PictureInfo& info) {
  if (NameContains(file, ".IFF")) return ReadIlbmHeader(file, info);
  return NameContains(file, ".TGA") && ReadTargaHeader(file, info);
}

bool ReadIffTgaMap(FileSpec* file, const PictureInfo& info, uint8_t* pixels) {
  return NameContains(file, ".IFF") ? ReadIlbmBody(file, info, pixels) : ReadTargaBody(file, info, pixels);
}

}  // namespace engine
