#include "engine/frame/scene_connections.h"

#include "engine/maps/bumps/bump_frames.h"
#include "engine/maps/map_layer_reader.h"
#include "engine/maps/map_list_entries.h"
#include "engine/maps/texels/hdr_texel.h"
#include "engine/output/layers/group_layers.h"
#include "engine/shading/flat_shading.h"
#include "engine/shading/shaders/shader_host.h"

namespace engine {

void ConnectScene() {
  sceneServices = {.readMapLayer = TrtnReadMapLayer,
                   .readToneCurve = ReadToneCurve,
                   .createShader = ScalCreateShader,
                   .layer = mapLayerEntries,
                   .shader = shaderEntries,
                   .readRenderLayers = LayrReadGroupLayers,
                   .copyRenderLayers = LayrCopyGroupLayers,
                   .freeRenderLayers = LayrFreeGroupLayers,
                   .keepNameInRenderLayers = LayrKeepGroupName,
                   .buildBumpFrames = BuildBumpFrames,
                   .shadeFlat = ClcsFlatShadeFacet};
}

}  // namespace engine
