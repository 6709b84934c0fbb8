#include <benchmark/benchmark.h>

#include "engine/runtime/frame_state.h"
#include "engine/runtime/gamma_tables.h"
#include "engine/shading/facet_preparation.h"
#include "engine/shading/sample_shading.h"
#include "tests/support/light_answers.h"

using namespace engine;

// Samples of one large quadrangle with smooth normals, under some point lights.
static void ShadeSamples(benchmark::State& state) {
  frame = {};
  gammaTables.mapDecode[255] = 1;
  FacetInterpolant interpolants[10];
  sampleTables = {.interpolants = interpolants};

  struct Vertex {
    VertexRec record;
    Vec3 normal;
  } vertices[4] = {{{{-500, -500, -0.1}}, {0.1f, 0, -1}},
                   {{{500, -500, -0.1}}, {-0.1f, 0, -1}},
                   {{{500, 500, -0.1}}, {0, 0.1f, -1}},
                   {{{-500, 500, -0.1}}, {0, -0.1f, -1}}};
  GroupRec group;
  group.flags = kGroupInPass | kGroupHasNormals;
  group.featureFlags = kFeatureSpecular;
  group.normalPlace = offsetof(Vertex, normal);
  group.renderingLevel = 3;
  FacetRec facet;
  facet.flags = 3;
  facet.group = &group;
  facet.color = {255, 255, 255, 255};
  facet.depthPlane[2] = -0.1;
  for (int i = 0; i < 4; ++i) facet.vertex[i] = &vertices[i].record;

  LightRec light[3];
  for (int i = 0; i < state.range(0); ++i) {
    light[i].position = {i * 100.0, 0, 5};
    light[i].color = {0.5f, 0.5f, 0.5f};
    light[i].flags2 = 1 << 6;
    light[i].number = uint32_t(i);
    light[i].next = lights.first;
    lights.first = &light[i];
  }

  BandRec band;
  band.facet = &facet;
  band.sample.material = &band.material;
  band.sample.lightAnswers = test_support::MakeRoomForLightAnswers();
  PrepareFacetShading(band);
  int32_t column = 0;
  for (auto _ : state) {
    column = (column + 1) & 255;
    ShadeSample(band, column, 7, column, 7);
    benchmark::DoNotOptimize(band.colorWord);
  }
  lights = {};
}
BENCHMARK(ShadeSamples)->Arg(0)->Arg(1)->Arg(3);
