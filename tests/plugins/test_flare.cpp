#include "tests/plugins/test_flare.h"

#include <algorithm>
#include <cmath>

#include "engine/plugins/protocol/flare_protocol.h"
#include "engine/plugins/protocol/plugin_entry.h"
#include "tests/plugins/served_calls.h"

// Draws a disc or a star where the light is, in the light's colour and as bright as the flare is strong.
using namespace plugin_protocol;

namespace {

// The engine draws one flare after the other, so what SETF brings can wait here for GENF.
SetFlareRecord scene;

int32_t Set(const SetFlareRecord& record, const TestFlare& order) {
  scene = record;
  return order.leavesMemory ? LeaveMemory(record.header) : int32_t(kDone);
}

bool IsInside(const TestFlare& order, double x, double y) {
  if (std::hypot(x, y) > order.radius) return false;
  return order.shape == TestFlare::disc || std::min(std::fabs(x), std::fabs(y)) <= 0.5;
}

uint32_t PixelOf(uint32_t color, double intensity) {
  uint32_t pixel = 255;
  for (int byte = 1; byte < 4; ++byte) {  // alpha comes first
    const uint32_t channel = color >> 8 * byte & 255;
    pixel = pixel << 8 | uint32_t(std::lround(std::min(channel * intensity, 255.0)));
  }
  return pixel;
}

int32_t Draw(const GenerateFlareRecord& record, const TestFlare& order) {
  const uint32_t pixel = PixelOf(scene.color, scene.intensity);
  for (uint32_t y = 0; y < record.height; ++y) {
    uint32_t* const row = record.pixels + uint64_t(y) * record.rowBytes / sizeof pixel;
    for (uint32_t x = 0; x < record.width; ++x) {
      if (IsInside(order, x + 0.5 - scene.light.x, y + 0.5 - scene.light.y)) row[x] = pixel;
    }
  }
  return kDone;
}

}  // namespace

int32_t ServeHost(uint32_t selector, uint32_t, void* record) {
  return Serve<TestFlare>(selector, record, [=](const TestFlare& order) -> int32_t {
    if (selector == Code("SETF")) return Set(*static_cast<const SetFlareRecord*>(record), order);
    if (selector == Code("GENF")) return Draw(*static_cast<const GenerateFlareRecord*>(record), order);
    return kUnsupported;
  });
}
