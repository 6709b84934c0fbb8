#include "examples/armillary.h"

#include <cmath>
#include <numbers>

#include "examples/shapes.h"

using namespace scene_writer;
using std::numbers::pi;

namespace {

constexpr Color kBrassColor{214, 160, 84};
constexpr Surface kBrass = {.specular = {255, 226, 170},
                            .specularExponent = 90,
                            .reflectivity = {200, 148, 78},
                            .diffuse = {90, 90, 90},
                            .tracesReflections = true};
constexpr Surface Glass(Color color) {
  return {.specularExponent = 600,
          .opacity = 0,
          .transparency = color,
          .glazed = true,
          .tracesReflections = true,
          .tracesRefractions = true,
          .refractionIndex = 1.5f,
          .fresnel = true};
}

constexpr Vector kCenter{0, 3.75, 0};
constexpr double kGlobeRadius = 0.95;
struct RingSize {
  double radius, width, thickness;
};
constexpr RingSize kOuter{2.3, 0.2, 0.12}, kMiddle{1.95, 0.34, 0.06}, kInner{1.6, 0.14, 0.08};

Group& AddRing(Models& models, const RingSize& size, const Placement& placement) {
  return models.Add(shapes::Ring(size.radius, size.width, size.thickness, 240, kBrassColor), kBrass,
                    placement);
}

// A ring lies around its y axis. It turns around its x axis, which the ring around it holds along its own z
// axis.
Placement InRing(const Placement& outer, double turn) {
  return TurnedAboutX(turn) * TurnedAboutY(-pi / 2) * outer;
}

// The bearings between two rings, with a knob outside.
void AddBearings(Models& models, const Placement& ring, double innerRadius, double outerRadius) {
  const Mesh pin = shapes::Turned({{0, innerRadius - 0.08},
                                   {0.05, innerRadius - 0.07},
                                   {0.05, outerRadius},
                                   {0.05, outerRadius + 0.07},
                                   {0.08, outerRadius + 0.09},
                                   {0.1, outerRadius + 0.15},
                                   {0.08, outerRadius + 0.21},
                                   {0.04, outerRadius + 0.24},
                                   {0, outerRadius + 0.245}},
                                  32, kBrassColor);
  for (const double side : {-1, 1}) models.Add(pin, kBrass, TurnedAboutX(side * pi / 2) * ring);
}

void AddBead(Models& models, const Placement& ring, const RingSize& size, double degrees, double radius,
             Color color) {
  const double angle = degrees * pi / 180;
  const Vector place = {size.radius * std::cos(angle), 0, size.radius * std::sin(angle)};
  models.Add(shapes::Sphere(radius, 128, color), Glass(color), At(place) * ring);
}

void AddStand(Models& models) {
  const double top = kCenter.y - kOuter.radius;
  models.Add(shapes::Turned(
                 {{1.25, 0},    {1.25, 0.08},      {1.22, 0.12},       {1.1, 0.16},      {1.08, 0.2},
                  {0.95, 0.27}, {0.7, 0.36},       {0.45, 0.46},       {0.28, 0.58},     {0.19, 0.7},
                  {0.17, 0.76}, {0.26, 0.8},       {0.29, 0.85},       {0.26, 0.9},      {0.15, 0.94},
                  {0.12, 1.0},  {0.1, 1.15},       {0.12, top - 0.25}, {0.2, top - 0.2}, {0.24, top - 0.1},
                  {0.24, top},  {0.2, top + 0.08}, {0.1, top + 0.13},  {0, top + 0.14}},
                 128, kBrassColor),
             kBrass, {});
}

}  // namespace

void AddArmillarySphere(Models& models) {
  const double tilt = 0.4, yaw = 0.55;
  const Vector across = {std::sin(yaw), 0, -std::cos(yaw)};  // where the outer ring faces
  const Vector pole = std::cos(tilt) * Vector{0, 1, 0} + std::sin(tilt) * Cross(across, {0, 1, 0});
  const Placement outer = {Cross(across, pole), across, pole, kCenter};
  const Placement middle = InRing(outer, 1.15);
  const Placement inner = InRing(middle, 0.6);

  AddStand(models);
  AddRing(models, kOuter, outer);
  Group& band = AddRing(models, kMiddle, middle);
  for (const Map::Purpose purpose : {Map::color, Map::reflectivity}) {
    band.maps.push_back({.picture = kDegrees.Picture(),
                         .purpose = purpose,
                         .blend = Map::multiply,
                         .projection = Map::cylinder,
                         .placement = At({0, -kMiddle.width / 2, 0}),
                         .sizeY = kMiddle.width});
  }
  AddRing(models, kInner, inner);
  AddBearings(models, outer, kMiddle.radius, kOuter.radius);
  AddBearings(models, middle, kInner.radius, kMiddle.radius);

  const Mesh rod =
      shapes::Turned({{0.03, -kInner.radius}, {0.03, 0}, {0.03, kInner.radius}}, 24, kBrassColor);
  models.Add(rod, kBrass, TurnedAboutX(pi / 2) * inner);
  models.Add(shapes::Sphere(kGlobeRadius, 192, {255, 255, 255}), Glass({236, 242, 240}), inner);

  models.Add(shapes::Sphere(0.3, 128, kBrassColor), kBrass, inner);

  AddBead(models, inner, kInner, 20, 0.24, {255, 196, 90});
  AddBead(models, middle, kMiddle, 200, 0.3, {50, 110, 255});
  AddBead(models, outer, kOuter, 40, 0.36, {235, 40, 50});
  AddBead(models, outer, kOuter, 165, 0.28, {60, 215, 130});
}
