#pragma once

#include <cstdint>
#include <optional>

#include "examples/scene_writer/placement.h"
#include "examples/scene_writer/shared_parts.h"

namespace scene_writer {

// A Targa, ILBM, OpenEXR or Radiance picture, a movie, or more; see ControlFile::importersFirst.
struct PictureFile {
  FileName file;
  uint16_t width, height;
};

// A picture laid onto a surface. It spans 1 by 1 from its lower left corner, in the texture coordinates of
// the vertices or, when it has a placement, in a frame of its own within the object.
struct Map {
  enum Projection : uint16_t {
    flat = 0,
    cylinder = 2,  // once around the frame's y axis, its middle towards -z
    sphere = 3,    // the same, from pole to pole
    cube = 4,      // along the axis that the facet faces
    projector = 6  // from the frame's origin along its z axis, 1 by 1 at a distance of 1
  };
  enum Purpose : uint16_t {
    height = 1,
    holes = 3,  // where it is dark
    opacity = 4,
    glow = 9,  // only for ControlFile::GlowTemp
    specular = 13,
    reflectivity = 14,
    color = 10,
    addedColor = 16,
    reflectionBlur = 25,  // as a share of the cone
    normals = 27,
    reflection = 28  // of a shader: what the surface mirrors
  };
  enum Blend : uint16_t { replace, multiply = 1 << 15, screen = 1 << 15 | 1 << 8, add = 1 << 15 | 15 << 8 };

  PictureFile picture;
  Purpose purpose = color;
  Blend blend = replace;
  Projection projection = flat;
  std::optional<Placement> placement = std::nullopt;
  double sizeX = 1, sizeY = 1;
  bool repeats = true;                           // beyond its edges; else the surface stays as it is there
  float amount = 1;                              // of the picture over the surface
  double bumpHeight = 0;                         // of white, in units of the object: only shades so
  float displacement = 0;                        // of white, in units of the scene: moves the vertices
  float restLevel = 0;                           // the shade that moves nothing; darker ones sink in
  bool isBright = false;                         // an OpenEXR or Radiance picture, with light beyond white
  std::optional<FileName> matte = std::nullopt;  // its alpha tells where the picture shows
};

// Surroundings that a surface mirrors: a picture of all directions, by longitude and latitude.
struct Reflection {
  PictureFile picture;
  float blur = 1;  // texels
};

// A picture that lies on no surface.
struct SkyMap {
  enum Projection {
    around,   // all directions, by longitude and latitude, its middle along the placement's z axis
    onScreen  // fills the picture
  };
  PictureFile picture;
  Projection projection = around;
  std::optional<Placement> placement = std::nullopt;  // in the world
  float amount = 1;                                   // of the picture over what lies behind it
  Map::Blend blend = Map::replace;
  bool isBright = false;  // as of maps on a surface
};

// What a light throws like a slide projector, 1 by 1 at a distance of 1 unless it is magnified.
struct Slide {
  PictureFile picture;
  float magnification = 1;
};

// A picture before a light, as wide and as high as a slide; of parallel lights 1 by 1. Beside it the light
// stays as it is.
struct Gel {
  PictureFile picture;
  float magnification = 1;
  float amount = 1;
};

void AddMap(ByteWriter& out, const Map& map, SharedParts& shared);
void AddReflection(ByteWriter& out, const Reflection& reflection, SharedParts& shared);
void AddSkyMap(ByteWriter& out, const SkyMap& map, SharedParts& shared);
void AddGel(ByteWriter& out, const Gel& gel, SharedParts& shared);
void AddSlide(ByteWriter& out, const Slide& slide, SharedParts& shared);

}  // namespace scene_writer
