#pragma once

#include <cstdint>
#include <vector>

#include "examples/scene_writer/shared_parts.h"

// The scene of one frame. A new record is a plain case that renders, so a caller writes down what differs.
namespace scene_writer {

struct Color {
  uint8_t red = 0, green = 0, blue = 0;
};

struct RenderSettings {
  uint32_t flags = 4;    // a colour picture
  uint32_t format = 7;   // 32 bits a pixel, no antialiasing
  uint32_t quality = 2;  // Phong shading
  uint32_t width = 640, height = 480;
  float lineWidth = 1;
  uint32_t lowLevel = 0, highLevel = 255;
};

// A point lands scale · x / z pixels from the picture's centre.
struct Projection {
  double perspective = 1;  // 0: parallel
  double scale = 500;
  double x = 1, y = 1;
  double offsetX = 0, offsetY = 0;
};

// Stands at the origin and looks along +z.
struct Camera {
  Projection projection;
  Projection motionProjection;  // at the previous point in time
  double nearDistance = 0;      // 0: the renderer's own
};

// Shines along the view.
struct ParallelLight {
  uint16_t red = 65535, green = 65535, blue = 65535;
  float intensity = 1;
};

struct Box {
  float minimum[3] = {};
  float maximum[3] = {};
};

struct Group {
  FileName geometry;
  Box box;                  // holds all of the geometry
  uint32_t formOffset = 0;  // where the group begins in the geometry file
};

struct Frame {
  RenderSettings settings;
  int32_t number = 1;
  double time = 0, duration = 1.0 / 30;  // seconds
  Camera camera;
  std::vector<ParallelLight> lights;
  Color ambient;
  Color background;
  std::vector<Group> groups;
};

void AddFrame(Bytes& commands, const Frame& frame, SharedParts& shared);

}  // namespace scene_writer
