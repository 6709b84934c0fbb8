#include "engine/shading/sample_defaults.h"

#include <algorithm>

#include "engine/raytracing/inside_lists.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/group_records.h"
#include "engine/scene/light_record.h"

namespace engine {

void SetSampleDefaults(ShadingSampleRec& sample) {
  const Projection& projection = frame.camera.projection;
  const float index = std::max(frame.environment.refractiveIndex, 1.0f);
  sample.ambientMinimum = frame.environment.ambient;
  sample.rasterRect = frame.settings.raster.sampleRect;
  sample.samplesPerPixel = float(frame.settings.raster.samplesPerSide);
  sample.projection[0] = float(projection.scale);
  sample.projection[1] = float(projection.aspect);
  sample.projection[2] = float(projection.offsetX);
  sample.projection[3] = float(projection.offsetY);
  sample.perspective = projection.perspective;
  sample.environmentIndex = sample.mediumIndex = sample.inheritedIndex = index;
  sample.lightAnswers = lights.answers;
  RaytInitInsideLists(sample);
}

void ResetSample(ShadingSampleRec& sample) {
  const GroupRec& group = *sample.group;
  sample.specularSum = sample.reflection = sample.transmission = sample.behind = {};
  sample.reflectionFootprint = sample.transmissionScale = 1;
  sample.pathLength = 0;
  sample.pathCount = 0;
  sample.opacity = group.flags & kGroupTransparent ? group.material.initialOpacity : 1;
  sample.ambientLight = frame.environment.ambientTotal;
  sample.photonLight = {};
  sample.hasPhotonLight = false;
  sample.alpha = 1;
  sample.color = {};
  if (!frame.settings.effectOutput) return;
  for (ShadingSampleRec::Warp& livePicture : sample.warp) livePicture.amount = 0;
  sample.effectKey = 0;
  sample.diffuseLight = {1, 1, 1};  // of surfaces without light
}

}  // namespace engine
