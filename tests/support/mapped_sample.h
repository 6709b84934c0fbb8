#pragma once

#include "engine/maps/layer_evaluation.h"
#include "engine/scene/group_records.h"
#include "tests/support/resident_map.h"

namespace engine {

// A sample of a group with one map, whose texels a function gives by their column and row, counted upwards.
// The camera looks along z, with x to the right and y down; the map's axes run to the right and up, and it
// faces the camera.
struct MappedSample {
  template <class TexelAt>
  MappedSample(int32_t width, int32_t height, TexelAt texelAt, uint32_t faceCount = 1)
      : map(64, width, height, faceCount) {
    for (int32_t i = 0; i < width * height * int32_t(faceCount); ++i) {
      const int32_t x = i % width, y = i / width % height, face = i / width / height;
      if constexpr (std::is_invocable_v<TexelAt, int, int, int>) {
        Store(texelAt(x, y, face), map.Texel(x, height - 1 - y, uint32_t(face)));
      } else {
        Store(texelAt(x, y), map.Texel(x, height - 1 - y, uint32_t(face)));
      }
    }
    layer.image = map.image;
    layer.image.matted = true;
    layer.flags = kLayerEnabled | kLayerNoDepthFade;
    layer.target = kTargetSurface;
    sample.material = &material;
    sample.group = &group;
    sample.currentLayer = &layer;
    sample.normal = sample.baseNormal = sample.facetNormal = {0, 0, -1};
    axes[1][1] = axes[2][2] = -1;
  }
  MappedSample(const MappedSample&) = delete;

  // At a point of the layer's frame.
  void SampleAt(const Vec3& point) {
    layer.point = point;
    SampleTextureMap(sample, false, false, layer.flags & kLayerBumps ? &axes : nullptr);
  }

  ResidentMap map;
  MaterialRec material;
  GroupRec group;
  MapLayerRec layer;
  ShadingSampleRec sample;
  Matrix3f axes;  // the layer's, in camera space

 private:
  static void Store(const AlphaColor& texel, uint8_t* bytes) {
    for (const float channel : {texel.alpha, texel.color.red, texel.color.green, texel.color.blue}) {
      const auto word = uint32_t(int32_t(channel * 65535 + 0.5f));
      *bytes++ = uint8_t(word >> 8);
      *bytes++ = uint8_t(word);
    }
  }
};

inline AlphaColor Grey(float value, float alpha = 1) { return {alpha, {value, value, value}}; }

}  // namespace engine
