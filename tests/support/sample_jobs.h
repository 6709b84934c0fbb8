#pragma once

#include <functional>
#include <string>
#include <vector>

#include "examples/scene_writer/control_file.h"

namespace test_support {

// A cube of side 2 under one parallel light, in 32 x 32 pixels: the smallest job that makes a picture.
std::string CubeJob();
std::string CubeGeometry();  // its file "cube.geo"

// The same cube twice, with everything that a scene can have: lights of each kind, clear and glossy surfaces,
// fog, a sky, placements.
scene_writer::Frame SceneFrame();
std::string SceneJob();

// The cube with a map of every kind, and a light that projects one.
scene_writer::Frame MapFrame();
std::string MapJob();
std::string MapPicture();  // "picture.tga"

// The cube under a sky that it mirrors, in a light behind a gel.
scene_writer::Frame SkyFrame();
std::string SkyJob();

// The cube with a rough surface, lit by a picture all around and by a light that shines on few places.
scene_writer::Frame IndirectLightFrame();
std::string IndirectLightJob();

// The cube as glass that shines and throws caustics, under lamps that send photons, bake them and keep them
// in files.
scene_writer::Frame PhotonFrame();
std::string PhotonJob();

// The cube deformed, displaced, shaded by a plug-in and outlined, beside one that a plug-in moves, under
// lamps with lens flares. Both blur.
scene_writer::Frame ShapedFrame();
std::string ShapedJob();

// The cube in layers of every kind, some of which a shader fills.
scene_writer::Frame LayerFrame();
std::string LayerJob();

// One step for every command; the first begins the animation, the last ends it.
std::vector<std::function<void(scene_writer::ControlFile&)>> EveryCommand();

// A job with every optional block and no commands yet.
scene_writer::ControlFile JobWithEveryBlock();

}  // namespace test_support
