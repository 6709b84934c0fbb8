#include "engine/output/pictures/output_choice.h"

#include "engine/runtime/color_word.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/run_state.h"

namespace engine {

bool WritesEffects() { return run.effects.present && !run.animation.temporaryRender; }

// A PICT file that holds a JPEG has no alpha: its pixels go over the background before.
static bool PictKeepsAlpha() {
  const OutputChoice& choice = run.choice;
  return run.animation.temporaryRender || !choice.pict || !choice.hasMovieSettings ||
         choice.movieSettings.codec != FourCC("jpeg");
}

// The header's choice holds for finished frames: not for temporary ones, nor for the first of two fields.
void ChooseOutput(FrameSettings& settings, bool writesEffects) {
  settings.secondField = settings.fieldRendering && run.animation.frameCounter % 2 != 0;
  settings.effectOutput = settings.movieOutput = settings.pictOutput = settings.pngOutput = false;
  const bool hasPalette = settings.colorType == 0 || settings.colorType == 2;
  if (hasPalette) return;  // a later command finds it
  if (settings.bitsPerPixel == 32 && !PictKeepsAlpha()) settings.bitsPerPixel = 24;
  settings.effectOutput = writesEffects;
  const bool isFirstField = settings.fieldRendering && !settings.secondField && run.animation.fieldFile;
  if (writesEffects || run.animation.temporaryRender || isFirstField) return;
  settings.movieOutput = run.choice.movie;
  settings.pictOutput = run.choice.pict;
  settings.pngOutput = run.choice.png;
}

void ChooseOutputOfResult(const NativeFrame& picture) {
  constexpr uint32_t kPlainEffect = 1;  // the others need to know the surfaces
  FrameSettings& settings = frame.settings;
  if (settings.singleSample) settings = FrameSettings();  // depths tell nothing about colours
  settings.bitsPerPixel = uint32_t(picture.BitsPerPixel());
  SetRect(settings.raster.imageRect, 0, 0, picture.width, picture.height);
  settings.raster.sampleRect = settings.raster.imageRect;
  frame.environment.background = picture.Background();
  frame.environment.backgroundGrey = uint8_t(GreyOfColor(frame.environment.background));
  ChooseOutput(settings, WritesEffects() && run.effects.effectType == kPlainEffect);
}

}  // namespace engine
