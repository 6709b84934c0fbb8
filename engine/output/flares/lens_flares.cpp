#include "engine/output/flares/lens_flares.h"

#include "common/four_char_code.h"
#include "engine/output/pixels/added_light.h"
#include "engine/runtime/buffers.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/scene/light_record.h"
#include "engine/shading/pixel_fragment.h"

namespace engine {

// ---- Making the pictures ----

static uint32_t* NewPicture() {
  const Rect& image = frame.settings.raster.imageRect;
  const uint64_t pixels = uint64_t(image.width) * uint64_t(image.height);
  auto* picture = static_cast<uint32_t*>(EngineAlloc(pixels * sizeof(uint32_t)));
  if (picture) {
    ClearBuffer(picture, pixels);
  } else {
    ReportOutOfMemory(FourCC("LENS"), 8, pixels * sizeof(uint32_t));
  }
  return picture;
}

// The flares draw over each other, in the order of their lights.
static const uint32_t* LensRenderFlareImage(bool behindObjects) {
  uint32_t* picture = nullptr;
  for (LightRec* light = lights.firstOfAll; light && CheckHostCallback(); light = light->nextOfAll) {
    if (!light->flare || light->flags2 & kLightHidden) continue;
    if (((light->flags & kLightFlareBehindObjects) != 0) != behindObjects) continue;
    if (!picture) picture = NewPicture();
    if (picture) LensRunFlarePlugin(*light, picture);
  }
  return picture;
}

void RenderFlares() {
  flarePictures.behindObjects = LensRenderFlareImage(true);
  flarePictures.overAll = LensRenderFlareImage(false);
}

// ---- Showing them ----

// Flares are light: they are coded as the picture's colours are.
static ColorARGB FlareAt(const uint32_t* picture, int32_t x, int32_t y) {
  const Rect& image = frame.settings.raster.imageRect;
  const uint32_t word = picture[int64_t(y - image.top) * image.width + (x - image.left)];
  const ColorARGB color{uint8_t(word >> 24), uint8_t(word >> 16), uint8_t(word >> 8), uint8_t(word)};
  if (word == 0 || !gammaTables.outputGamma) return color;
  const uint32_t dither = DrawDither();
  const auto code = [=](uint8_t channel) {
    return RoundedByte(gammaTables.SampleFromLinear[16 * channel], dither);
  };
  return {color.alpha, code(color.red), code(color.green), code(color.blue)};
}

ColorARGB FlareBehindObjects(int32_t x, int32_t y) {
  return flarePictures.behindObjects ? FlareAt(flarePictures.behindObjects, x, y) : ColorARGB();
}

void LensCompositeBackgroundFlare(uint32_t** rows, const Rect& rect) {
  for (int32_t row = 0; row < rect.height; ++row) {
    for (int32_t column = 0; column < rect.width; ++column) {
      ColorARGB pixel = ColorOfWord(rows[row][column]);
      AddLightToPixel(pixel, FlareAt(flarePictures.overAll, rect.left + column, rect.top + row));
      rows[row][column] = WordOfColor(pixel);
    }
  }
}

}  // namespace engine
