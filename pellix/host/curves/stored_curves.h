#pragma once

#include <algorithm>
#include <optional>

#include "pellix/host/curves/curve_streams.h"
#include "pellix/host/curves/curves.h"

// A stored curve: its magic, a version, its settings, the most keys, the plug-in's words, the number of keys,
// and these. All are numbers of four bytes.
inline constexpr uint32_t kCurveVersion = 1;
inline constexpr int32_t kNumberSize = 4;

template <class Curve, class Visit>
void ForEachNumberBeforeKeys(Curve& curve, Visit visit) {
  curve.ForEachSetting(visit);
  visit(&curve.mostKeys);
  for (uint32_t& word : curve.userWords) visit(&word);
}

template <class Key, class Visit>
void ForEachNumberOfKeys(std::vector<Key>& keys, Visit visit) {
  auto* const bytes = reinterpret_cast<uint8_t*>(keys.data());
  for (size_t i = 0; i < keys.size() * sizeof(Key); i += kNumberSize) visit(bytes + i);
}

template <class Curve>
void StoreCurve(Curve& curve, CStream& out) {
  const auto write = [&out](const void* number) { out.Write(number, kNumberSize); };
  const auto count = int32_t(curve.keys.size());
  write(&Curve::kMagic), write(&kCurveVersion);
  ForEachNumberBeforeKeys(curve, write);
  write(&count);
  ForEachNumberOfKeys(curve.keys, write);
}

// None where the bytes are damaged or end too soon.
template <class Curve>
std::optional<Curve> ReadStoredCurve(const void* data, int32_t size) {
  CMemStream in(const_cast<void*>(data), size);  // which only reads
  if (!in.Match4(Curve::kMagic) || !in.Match4(kCurveVersion)) return {};
  const auto read = [&in](void* number) { in.Read(number, kNumberSize); };
  Curve curve;
  int32_t count = 0;
  ForEachNumberBeforeKeys(curve, read);
  read(&count);

  curve.mostKeys = std::max(curve.mostKeys, Curve::kFewestKeys);
  count = std::clamp(count, Curve::kFewestKeys, curve.mostKeys);
  if (count > in.BytesLeft() / int32_t(sizeof(typename Curve::Key))) return {};
  curve.keys.resize(size_t(count));
  ForEachNumberOfKeys(curve.keys, read);
  return curve;
}
