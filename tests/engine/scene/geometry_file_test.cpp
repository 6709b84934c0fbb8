#include "engine/scene/geometry_file.h"

#include <gtest/gtest.h>

#include "engine/runtime/buffered_file.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/run_state.h"
#include "engine/scene/scene_services.h"
#include "tests/engine/scene/group_fixture.h"
#include "tests/support/stored_bytes.h"

namespace engine {
namespace {

using test_support::StoredBytes;

constexpr uint32_t kInactive = 1u << 31, kPolylines = 1u << 24;  // bits of the information record
constexpr uint32_t kColors = 1u << 21, kNormals = 1u << 22, kTextures = 1u << 23;
constexpr uint16_t kSolid = 0x0200, kWireframe = 0x0F00, kOwnColor = 0x0080;  // of the attributes

std::string Chunk(const std::string& id, const std::string& content) {
  return StoredBytes().Raw(id).Put(uint32_t(content.size())).Raw(content).bytes;
}

// What the control file says about a group.
struct Records {
  uint32_t info = 0;
  uint16_t attributes = kSolid;
  uint32_t blur = 0;
  uint32_t outline = 0;
  bool bumpMapped = false;

  std::string Bytes() const {
    StoredBytes stored;
    stored.Raw(Chunk("GINF", StoredBytes().Repeat(9, 0).Put(info).bytes));
    stored.Raw(Chunk("GATR", StoredBytes().Put(attributes).Raw("\4\5\6\7").bytes));
    stored.Raw(Chunk("GBLR", StoredBytes().Put(blur).bytes));
    stored.Raw(Chunk("GOUT", StoredBytes().Put(outline).Raw("\7\7\7\7").bytes));
    if (bumpMapped) stored.Raw(Chunk("SHAD", StoredBytes().Repeat(20, 0).Put(1, uint8_t(0)).bytes));
    return stored.Put(0).bytes;
  }
};

class GeometryFile : public EngineFiles {
 protected:
  GeometryFile() {
    run.settings.groupCulling = false;
    frame.settings.renderingLevel = 3;
    frame.settings.geometricBlur = frame.settings.colorBlending = frame.settings.textures = true;
    frame.globalIllumination = true;  // puts off the surfaces: groups stay as they were read
    sceneServices.createShader = [](GroupRec* group, const ShaderHeaderRec&, uint8_t*, const Vec3&,
                                    uint32_t) { group->mapFlags |= kMapsTexture | kMapsBump; };
  }
  ~GeometryFile() override {
    ResetFacetTable();
    sceneServices = {};
    groups = {};
    control = {};
    frame = {};
    run = {};
  }

  // The facets of the group, or the error.
  std::string Read(const Records& records, const std::string& file, uint32_t offset = 0) {
    ResetErrorState();
    groups = {};
    folder.Write("control", records.Bytes());
    folder.Write("geometry", file);
    control.file = Spec("control");
    FileSpec* geometry = Spec("geometry");
    if (!BfioOpenRead(control.file) || !BfioOpenRead(geometry)) return Error();
    RfacReadGeometryFile(geometry, 7, offset);
    if (errors.AbortFlag) return Error();
    return groups.last ? FacetText(groups.last) : "no group";
  }
  std::string ReadGroup(const Records& records, const std::string& chunks) {
    return Read(records, Chunk("FORM", "GRUP" + chunks));
  }
};

std::string Points(int count) {
  StoredBytes stored;
  for (int i = 0; i < count; ++i) stored.Put(float(i), float(i) * float(i), 5.f);  // no three in a line
  return Chunk("CORD", stored.bytes);
}

std::string Facet(uint8_t a, uint8_t b, uint8_t c, uint8_t d, uint8_t kind = 0) {
  return StoredBytes().Put(kind, uint8_t(0)).Raw("\1\2\3\4").Put(a, b, c, d).bytes;
}

std::string Sized(uint8_t type, const std::string& content) {
  return StoredBytes().Put(uint8_t(0), type, uint32_t(content.size())).Raw(content).bytes;
}

std::string Polygon(uint8_t type, uint32_t facetCount, const std::string& indices) {
  return Sized(type, StoredBytes().Raw("\1\2\3\4").Put(facetCount).Raw(indices).bytes);
}

std::string Polyline(std::initializer_list<std::pair<int, float>> ends) {
  StoredBytes stored;
  stored.Raw("\1\2\3\4").Put(0);
  for (const auto& [index, width] : ends) stored.Put(uint8_t(index), width);
  return Sized(3, stored.bytes);
}

TEST_F(GeometryFile, ElementsBecomeFacets) {
  const Records solid, wireframe{.attributes = kWireframe}, outlined{.outline = 1u << 31};
  const Records polylines{.info = kPolylines}, wirePolylines{.info = kPolylines, .attributes = kWireframe};
  const std::string filled =
      Polygon(1, 2, "\1\2\3\4") + Facet(1, 2, 3, 0) + Facet(1, 3, 4, 0) + Facet(5, 6, 7, 0);
  const std::string line = Polyline({{1, 1}, {3, 2}, {2, 0}});
  const struct {
    Records records;
    std::string elements, facets;
  } cases[] = {
      {solid, Facet(1, 2, 3, 4) + Facet(2, 3, 4, 0) + Facet(9, 8, 0, 0), "0123, 123, 87"},
      {solid, Facet(3, 0, 5, 0) + Facet(0, 1, 2, 3), "2"},
      {solid, Facet(1, 2, 3, 4, 0xF5) + Facet(1, 2, 3, 4, 2), "230(1), 012(3), 230, 012"},
      {wireframe, Facet(1, 2, 3, 0), "01, 12, 20"},
      {solid, filled, "012, 023, 456"},
      {wireframe, filled, "01, 12, 23, 30, 45, 56, 64"},
      {outlined, filled, "01, 12, 23, 30, 012, 023, 456"},
      {wireframe, Polygon(2, 1, "\1\2\3") + Facet(1, 2, 3, 0), "01, 12"},
      {outlined, Polygon(2, 1, "\1\2\3") + Facet(1, 2, 3, 0), "012"},
      {wireframe, Polygon(1, 0, "\1\2\3\1\4\5\1"), "01, 12, 20, 03, 34, 40"},
      {wireframe, Polygon(1, 0, "\1\2\3\4\5\3\2\6"), "01, 23, 34, 42, 15, 50"},  // 2-3 is a bridge
      {wireframe, Polygon(1, 0, std::string("\1\2\3\0\1\2", 6)), "01, 12, 20"},
      {wireframe, Polygon(1, 0, "") + Polygon(2, 0, "\1") + Facet(1, 0, 0, 0), "0"},
      {polylines, line, "02, 21"},
      {solid, line + Sized(9, "?") + Facet(1, 0, 0, 0), "0"},
      {wirePolylines, line + Facet(1, 0, 0, 0), "0"},
      {{.info = kInactive}, "?", "no group"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &test - cases);
    EXPECT_EQ(ReadGroup(test.records, Points(9) + Chunk("ELEM", test.elements)), test.facets);
  }
}

TEST_F(GeometryFile, LinesHaveColorsAndWidths) {
  const ColorARGB stored{1, 2, 3, 4}, own{4, 5, 6, 7}, outline{7, 7, 7, 7};
  const std::string polygon = Polygon(1, 1, "\1\2\3");
  const std::string line = Polyline({{1, 1}, {3, 2}, {2, 0}});
  const struct {
    Records records;
    std::string element;
    ColorARGB color;
    float width1, width2;  // 0: the group's
  } cases[] = {
      {{}, Facet(1, 0, 0, 0), stored, 0, 0},
      {{.attributes = kSolid | kOwnColor}, Facet(1, 2, 0, 0), own, 0, 0},
      {{.info = kPolylines}, line, stored, 1, 2},
      {{.info = kPolylines, .attributes = kSolid | kOwnColor}, line, own, 1, 2},
      {{.attributes = kWireframe}, polygon, stored, 0, 0},
      {{.attributes = kWireframe | kOwnColor}, polygon, own, 0, 0},
      {{.outline = 1u << 31}, polygon, outline, -1, -1},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &test - cases);
    ReadGroup(test.records, Points(3) + Chunk("ELEM", test.element));
    ASSERT_TRUE(groups.last);
    const FacetRec& facet = *ClcsFacetAt(groups.last, 0);
    const auto width = [](float asked) {
      if (asked < 0) return groups.last->outline.line[0].width;
      return asked == 0 ? groups.last->lineWidth : asked;
    };
    EXPECT_EQ(facet.color, test.color);
    EXPECT_EQ(facet.line.width[0], width(test.width1));
    EXPECT_EQ(facet.line.width[1], width(test.width2));
  }
}

TEST_F(GeometryFile, IndicesAreAsWideAsTheVertexCountNeeds) {
  const auto facet = [](int width, uint32_t index) {
    const std::string bytes = StoredBytes().Put(index).bytes.substr(4 - width);
    return Chunk("ELEM", std::string("\0\0\1\2\3\4", 6) + bytes + std::string(3 * width, 0));
  };
  EXPECT_EQ(ReadGroup({}, Points(255) + facet(1, 255)), "254");
  EXPECT_EQ(ReadGroup({}, Points(256) + facet(2, 256)), "255");
  EXPECT_EQ(ReadGroup({}, Points(65535) + facet(2, 65535)), "65534");
  EXPECT_EQ(ReadGroup({}, Points(65536) + facet(3, 65536)), "65535");
}

TEST_F(GeometryFile, VerticesTakeTheirPartsFromChunks) {
  const std::string points = Chunk("DCOR", StoredBytes().Put(1.0, 2.0, 3.0, 4.0, 5.0, 6.0, 7).bytes);
  const std::string normals = Chunk("NVRT", StoredBytes().Put(0.f, 0.f, 1.f, 0.f, 1.f, 0.f).bytes);
  const std::string colors = Chunk("CVRT", "abcdefgh");
  const std::string textures = Chunk("TVRT", StoredBytes().Repeat(3, 8.f).Repeat(3, 9.f).bytes);
  StoredBytes matrices;
  for (int i = 0; i < 18; ++i) matrices.Put(float(i));
  const std::string bumps = Chunk("BVRT", matrices.bytes);
  const std::string facet = Chunk("ELEM", Facet(1, 2, 0, 0));
  const std::string other = Chunk("FORM", "????" + facet) + Chunk("NOTE", "?") + Chunk("NOTE", "");
  const Records all{.info = kColors | kNormals | kTextures, .bumpMapped = true};

  EXPECT_EQ(ReadGroup(all, other + points + normals + colors + textures + bumps + facet), "01");
  GroupRec* group = groups.last;
  const VertexRec* vertex = ClcsVertexAt(group, 1);
  constexpr uint32_t kReads = kGroupReadsColors | kGroupReadsNormals | kGroupReadsTextures;
  EXPECT_EQ(group->id, 7);
  EXPECT_EQ(group->flags & kReads, kReads);
  ExpectNear(vertex->position, 4, 5, 6);
  ExpectNear(vertex->At<Vec3>(group->normalPlace), 0, 1, 0);
  EXPECT_EQ(vertex->At<ColorARGB>(group->colorPlace), (ColorARGB{'e', 'f', 'g', 'h'}));
  ExpectNear(vertex->At<Vec3>(group->texturePlace), 9, 9, 9);
  EXPECT_EQ(vertex->At<Matrix3f>(group->bumpPlace)[1][2], 14);

  EXPECT_EQ(ReadGroup(all, points + textures + facet), "01");
  EXPECT_EQ(groups.last->flags & (kReads | kGroupHasColors | kGroupHasNormals), 0u);
}

// A group may have several chunks of facets, and streaks add vertices that the file does not know.
TEST_F(GeometryFile, VerticesAreTransformedOnce) {
  const Records moving{.blur = 1u << 31};
  const std::string point = Chunk("ELEM", Facet(255, 0, 0, 0));
  EXPECT_EQ(ReadGroup(moving, Points(255) + point + point), "254255, 254256");
  EXPECT_EQ(ReadGroup(moving, Points(3) + Chunk("ELEM", Facet(1, 0, 0, 0) + Facet(4, 0, 0, 0))), "RFAC 7");
}

TEST_F(GeometryFile, DamagedFilesStopTheRun) {
  const Records all{.info = kColors | kNormals | kTextures | kPolylines, .bumpMapped = true};
  const Records wireframe{.attributes = kWireframe};
  const auto elements = [](const std::string& content) { return Points(2) + Chunk("ELEM", content); };
  const auto sized = [](uint8_t type, uint32_t size) {
    return StoredBytes().Put(uint8_t(0), type, size).Repeat(20, uint8_t(0)).bytes;
  };
  const struct {
    Records records;
    std::string chunks, error;
  } cases[] = {
      {all, Points(2) + Chunk("CVRT", "1234"), "RFAC 1"},
      {all, Points(2) + Chunk("NVRT", std::string(36, 0)), "RFAC 2"},
      {all, Points(2) + Chunk("TVRT", "1234"), "RFAC 3"},
      {all, Points(2) + Chunk("BVRT", "1234"), "RFAC 4"},
      {all, Chunk("ELEM", Facet(1, 0, 0, 0)) + Points(2), "RFAC 6"},
      {all, elements(Facet(1, 0, 0, 3)), "RFAC 7"},
      {all, elements(Facet(1, 2, 0, 0).substr(0, 9)) + std::string(4, 0), "RFAC 8"},
      {all, elements(sized(1, 7)), "RFAC 8"},
      {all, elements(sized(1, 21)), "RFAC 8"},
      {all, elements(sized(3, 0)), "RFAC 8"},
      {all, elements(sized(9, UINT32_MAX)), "RFAC 8"},
      {all, StoredBytes().Raw("NOTE").Put(1).bytes, "RFAC 8"},
      {all, StoredBytes().Raw("NOTE").Put(UINT32_MAX).bytes, "RFAC 8"},
      {all, elements(Polyline({{1, 1}, {0, 1}})), "RFAC 12"},
      {all, elements(Polyline({{3, 1}})), "RFAC 12"},
      {wireframe, elements(Polygon(1, 0, "\1\2\3")), "RFAC 13"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &test - cases);
    EXPECT_EQ(ReadGroup(test.records, test.chunks), test.error);
  }

  const auto form = [](uint32_t size) { return StoredBytes().Raw("FORM").Put(size).Raw("GRUP").bytes; };
  EXPECT_EQ(Read({}, form(4)), "no group");
  EXPECT_EQ(Read({}, "1234" + form(4), 4), "no group");
  EXPECT_EQ(Read({}, form(4), 12), "RFAC 9");
  EXPECT_EQ(Read({}, Chunk("FORM", "ILBM")), "RFAC 10");
  EXPECT_EQ(Read({}, "FROM", 0), "RFAC 11");
  EXPECT_EQ(Read({}, form(0) + Chunk("NOTE", "")), "RFAC 8");
  EXPECT_EQ(Read({}, form(7) + Chunk("NOTE", "")), "RFAC 8");
  EXPECT_EQ(Read({}, form(1000) + Points(2).substr(0, 20)), "BFIO 3");
}

}  // namespace
}  // namespace engine
