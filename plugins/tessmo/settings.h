#pragma once

#include <cstdint>
#include <memory>

#include "plugins/sdk/streams.h"

namespace plugins {

// What an object that uses Tessmo has set.
struct TessmoInstance : std::enable_shared_from_this<TessmoInstance> {
  enum Weighting : int32_t { kUniform = 1, kWeightMap, kVertexColors, kFacetColors };
  enum Applies : int32_t { kAlways = 1, kInRenderer, kOutsideRenderer };

  float segmentLength = 10;  // of the longest edge that is left, where the weight is 1
  int32_t maximumSteps = 5;  // each halves the edges; 0: none is cut
  int32_t splitQuads = 0;
  int32_t weighting = kUniform;
  int32_t colorChannel = 1;  // how a colour becomes a weight; see TessmoChannelWeight
  int32_t applyWhen = kAlways;
  int32_t keepSource = 0;  // outside the renderer

  uint32_t lengthChannel = 0, stepsChannel = 0;  // of the host; they are not stored
  void* hostReference = nullptr;

  bool Read(CStream& stream);
  void Write(CStream& stream) const;
};

}  // namespace plugins
