#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "common/four_char_code.h"
#include "engine/plugins/protocol/host_interface.h"

// What gradients and graphs have in common: keys along x from 0 to 1, at least two of them.
template <class CurveKey>
struct Curve {
  using Key = CurveKey;
  static constexpr int32_t kFewestKeys = 2;

  std::vector<Key> keys;
  int32_t mostKeys = 24;       // never less than there are
  uint32_t userWords[8] = {};  // the plug-in's
};

struct Gradient : Curve<ZqGradientKey> {
  static constexpr uint32_t kMagic = FourCC("GRAD");
  static constexpr int32_t kResetRequest = kZqGradientReset;
  static constexpr int32_t kNotStored = -4;  // the answer when it can't be stored or read

  Gradient() { Reset(); }
  void Reset() { keys = {{0, {1, 0, 0, 0}, 0}, {1, {1, 1, 1, 1}, 0}}; }
  void Evaluate(float x, float (&color)[4]) const;

  void KeepEnds() {}  // its keys may begin and end anywhere
  bool MayDelete(size_t /*index*/) const { return true; }
  template <class Visit>
  void ForEachSetting(Visit visit) {
    visit(&spread), visit(&intensity);
  }

  float spread = 1;     // how far a key reaches
  float intensity = 1;  // by which all but the first number of a colour are multiplied
};

struct Graph : Curve<ZqGraphPoint> {
  static constexpr uint32_t kMagic = FourCC("GRAF");
  static constexpr int32_t kResetRequest = kZqGraphReset;
  static constexpr int32_t kNotStored = -3;

  Graph() { Reset(); }
  void Reset() { keys = {{0, 0, 0}, {1, 1, 0}}; }
  float Evaluate(float x) const;

  void KeepEnds() { keys.front().x = 0, keys.back().x = 1; }
  bool MayDelete(size_t index) const { return index > 0 && index + 1 < keys.size(); }
  template <class Visit>
  void ForEachSetting(Visit visit) {
    visit(&mode);
  }

  int32_t mode = kZqLinear;  // in stored ones what is less means linear, and what is more spline

 private:
  float Between(size_t index, float x) const;  // the key before and this one
  float SlopeBefore(size_t index) const;
  float SlopeAt(size_t index) const;
};
