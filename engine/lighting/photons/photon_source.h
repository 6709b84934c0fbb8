#pragma once

#include <numbers>

#include "engine/lighting/photons/photon_directions.h"
#include "engine/lighting/photons/photon_tracing.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/error_state.h"
#include "engine/scene/light_record.h"

namespace engine {

// Photons that leave one point and fill a cone evenly.
struct PhotonFan {
  Point from;
  Axes axes;  // the cone lies around the last one
  double leastCosine = kForwards;
  double count = 0;           // a broken one counts as the next whole one
  double start = 0;           // of their turn around the axis, in radians
  int64_t first = 0;          // of the directions; lights with many points go through them once
  FacetRec* facet = nullptr;  // that they leave
};

// Sends the photons of one light, and shows how far it is.
class PhotonSource {
 public:
  explicit PhotonSource(int32_t light);
  ~PhotonSource();

  // `strengthAt` tells from a direction in the cone's axes how much light goes there: below 0 there is no
  // photon.
  template <class StrengthAt>
  void Send(const PhotonFan& fan, const Color3& power, StrengthAt strengthAt) {
    for (int64_t i = 0; double(i) < fan.count && CheckHostCallback(); ++i) {
      const double turn = (double(i) + 0.5) / fan.count * 2 * std::numbers::pi + fan.start;
      const Point local = DirectionInCone(fan.leastCosine, fan.first + i, turn);
      const double strength = strengthAt(local);
      if (strength >= 0) Send(fan, fan.axes.Turn(local), power * float(strength));
    }
  }
  void Send(const PhotonFan& fan, const Color3& power) {
    Send(fan, power, [](const Point&) { return 1; });
  }

  bool HasSent() const { return sent > 0; }

  const LightPhotonSettings& settings;
  const LightRec& light;
  const Axes axes;
  const float unit;    // photons carry colours of the light times this, which takes its intensity out
  RandomSteps random;  // begins with the number of photons, and what the emitters add to it

 private:
  void Send(const PhotonFan& fan, const Point& direction, const Color3& power);

  PhotonTracing tracing;
  uint32_t sent = 0;
};

// ---- Lights that shine from a surface ----

constexpr double kLowest = 0.034899496702501;  // cosine of 88 degrees: no photon leaves a flat surface lower

// Directions that get too little have no photons.
inline double VisibleStrength(double strength) { return strength < 0.01 ? -1 : strength; }

void EmitFromBall(PhotonSource& source);
void EmitFromDisc(PhotonSource& source);  // a ball with a cone
void EmitFromRectangle(PhotonSource& source);
void EmitFromMesh(PhotonSource& source);

}  // namespace engine
