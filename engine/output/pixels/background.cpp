#include "engine/output/pixels/background.h"

#include <algorithm>

#include "engine/lighting/sky/map_stack.h"
#include "engine/lighting/sky/sky.h"
#include "engine/output/flares/lens_flares.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/shading/background_colors.h"
#include "engine/shading/effect_rows.h"
#include "engine/shading/pixel_fragment.h"

namespace engine {

// ---- Gradients of sky and ground ----

// Heights above the horizon are those of the pixel's first corner.
static bool IsCrossedByHorizon(double height) {
  const double stepX = frame.environment.gradientUpX, stepY = frame.environment.gradientUpY;
  const bool below = height < 0;
  return below != (height + stepX < 0) || below != (height + stepY < 0) ||
         below != (height + stepX + stepY < 0);
}

static float ShareBelowHorizon(double height) {
  const int side = frame.settings.raster.samplesPerSide;
  const double stepX = frame.environment.gradientUpX / side, stepY = frame.environment.gradientUpY / side;
  int below = 0;
  for (int i = 0; i < side; ++i) {
    for (int j = 0; j < side; ++j) below += height + i * stepY + j * stepX < 0;
  }
  return float(below) / float(side * side);
}

static void ApplyHorizon(AlphaColor& background, double height) {
  const float share = ShareBelowHorizon(height);
  if (share == 0) return;
  const Gradient& ground = frame.environment.gradient[1];
  const Color3 horizon = ground.base + ground.difference;
  if (background.alpha > 0) {
    background.color = background.color * (1 - share) + horizon * share;
  } else {
    background = {share, horizon};
  }
}

static void ApplyGradients(AlphaColor& background, int32_t x, int32_t y) {
  const Point world = WorldDirection(LineOfSight(x, y));
  const float elevation = Elevation(world);
  ApplySky(background, elevation);
  if (frame.settings.gradient2 && frame.settings.raster.samplesPerSide > 1 && IsCrossedByHorizon(world.y)) {
    ApplyHorizon(background, world.y);
  } else {
    ApplyGround(background, elevation);
  }
}

// ---- Pixels before the background ----

static ColorARGB ColorBytes(const AlphaColor& background) {
  const uint32_t dither = DrawDither();
  const auto byte = [=](float value) { return RoundedByte(LinearValue(value), dither); };
  const Color3& color = background.color;
  return {byte(background.alpha), byte(color.red), byte(color.green), byte(color.blue)};
}

// The share of the pixel that the sky covers.
static float AddSky(const GroupRec& object, int32_t x, int32_t y, AlphaColor& color) {
  color.color = LightOfPicture(color.color);
  const float covered = SkyEvaluatePixel(object, x, y, color);
  color.color = PictureOfLight(color.color);
  return covered;
}

// Nothing, alpha 0, where the frame has no background. Skies take time: where something hides them they are
// left out.
static ColorARGB BackgroundOfPixel(int32_t x, int32_t y, bool isSeen = true) {
  AlphaColor background;
  if (HasGradient()) ApplyGradients(background, x, y);
  if (sky.background && isSeen) AddSky(*sky.background, x, y, background);
  return background.alpha > 0 ? ColorBytes(background) : ColorARGB();
}

static ColorARGB PutBehind(ColorARGB pixel, ColorARGB background) {
  if (background.alpha == 0) return pixel;
  if (pixel.alpha == 0) return background;
  const uint32_t weight = pixel.alpha;
  const uint32_t rest = std::min<uint32_t>(background.alpha, 255 - weight);
  const auto mix = [=](uint8_t front, uint8_t back) {
    return uint8_t((front * weight + back * rest) / (weight + rest));
  };
  return {std::max(pixel.alpha, background.alpha), mix(pixel.red, background.red),
          mix(pixel.green, background.green), mix(pixel.blue, background.blue)};
}

// Lowers the alpha by the share that is clear, and brightens the colour so that it stays what it was.
static ColorARGB MakeClearer(ColorARGB color, uint32_t clear) {
  const uint32_t brightest = BrightestChannel(color);
  const uint32_t rest = 255 - (brightest == 0 ? clear : std::min(clear, 255 - brightest));
  const auto brighten = [=](uint8_t channel) { return uint8_t(channel == 0 ? 0 : channel * 255 / rest); };
  return {uint8_t(rest * color.alpha / 255), brighten(color.red), brighten(color.green),
          brighten(color.blue)};
}

// The background shines through a pixel as far as its transmission lets it, and through its gaps.
static ColorARGB PutBehindClearPixel(ColorARGB pixel, ColorARGB transmission, ColorARGB background) {
  if (pixel.alpha == 0) return background;
  const auto shine = [&](uint8_t channel, uint8_t passed, uint8_t back) {
    return uint8_t(std::min(channel + background.alpha * passed * back / 65025, 255));
  };
  pixel = {pixel.alpha, shine(pixel.red, transmission.red, background.red),
           shine(pixel.green, transmission.green, background.green),
           shine(pixel.blue, transmission.blue, background.blue)};
  if (pixel.alpha < 255) pixel = PutBehind(pixel, background);
  const uint32_t clear = (255 - background.alpha) * BrightestChannel(transmission) / 255;
  return MakeClearer(pixel, clear);
}

// ---- Pixels behind the foreground ----

static ColorARGB PutForegroundOver(ColorARGB pixel, int32_t x, int32_t y, int32_t bandRow) {
  const auto share = [](uint8_t byte) { return float(byte) / 255; };
  AlphaColor color = {share(pixel.alpha), {share(pixel.red), share(pixel.green), share(pixel.blue)}};
  const float covered = AddSky(*sky.foreground, x, y, color);
  if (!(covered > 0)) return pixel;
  CoverLivePictures(bandRow, x, covered);
  const ColorARGB result = ColorBytes(color);
  return result.alpha != 0 ? result : ColorARGB();
}

// ---- Flares between pixels and background ----

// They shine through a pixel as far as its transmission lets them, and where it covers only a part, beside
// it.
static void PutFlareBehind(ColorARGB& pixel, ColorARGB& transmission, ColorARGB flare) {
  const uint32_t covered = transmission.alpha;
  if (covered == 0) {
    pixel = {255, flare.red, flare.green, flare.blue};
    transmission = kOpaqueWhite;
    return;
  }
  const uint32_t rest = covered == 255 ? 0 : 256 - covered, whole = covered == 255 ? 256 : covered;
  const auto shine = [=](uint8_t channel, uint8_t passed, uint8_t light) {
    const uint32_t front = channel + passed * (light + 1u) / 256;
    return uint8_t(std::min((whole * front + rest * light) / 256, 255u));
  };
  const auto fill = [=](uint8_t channel) { return uint8_t((whole * channel + rest * 255) / 256); };
  pixel = {uint8_t(std::min(pixel.alpha + 255 - covered, 255u)),
           shine(pixel.red, transmission.red, flare.red), shine(pixel.green, transmission.green, flare.green),
           shine(pixel.blue, transmission.blue, flare.blue)};
  transmission = {255, fill(transmission.red), fill(transmission.green), fill(transmission.blue)};
}

// ---- Bands ----

// Gives each pixel the word that `composite` makes of its colour, its transmission and its place.
template <class Composite>
static void CompositePixels(BandRec& band, Composite composite) {
  const Rect& pixels = band.pixelRect;
  for (int32_t row = 0; row < pixels.height; ++row) {
    uint32_t* const colors = band.colorRows[row];
    const uint32_t* const transmissions = band.transmissionRows[row];
    for (int32_t column = 0; column < pixels.width; ++column) {
      colors[column] = WordOfColor(composite(ColorOfWord(colors[column]), ColorOfWord(transmissions[column]),
                                             pixels.left + column, pixels.top + row));
    }
    if (!CheckHostCallback()) return;
  }
}

static void PutBackgroundBehind(BandRec& band) {
  if (frame.layeredSamples) {
    CompositePixels(band, [](ColorARGB pixel, ColorARGB transmission, int32_t x, int32_t y) {
      const bool isSeen = pixel.alpha < 255 || BrightestChannel(transmission) > 0;
      const ColorARGB background = BackgroundOfPixel(x, y, isSeen);
      const ColorARGB flare = FlareBehindObjects(x, y);
      if (flare != ColorARGB()) PutFlareBehind(pixel, transmission, flare);
      return PutBehindClearPixel(pixel, transmission, background);
    });
  } else if (frame.settings.lineMode) {
    CompositePixels(band, [](ColorARGB pixel, ColorARGB, int32_t x, int32_t y) {
      if (pixel != ColorARGB()) return pixel;
      ColorARGB background = BackgroundOfPixel(x, y);
      if (background.alpha != 0) background.alpha = 255;
      return background.alpha != 0 ? background : pixel;
    });
  } else {
    CompositePixels(band, [](ColorARGB pixel, ColorARGB, int32_t x, int32_t y) {
      return pixel.alpha == 255 ? pixel : PutBehind(pixel, BackgroundOfPixel(x, y));
    });
  }
}

// Line drawings know no shades of coverage.
static void PutForegroundOver(BandRec& band) {
  CompositePixels(band, [&](ColorARGB pixel, ColorARGB, int32_t x, int32_t y) {
    const int32_t bandRow = y - band.pixelRect.top;
    if (!frame.settings.lineMode) return PutForegroundOver(pixel, x, y, bandRow);
    ColorARGB line = PutForegroundOver(ColorARGB(), x, y, bandRow);
    if (line.alpha == 0) return pixel;
    line.alpha = 255;
    return line;
  });
}

void CompositeBackground(BandRec& band) {
  if (errors.AbortFlag || frame.pass.glowGroup != 0 || frame.settings.singleSample) return;
  if (!frame.keepsTransmission && !sky.foreground) return;
  if (frame.keepsTransmission) PutBackgroundBehind(band);
  if (sky.foreground && !errors.AbortFlag) PutForegroundOver(band);
  band.hasSurfaces = true;
}

}  // namespace engine
