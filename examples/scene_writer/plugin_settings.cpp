#include "examples/scene_writer/plugin_settings.h"

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "examples/scene_writer/stored_values.h"

namespace scene_writer {

std::string StoredSettings(const TessmoSettings& settings) {
  constexpr uint32_t kInstance = 0;  // a number of the plug-in's own, while it runs
  constexpr uint32_t kVersion = 0x10000;
  constexpr int32_t kAlways = 1, kKeepSource = 0;
  ByteWriter out;
  out.Add(kInstance, FourCC("TSMO"), kVersion, settings.segmentLength, settings.mostSteps,
          int32_t(settings.splitsQuads), int32_t(settings.weighting), int32_t(settings.weight), kAlways,
          kKeepSource);
  return std::move(out).Content();
}

std::string StoredSettings(const EdgrelSettings& settings) {
  constexpr uint32_t kVersion = 1, kOlderColor = 0;
  ByteWriter out;
  out.Add(FourCC("EDGL"), kVersion, uint32_t(settings.color.has_value()));
  AddColor(out, settings.color.value_or(Color()));
  out.Add(kOlderColor, int32_t(settings.weight), settings.exponent, uint32_t(settings.bendsNormals),
          settings.normalStrength, settings.normalLimit, settings.edgeWidth, settings.cornerWidth,
          settings.cornerRadius, settings.cornerBlendRadius);
  return std::move(out).Content();
}

}  // namespace scene_writer
