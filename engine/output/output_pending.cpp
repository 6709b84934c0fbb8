// Until these outputs are built, a command that asks for one stops the run with a message.
#include "engine/output/effect_sink.h"
#include "engine/output/frame_effects.h"
#include "engine/output/movies.h"
#include "engine/output/render_layers.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/error_state.h"

namespace engine {

void MblrBlurFrames(FileSpec*, FileSpec*, uint32_t) { ReportMissingFeature("blur frames"); }
void MblrGlowFrame(FileSpec*, FileSpec*, FileSpec*, float, float) {
  ReportMissingFeature("add glow to frames");
}
void CvtiConvertSequence(FileSpec*) { ReportMissingFeature("convert image sequences"); }

void QtutAssembleMovie(FileSpec*, FileSpec*, uint32_t) { ReportMissingFeature("assemble movies"); }
void QvrwMakeObjectMovie(FileSpec*, const ObjectMovieRec&) { ReportMissingFeature("make object movies"); }
void QvrwWarpPanorama(FileSpec*, FileSpec*) { ReportMissingFeature("make panoramas"); }
void QtutStopQuickTime() {}

MovieSettingsRec DefaultMovieSettings(bool uncompressed) {
  MovieSettingsRec settings;
  if (uncompressed) settings.codec = FourCC("raw ");
  return settings;
}

void ReadLayersChunk() {
  if (BfioPeekLong(control.file) == FourCC("layr")) ReportMissingFeature("write render layers");
}
void LayrFinishFrame() {}
void LayrEndRun() {}

bool EFXSinkBegin(const EFXSettingsRec&) { return false; }
void EFXSinkFinish() {}
void EFXSinkAbort() {}

}  // namespace engine
