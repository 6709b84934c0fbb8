#include "plugins/tessmo/settings.h"

#include "engine/plugins/protocol/plugin_codes.h"

namespace plugins {

constexpr uint32_t kMagic = plugin_protocol::Code("TSMO");
constexpr uint32_t kVersion = 0x10000;  // others are read alike

template <class Pass, class Instance>
static void PassFields(const Pass& pass, Instance& instance) {
  pass(instance.segmentLength, instance.maximumSteps, instance.splitQuads, instance.weighting,
       instance.colorChannel, instance.applyWhen, instance.keepSource);
}

bool TessmoInstance::Read(CStream& stream) {
  uint32_t magic = 0, version = 0;
  ReadFields{stream}(magic, version);
  if (magic == kMagic) PassFields(ReadFields{stream}, *this);
  const bool isWhole = magic == kMagic && !stream.error;
  if (!isWhole) *this = TessmoInstance();
  return isWhole;
}

void TessmoInstance::Write(CStream& stream) const {
  WriteFields{stream}(kMagic, kVersion);
  PassFields(WriteFields{stream}, *this);
}

}  // namespace plugins
