#include "engine/scene/deformations/shape_deformers.h"

#include <numbers>

namespace engine {

constexpr double kPi = std::numbers::pi;
constexpr double kDegree = kPi / 180;
constexpr double kLeastAmount = 1e-7;

static std::unique_ptr<Deformer> MakeScale(const DeformerHead& head) {
  if (std::fabs(head.amount) < kLeastAmount) return nullptr;
  const auto factor = [&](int axis) { return head.actsOn[axis] ? 1 + head.amount / 100 : 1; };
  return MoveEachPoint([x = factor(0), y = factor(1), z = factor(2)](Point& point) {
    point.x *= x, point.y *= y, point.z *= z;
  });
}

// Leans the region over. The axis shortens whether or not it is asked to move.
static std::unique_ptr<Deformer> MakeTilt(const DeformerHead& head, const DeformerAxis& axis) {
  if (std::fabs(head.amount) < kLeastAmount || axis.length <= 0) return nullptr;
  const double angle = head.amount * kDegree;
  const double aside = std::sin(angle) * axis.length;
  const double shortening = (1 - std::cos(angle)) * axis.length;
  const double aside0 = axis.across[0].moves ? aside : 0;
  const double aside1 = axis.across[1].moves ? (head.axis == 2 ? -aside : aside) : 0;
  return MoveEachPoint([=](Point& point) {
    const double place = point.*axis.along;
    if (place <= axis.low) return;
    const double way = axis.Way(place);
    point.*axis.across[0].coordinate += aside0 * way;
    point.*axis.across[1].coordinate += aside1 * way;
    point.*axis.along -= shortening * way;
  });
}

static std::unique_ptr<Deformer> MakeTwist(const DeformerHead& head, const DeformerAxis& axis) {
  return MoveEachPoint([=, angle = head.amount * kDegree](Point& point) {
    const double place = point.*axis.along;
    if (!(axis.low < place)) return;
    const double turn = angle * axis.Way(place), cosine = std::cos(turn), sine = std::sin(turn);
    double& first = point.*axis.across[0].coordinate;
    double& second = point.*axis.across[1].coordinate;
    const double oldFirst = first, oldSecond = second;
    if (axis.across[0].moves) first = cosine * oldFirst - sine * oldSecond;
    if (axis.across[1].moves) second = cosine * oldSecond + sine * oldFirst;
  });
}

static void ScaleAcross(Point& point, const DeformerAxis& axis, double factor) {
  for (const auto& across : axis.across) {
    if (across.moves) point.*across.coordinate *= factor;
  }
}

// Both ends of the way may be eased.
static double EasedWay(double way, bool in, bool out) {
  if (in && out) return (std::sin((180 * way - 90) * kDegree) + 1) / 2;
  if (in) return std::sin((90 * way - 90) * kDegree) + 1;
  if (out) return std::sin(90 * way * kDegree);
  return way;
}

static std::unique_ptr<Deformer> MakeTaper(const DeformerHead& head, const DeformerAxis& axis,
                                           const StoredRecord& record) {
  if (axis.length <= 0) return nullptr;
  const bool easeIn = record.Get<uint8_t>(32), easeOut = record.Get<uint8_t>(33);
  return MoveEachPoint([=, share = head.amount / 100](Point& point) {
    const double place = point.*axis.along;
    if (place > axis.low) ScaleAcross(point, axis, 1 + share * EasedWay(axis.Way(place), easeIn, easeOut));
  });
}

// Rolls the axis onto a circle. What lies beyond the bent range goes on straight.
static std::unique_ptr<Deformer> MakeBend(const DeformerHead& head, const DeformerAxis& axis,
                                          const StoredRecord& record) {
  if (std::fabs(head.amount) < kLeastAmount) return nullptr;
  const bool centered = record.Get<uint8_t>(32);
  const double radius = axis.length / (head.amount * kDegree);
  const double start = centered ? (axis.low + axis.high) / 2 : axis.low;
  const double fullTurn = head.amount * kDegree;
  // When both coordinates across the axis are bent, this one says where a point comes to lie along it.
  const auto& leading = axis.across[head.axis == 0 ? 0 : 1];
  const auto& other = axis.across[head.axis == 0 ? 1 : 0];
  const auto guide = leading.moves ? leading.coordinate : other.moves ? other.coordinate : nullptr;

  return MoveEachPoint([=](Point& point) {
    double& along = point.*axis.along;
    const bool before = along <= axis.low;
    if (before && !centered) return;
    const double way = before ? 0 : axis.Way(along);
    const double turn = centered ? (2 * way - 1) * fullTurn / 2 : way * fullTurn;
    const double cosine = std::cos(turn), sine = std::sin(turn);
    const double beyond = before ? along - axis.low : std::max(along - axis.high, 0.0);
    if (guide) along = start + sine * (radius - point.*guide);
    along += cosine * beyond;
    for (const auto& across : axis.across) {
      if (!across.moves) continue;
      double& offset = point.*across.coordinate;
      offset = radius - cosine * (radius - offset) + sine * beyond;
    }
  });
}

static std::unique_ptr<Deformer> MakeBulge(const DeformerHead& head, const DeformerAxis& axis,
                                           const StoredRecord& record) {
  if (std::fabs(head.amount) < kLeastAmount || axis.length <= 0) return nullptr;
  const bool smoothEnds = record.Get<uint8_t>(32);
  return MoveEachPoint([=, share = head.amount / 100](Point& point) {
    const double place = point.*axis.along;
    if (place < axis.low || place > axis.high) return;
    const double phase = kPi * axis.Way(place);
    ScaleAcross(point, axis, 1 + share * (smoothEnds ? (1 - std::cos(2 * phase)) / 2 : std::sin(phase)));
  });
}

static std::unique_ptr<Deformer> MakeWave(const DeformerHead& head, const DeformerAxis& axis,
                                          const StoredRecord& record) {
  if (std::fabs(head.amount) < kLeastAmount || axis.length <= 0) return nullptr;
  const double halfWaves = record.Get<double>(32), shift = record.Get<double>(40) * kDegree;
  const bool oneSided = record.Get<uint16_t>(48);
  return MoveEachPoint([=, amount = head.amount](Point& point) {
    const double place = point.*axis.along;
    if (place < axis.low || place > axis.high) return;
    const double phase = halfWaves * kPi * axis.Way(place) + shift;
    const double height = amount * (oneSided ? (1 - std::cos(2 * phase)) / 2 : std::sin(phase));
    for (const auto& across : axis.across) {
      if (across.moves) point.*across.coordinate += height;
    }
  });
}

// Waves along the axis in a ring around it. The amount drives the ring from the axis outwards.
static std::unique_ptr<Deformer> MakeRingWave(const DeformerHead& head, const DeformerAxis& axis,
                                              const StoredRecord& record) {
  const int oscillations = record.Get<int16_t>(32);
  const auto& [first, second] = axis.across;
  const double radius = std::max(std::fabs(first.width), std::fabs(second.width)) / 2;
  if (oscillations <= 0 || !(head.amount > 0) || radius <= 0) return nullptr;
  const double outer = head.amount / 100 * radius, inner = outer - radius;
  const double height = std::max(std::fabs(axis.low), std::fabs(axis.high));
  const double frequency = 2 * kPi * oscillations / radius;
  return MoveEachPoint([=](Point& point) {
    const double distance = axis.Distance(point);
    if (inner < distance && distance < outer)
      point.*axis.along -= height * std::sin(frequency * (distance - inner));
  });
}

std::unique_ptr<Deformer> MakeShapeDeformer(const DeformerHead& head, const DeformationRegion& region,
                                            const StoredRecord& record) {
  if (head.kind == 0) return MakeScale(head);
  if (head.kind == 8) return MakeBoxWarp(head, region, record);
  if (head.axis > 2) return nullptr;
  const DeformerAxis axis(head, region);
  switch (head.kind) {
    case 1:
      return MakeTilt(head, axis);
    case 2:
      return MakeTwist(head, axis);
    case 3:
      return MakeTaper(head, axis, record);
    case 4:
      return MakeBend(head, axis, record);
    case 5:
      return MakeBulge(head, axis, record);
    case 6:
      return MakeWave(head, axis, record);
    case 7:
      return MakeRingWave(head, axis, record);
    case 12:
      return MakeRipple(head, axis, record);
    case 13:
      return MakeNoise(head, axis, record);
    default:
      return nullptr;
  }
}

}  // namespace engine
