#include "engine/lighting/visible_light/visible_light.h"

#include <algorithm>

#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"

namespace engine {

template <class Operation>
static Color3 Combine(const Color3& a, const Color3& b, Operation operation) {
  return {operation(a.red, b.red), operation(a.green, b.green), operation(a.blue, b.blue)};
}

// In the glow pass of a group, the lights only hide it.
static void AddGlow(VisibleLight& sum, float opacity, const Color3& color) {
  opacity = LimitFraction(opacity);
  const float total = sum.opacity + opacity;
  if (frame.pass.glowGroup == 0) {
    sum.glow = sum.opacity == 0 ? color : Combine(sum.glow, color, [&](float a, float b) {
      return (a * sum.opacity + opacity * b) / total;
    });
  }
  sum.opacity = std::min(total, 1.0f);
}

static void AddVolume(VisibleLight& sum, bool adds, float opacity, const Color3& color) {
  sum.volume = Combine(sum.volume, color,
                       [=](float a, float b) { return adds ? a + opacity * b : std::max(a, opacity * b); });
}

VisibleLight LightAlongRay(VolumeRay kind, const Point& start, const Point& end) {
  VisibleLight sum;
  for (const LightRec* light = lights.firstOfAll; light; light = light->nextOfAll) {
    float opacity;
    Color3 color;
    const auto shows = [&](const LightVolumeRec& volume) {
      return VolumeLightAlongRay(*light, volume, kind, opacity, color, start, end);
    };
    if (light->flags & kLightGlow && shows(*light->glow)) {
      AddGlow(sum, opacity, color);
      sum.found = true;
    }
    if (light->flags & kLightVolume && frame.pass.glowGroup == 0 && shows(*light->volume)) {
      AddVolume(sum, light->volume->flags & kVolumeAdds, opacity, color);
      sum.found = true;
    }
  }
  return sum;
}

}  // namespace engine
