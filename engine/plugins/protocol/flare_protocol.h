#pragma once

#include "engine/plugins/protocol/geometry_protocol.h"

// Lens flare plug-ins (.plm) export `main` as geometry plug-ins do. For each flare of a frame they get INIT,
// SETF, GENF and FINI, the first and the last with nothing but the head that all records have.
namespace plugin_protocol {

// Of pixels; (0, 0) is the picture's upper left corner.
struct PixelRect {
  int32_t top = 0, left = 0, bottom = 0, right = 0;
};

struct SeenPoint {
  double x = 0, y = 0;  // pixels
  double distance = 0;  // from the eye
};

// What shows where and how strongly. Places and directions are the camera's: x to the right, z away from it.
struct SetFlareRecord {  // SETF
  PluginRecordHeader header;
  uint32_t frameNumber = 0;
  double time = 0;           // seconds
  double frameDuration = 0;  // seconds
  PixelRect picture;
  uint32_t width = 0, height = 0;
  double cameraScale = 1, cameraScaleY = 1;
  double centerX = 0, centerY = 0;  // pixels
  double angleFactor = 1;           // from the scene's angles to radians
  Matrix camera, cameraRotation, previousCamera;

  double lightValues[6] = {};  // as the scene stores them, the light's place in the world first
  SeenPoint light, previousLight;
  double direction[3] = {}, previousDirection[3] = {};  // against the light's rays
  uint32_t color = 0;                                   // bytes: alpha, red, green, blue
  double intensity = 1;                                 // of the flare
  double range = 0;
  double radius = 0;          // 0 for a light without a size
  double radiusOnScreen = 0;  // pixels
  double innerCosine = 0, outerCosine = 0, coneExponent = 1;

  double perspective = 1;      // 0 for a parallel view
  double projectionScale = 1;  // pixels for a point at distance 1 that lies 1 beside the axis
  double one = 1;
  double pixelAspect = 1;
  double offsetX = 0, offsetY = 0;  // of the axis from the picture's middle, in pixels
  Matrix object, objectRotation, previousObject;
};

// The picture holds what other flares have left. A pixel is 0xAARRGGBB; 0 stays empty.
struct GenerateFlareRecord {  // GENF
  PluginRecordHeader header;
  uint32_t* pixels = nullptr;  // row by row from the top
  uint32_t rowBytes = 0;
  PixelRect picture;
  uint32_t width = 0, height = 0;
  uint16_t depth = 32;
  uint32_t unused = 0;
};

// Behind the head and its pointers, fields keep their distances.
static_assert(offsetof(SetFlareRecord, camera) - offsetof(SetFlareRecord, frameNumber) == 112 - 24);
static_assert(offsetof(SetFlareRecord, color) - offsetof(SetFlareRecord, frameNumber) == 640 - 24);
static_assert(offsetof(SetFlareRecord, object) - offsetof(SetFlareRecord, frameNumber) == 752 - 24);
static_assert(sizeof(SetFlareRecord) - offsetof(SetFlareRecord, frameNumber) == 1136 - 24);
static_assert(offsetof(GenerateFlareRecord, unused) - offsetof(GenerateFlareRecord, rowBytes) == 60 - 28);

}  // namespace plugin_protocol
