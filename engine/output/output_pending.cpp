// Until these outputs are built, a command that asks for one stops the run with a message: a job that did not
// get its pictures must not count as done.
#include "engine/output/effect_sink.h"
#include "engine/output/frame_effects.h"
#include "engine/output/movies.h"
#include "engine/output/render_layers.h"
#include "engine/runtime/error_state.h"

namespace engine {

static void ReportMissing(const char* feature) {
  ReportMessage(0, 0, ConcatPStrings(TempPString("This version of Pellix cannot "), TempPString(feature)));
}

void MblrBlurFrames(FileSpec*, FileSpec*, uint32_t) { ReportMissing("blur frames yet."); }
void MblrGlowFrame(FileSpec*, FileSpec*, FileSpec*, float, float) {
  ReportMissing("add glow to frames yet.");
}
void CvtiConvertSequence(FileSpec*) { ReportMissing("convert image sequences yet."); }

void QtutAssembleMovie(FileSpec*, FileSpec*, uint32_t) { ReportMissing("assemble movies yet."); }
void QvrwMakeObjectMovie(FileSpec*, const ObjectMovieRec&) { ReportMissing("make object movies yet."); }
void QvrwWarpPanorama(FileSpec*, FileSpec*) { ReportMissing("make panoramas yet."); }
void QtutStopQuickTime() {}

MovieSettingsRec DefaultMovieSettings(bool uncompressed) {
  MovieSettingsRec settings;
  if (uncompressed) settings.codec = FourCC("raw ");
  return settings;
}

void ReadLayersChunk() {}
void LayrFinishFrame() {}
void LayrEndRun() {}

bool EFXSinkBegin(const EFXSettingsRec&) { return false; }
void EFXSinkFinish() {}
void EFXSinkAbort() {}

}  // namespace engine
