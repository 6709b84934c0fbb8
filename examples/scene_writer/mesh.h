#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "common/byte_writer.h"
#include "examples/scene_writer/placement.h"

namespace scene_writer {

struct Color {
  uint8_t red = 0, green = 0, blue = 0;
  bool operator==(const Color&) const = default;
};

// Vertices and the facets between them. Normals, colours and texture coordinates are those of the vertices;
// each may be left out.
struct Mesh {
  struct Facet {
    Color color;
    std::array<uint32_t, 4> corners{};  // vertices from 1; 0 ends the list, so a triangle has three
    uint8_t split = 0;                  // 1 and 2 make two triangles of a quadrangle
  };
  std::vector<Vector> vertices;
  std::vector<Vector> normals;
  std::vector<Color> colors;
  std::vector<Vector> textures;
  std::vector<Facet> facets;
};

// Holds the geometry of any number of groups.
class GeometryFile {
 public:
  uint32_t Add(const Mesh& mesh);  // the place by which a group finds it
  const std::string& Content() const { return content.Content(); }

 private:
  ByteWriter content;
};

}  // namespace scene_writer
