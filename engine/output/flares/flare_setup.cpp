#include <algorithm>
#include <cmath>

#include "common/four_char_code.h"
#include "engine/lighting/light_contribution.h"
#include "engine/lighting/light_queries.h"
#include "engine/output/flares/lens_flares.h"
#include "engine/plugins/flare_plugin.h"
#include "engine/runtime/axes.h"
#include "engine/runtime/error_state.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/random_numbers.h"
#include "engine/scene/light_record.h"
#include "engine/surfaces/projection.h"

namespace engine {
namespace {

// ---- How strong a flare is ----

// Falloff curves do not count: the range of a light that has one is only where it can't be seen any more.
double RestAtDistance(const LightRec& light, double distance) {
  if (light.flags2 & kLightInverseSquare) return light.inverseSquareReference / (distance * distance);
  if (light.flags & kLightRange && !light.falloff) return std::max(1 - distance / light.range, 0.0);
  return 1;
}

float StrengthOf(const LightRec& light, double distance) {
  double strength = 1;
  if (light.flags & kLightFlareTakesIntensity) {
    strength = std::fabs(light.intensity) * RestAtDistance(light, distance);
  }
  if (light.flags & kLightSpot) {
    strength *= ShdwSpotConeAt(light, float(PointDot(light.direction, light.position) / distance));
  }
  if (light.flags & kLightFlareInFog && frame.environment.fogKind != 0) {
    strength *= 1 - FogAmount(float(distance));
  }
  if (light.flags & kLightFlareScaled) strength *= light.flare->distanceScale / distance;
  return float(strength);
}

// ---- Where its light is seen ----

bool IsOnScreen(double x, double y) {
  const Rect& view = frame.settings.raster.sampleRect;
  return x >= view.left && x <= view.right + 1 && y >= view.top && y <= view.bottom + 1;
}

// What is nearer than the near plane has no place on the screen.
void AddPoint(const LightRec& light, const Point& point) {
  FlareRec& flare = *light.flare;
  ++flare.pointCount;
  Point place = point;
  ClcsProjectPoint(place.x, place.y, place.z);
  const bool isAhead = point.z >= frame.camera.nearDistance;
  if (light.flags & kLightFlareOnScreenOnly && !(isAhead && IsOnScreen(place.x, place.y))) return;
  flare.points[flare.seenCount++] = point;
  if (isAhead) {
    flare.box.Include(place.x, place.y);
  } else {
    flare.box = ScreenBox::Everything();
  }
}

constexpr int kPointsOnASide = 16;

// Directions from the eye that fill a square around the light, with the points that lie within the light.
void AddPointsOfBall(const LightRec& light, double distance) {
  const double reach = std::asin(std::min(light.radius / distance, 1.0));
  const double step = 2 * reach / kPointsOnASide;
  Point axis = light.position;
  Normalize3d(axis.x, axis.y, axis.z);
  const Axes axes = AxesUpright(axis);
  RandomNumbers random;
  for (int row = 0; row < kPointsOnASide; ++row) {
    for (int column = 0; column < kPointsOnASide; ++column) {
      const double u = (column + random.Fraction()) * step - reach;
      const double v = (row + random.Fraction()) * step - reach;
      Point point = axes.Turn({std::sin(u) * std::cos(v), std::sin(v), std::cos(u) * std::cos(v)});
      PointScale(point, point, distance);
      if (PointDistance(point, light.position) <= light.radius) AddPoint(light, point);
    }
  }
}

void FindSeenPoints(const LightRec& light, double distance) {
  const bool isBall = light.radius > 0;
  const uint64_t size = (isBall ? kPointsOnASide * kPointsOnASide : 1) * sizeof(Point);
  light.flare->points = static_cast<Point*>(EngineAlloc(size));
  if (!light.flare->points) return ReportOutOfMemory(FourCC("LENS"), 9, size);
  if (isBall) {
    AddPointsOfBall(light, distance);
  } else {
    AddPoint(light, light.position);
  }
}

// ---- One flare ----

// False when it does not show.
bool SetUpFlare(const LightRec& light) {
  constexpr double kNearest = 1e-6;
  const double distance = std::max(PointLength(light.position), kNearest);
  light.flare->intensity = StrengthOf(light, distance);
  if (!(light.flare->intensity > 0)) return false;
  if (!(light.flags & (kLightFlareHideable | kLightFlareOnScreenOnly))) return true;
  FindSeenPoints(light, distance);
  return light.flare->seenCount > 0;
}

}  // namespace

void LensSetupFlares() {
  for (LightRec* light = lights.firstOfAll; light && !errors.AbortFlag; light = light->nextOfAll) {
    if (!light->flare) continue;
    if (!SetUpFlare(*light)) {
      light->flags &= ~kLightFlareHideable;
      light->flags2 |= kLightHidden;
      continue;
    }
    if (light->flags & kLightFlareHideable) ++frame.counters.hideableFlares;
    if (light->flags & kLightFlareBehindObjects) frame.layeredSamples = frame.keepsTransmission = true;
  }
}

}  // namespace engine
