#pragma once

namespace engine {

// A rectangle in front of a light, across its z axis, through which its photons leave.
struct PhotonWindow {
  float angle = 0;  // degrees, over the longer side
  float width = 0, height = 0;

  double Distance() const;
  double SolidAngle() const;   // 0 when nothing can pass
  double OuterCosine() const;  // of the narrowest cone that holds it
};

}  // namespace engine
