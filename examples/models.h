#pragma once

#include <string>
#include <vector>

#include "examples/scene_writer/control_file.h"

// A scene in the making: its groups, and the geometry file that holds their meshes.
class Models {
 public:
  explicit Models(const char* fileName) : fileName(fileName) {}

  // Stores the mesh, for a group that the caller may show in one place or in many.
  scene_writer::Group Store(const scene_writer::Mesh& mesh) {
    uint32_t info = scene_writer::kPlainGroup;
    if (!mesh.normals.empty()) info |= scene_writer::kVertexNormals;
    if (!mesh.colors.empty()) info |= scene_writer::kVertexColors;
    return {.geometry = fileName,
            .box = scene_writer::BoxOf(mesh),
            .formOffset = geometry.Add(mesh),
            .info = info};
  }

  scene_writer::Group& Add(const scene_writer::Mesh& mesh, const scene_writer::Surface& surface,
                           const scene_writer::Placement& placement) {
    scene_writer::Group& group = groups.emplace_back(Store(mesh));
    group.surface = surface;
    group.placement = placement;
    return group;
  }

  const std::string& Geometry() const { return geometry.Content(); }

  std::vector<scene_writer::Group> groups;

 private:
  const char* fileName;
  scene_writer::GeometryFile geometry;
};

// With all that light and rays can do. The greater the zoom, the less is in the picture.
inline scene_writer::Frame StillFrame(const scene_writer::Placement& camera, double zoom,
                                      uint32_t width = 1280, uint32_t height = 720) {
  using namespace scene_writer;
  Frame frame;
  frame.settings.width = width;
  frame.settings.height = height;
  frame.settings.format = k32Bits | kAdaptiveFilter;
  frame.settings.quality = kRayTraced | kTransparency | kDithering;
  frame.camera.placement = camera;
  frame.camera.projection = {.scale = zoom * frame.settings.height, .y = -1};
  frame.camera.motionProjection = frame.camera.projection;
  return frame;
}

// The control file of a single picture.
inline scene_writer::ControlFile JobOf(const char* picture, const scene_writer::Frame& frame) {
  scene_writer::ControlFile job;
  job.pictures = scene_writer::Pictures::png;
  job.importersFirst = true;
  job.Init({.output = picture});
  job.Main(picture, frame);
  job.Quit();
  return job;
}
