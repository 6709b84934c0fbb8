#include "engine/shading/surface_shading.h"

#include "engine/runtime/band_progress.h"
#include "engine/runtime/color_word.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/shading/facet_preparation.h"
#include "engine/shading/facet_samples.h"
#include "engine/shading/visible_glow.h"

namespace engine {

// Calls visit(word) for every facet left in the surface rows.
template <class Visit>
static void ForEachFacetWord(BandRec& band, Visit visit) {
  const int32_t height = band.sampleRect.height;
  for (int32_t row = 0; row < height; ++row) {
    uint32_t* words = band.surfaceRows[row];
    const RowExtent extent = band.ExtentOf(words);
    for (int32_t column = extent.first; column < extent.end; ++column) {
      if (words[column] == 0 || (words[column] & kShadedBit)) continue;
      visit(words[column]);
      if (errors.AbortFlag) return;
    }
    if (!WorkStep2(uint32_t(height), uint32_t(row + 1), FrameFacetCount())) return;
  }
}

// Every facet is shaded as a whole at its first sample, which takes it out of the rows.
static void ShadeBandFacets(BandRec& band, bool firstPass) {
  band.sample.firstPass = firstPass;
  ForEachFacetWord(band, [&](uint32_t word) {
    band.facet = FacetOfWord(word);
    PrepareFacetShading(band);
    ClcsSetupFacetSpans(*band.facet, band.scan);
    ShadeFacetSamples(band, firstPass);
  });
}

static void FillFlat(BandRec& band) {
  ForEachFacetWord(band, [](uint32_t& word) { word = WordOfColor(FacetOfWord(word)->color); });
}

// Pictures of lines and of depths are made from the facets themselves, which then stay in the rows. Layers
// are always shaded: their colours have rows of their own.
static void ShadeFacets(BandRec& band, bool firstPass) {
  const FrameSettings& settings = frame.settings;
  if (settings.lineMode) return;
  if (frame.layeredSamples || (settings.fullShading && !settings.singleSample)) {
    ShadeBandFacets(band, firstPass);
  } else if (!settings.singleSample) {
    FillFlat(band);
  }
}

void ShadeSurfaces(BandRec& band, bool firstPass) {
  const bool glow = frame.visibleVolumes;
  const auto rows = uint32_t(band.sampleRect.height);
  if (glow) {
    BeginBandProgress(TempPString("Shading Glows"), band.pixelRect, {rows, rows, 160, 192});
    ShadeVisibleGlow(band, firstPass);
    EndProgress();
  }
  BeginBandProgress(TempPString(frame.pass.indirectLight ? "Shading GI Buffer" : "Shading Surfaces"),
                    band.pixelRect, {rows, rows, 128, glow ? 160u : 192u});
  if (band.hasSurfaces && !errors.AbortFlag) ShadeFacets(band, firstPass);
  if (glow) band.hasSurfaces = true;
  EndProgress();
}

}  // namespace engine
