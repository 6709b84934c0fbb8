#include "examples/scene_writer/mesh.h"

#include "common/four_char_code.h"

namespace scene_writer {

static void AddChunk(ByteWriter& out, uint32_t id, const ByteWriter& content) {
  if (content.Size() == 0) return;
  out.Add(id, content.Size());
  out.AddText(content.Content());
}

static ByteWriter StoredVectors(const std::vector<Vector>& vectors) {
  ByteWriter out;
  for (const Vector& v : vectors) out.Add(float(v.x), float(v.y), float(v.z));
  return out;
}

static ByteWriter StoredColors(const std::vector<Color>& colors) {
  ByteWriter out;
  for (const Color& color : colors) out.Add(uint8_t(255), color.red, color.green, color.blue);
  return out;
}

// As wide as the number of vertices asks for.
static void AddIndex(ByteWriter& out, uint32_t index, size_t vertexCount) {
  int width = 1;
  while (width < 4 && vertexCount >> 8 * width != 0) ++width;
  while (width-- > 0) out.Add(uint8_t(index >> 8 * width));
}

static ByteWriter StoredFacets(const Mesh& mesh) {
  constexpr uint8_t kPlainFacet = 0, kOpaque = 255;
  ByteWriter out;
  for (const Mesh::Facet& facet : mesh.facets) {
    out.Add(facet.split, kPlainFacet, kOpaque, facet.color.red, facet.color.green, facet.color.blue);
    for (const uint32_t corner : facet.corners) AddIndex(out, corner, mesh.vertices.size());
  }
  return out;
}

uint32_t GeometryFile::Add(const Mesh& mesh) {
  const uint32_t place = content.Size();
  ByteWriter form;
  form.Add(FourCC("GRUP"));
  AddChunk(form, FourCC("CORD"), StoredVectors(mesh.vertices));
  AddChunk(form, FourCC("CVRT"), StoredColors(mesh.colors));
  AddChunk(form, FourCC("NVRT"), StoredVectors(mesh.normals));
  AddChunk(form, FourCC("TVRT"), StoredVectors(mesh.textures));
  AddChunk(form, FourCC("ELEM"), StoredFacets(mesh));
  AddChunk(content, FourCC("FORM"), form);
  return place;
}

}  // namespace scene_writer
