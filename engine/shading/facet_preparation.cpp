#include "engine/shading/facet_preparation.h"

#include <algorithm>
#include <array>
#include <bit>
#include <iterator>

#include "engine/lighting/shadow_buffers/facet_depth_planes.h"
#include "engine/raytracing/inside_lists.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/light_record.h"
#include "engine/scene/packed_color.h"
#include "engine/shading/facet_maps.h"
#include "engine/shading/map_corners.h"
#include "engine/shading/sample_neighbors.h"
#include "engine/shading/surface_values.h"

namespace engine {

// The first time that the band meets a group, and whenever it comes back to it.
static void EnterGroup(BandRec& band, GroupRec& group) {
  band.group = &group;
  band.material = group.material;
  band.motionRow = nullptr;

  ShadingSampleRec& sample = band.sample;
  sample.group = &group;
  sample.groupSampling = group.shadingStep;
  sample.specularCutoff = group.highlightCutoff;
  RaytPrepareInsideLists(sample);
}

static uint32_t SampleFlagsOf(const GroupRec& group, const FacetRec& facet) {
  constexpr uint32_t kLineGroup = kGroupPolylines | kGroupSolidLines;
  const bool isLine = (group.flags & kLineGroup) == kLineGroup && facet.VertexCount() == 2;
  return isLine ? group.featureFlags | kFeatureLineGroup : group.featureFlags;
}

static void SetFacetColor(MaterialRec& material, const BandRec& band) {
  material.alpha = band.facetAlpha;
  material.surface = band.facetColor;
}

static void TakeFacetColor(BandRec& band) {
  const AlphaColor color = DecodedColor(band.facet->color);
  band.facetAlpha = color.alpha;
  band.facetColor = color.color;
  SetFacetColor(band.material, band);
}

static void AppendInterpolant(BandRec& band, int cornerCount, float v0, float v1, float v2, float v3) {
  FacetInterpolant value{.a = v0};
  if (cornerCount == 3) {
    value = {.varies = v1 != v0 || v2 != v0, .a = v0, .b = v1 - v0, .c = v2 - v0};
  } else if (cornerCount == 4) {
    const bool varies = v1 != v0 || v2 != v0 || v3 != v0;
    value = {.varies = varies, .a = v0, .b = v1 - v0, .c = (v2 - v1) - (v3 - v0), .d = v3 - v0};
  }
  sampleTables.interpolants[band.interpolantCount++] = value;
  band.switches.surfaceParameters |= value.varies;
}

void AppendVectors(BandRec& band, int cornerCount, const Vec3* corners) {
  for (float Vec3::*part : {&Vec3::x, &Vec3::y, &Vec3::z}) {
    AppendInterpolant(band, cornerCount, corners[0].*part, corners[1].*part, corners[2].*part,
                      corners[3].*part);
  }
}

// What `valueOf` finds at each vertex, a record of floats, as one interpolant for each float.
template <class ValueOf>
static void AppendVertexValues(BandRec& band, ValueOf valueOf) {
  const FacetRec& facet = *band.facet;
  const int cornerCount = CornerCount(facet);
  using Value = decltype(valueOf(*facet.vertex[0]));
  constexpr size_t kFloats = sizeof(Value) / sizeof(float);
  std::array<float, kFloats> corners[4] = {};
  for (int i = 0; i < cornerCount; ++i) {
    corners[i] = std::bit_cast<std::array<float, kFloats>>(valueOf(*facet.vertex[i]));
  }
  for (size_t i = 0; i < kFloats; ++i) {
    AppendInterpolant(band, cornerCount, corners[0][i], corners[1][i], corners[2][i], corners[3][i]);
  }
}

static void AppendNormal(BandRec& band) {
  const GroupRec& group = *band.group;
  Vec3FromPoint(band.sample.facetNormal, band.facetSample.normal);
  if ((group.flags & kGroupHasNormals) == 0 || band.facet->VertexCount() < 3) {
    AppendVertexValues(band, [&](const VertexRec&) { return band.sample.facetNormal; });
    return;
  }
  const bool flipped = band.facetSample.flags & FacetSampleRec::kFlipped;
  const Vec3 reference = ShownSide(*band.facet, band.sample.facetNormal, flipped);
  AppendVertexValues(band, [&](const VertexRec& vertex) {
    return TurnedNormal(vertex.At<Vec3>(group.normalPlace), reference);
  });
  band.switches.smoothNormal = band.switches.surfaceParameters;
  if (!band.switches.smoothNormal) {
    FacetInterpolant* normal = sampleTables.interpolants;
    Normalize3f(normal[0].a, normal[1].a, normal[2].a);
  }
}

static void AppendVertexColor(BandRec& band) {
  const GroupRec& group = *band.group;
  band.switches.vertexColors = true;
  if (group.flags & kGroupVertexLight) {
    AppendVertexValues(
        band, [&](const VertexRec& vertex) { return UnpackColorExp(&vertex.At<uint8_t>(group.colorPlace)); });
    return;
  }
  AppendVertexValues(
      band, [&](const VertexRec& vertex) { return DecodedColor(vertex.At<ColorARGB>(group.colorPlace)); });
}

static bool HasShadowBuffers() {
  for (const LightRec* light = lights.firstOfAll; light; light = light->nextOfAll) {
    if (light->shadow) return true;
  }
  return false;
}

static void PrepareShadowFilter(BandRec& band) {
  ShadingSampleRec& sample = band.sample;
  band.switches.pixelQuad = true;
  sample.lastPixelColumn = sample.lastPixelRow = INT32_MAX;
  const int cornerCount = CornerCount(*band.facet);
  if (cornerCount < 3) sample.flags &= ~kFeaturePlaneShadows;  // points and lines have no plane
  if (sample.flags & kFeaturePlaneShadows) {
    ShdoFacetDepthPlanes(cornerCount, band.facetSample.vertex, band.group->flags & kGroupFacingTest);
  }
}

// Where polygons were. Points and lines are wider than their vertices: theirs is the way back from each
// sample.
static void AppendMovement(BandRec& band) {
  const FacetRec& facet = *band.facet;
  const int32_t place = band.group->motionPlace;
  const int count = facet.VertexCount();
  if (count > 2)
    return AppendVertexValues(band, [&](const VertexRec& vertex) { return vertex.At<Vec3>(place); });
  Vec3 ways[2];
  for (int i = 0; i < 2; ++i) {
    const int end = std::min(i, count - 1);
    Point way = PointFromVec3(facet.vertex[end]->At<Vec3>(place));
    Vec3FromPoint(ways[i], PointSubtract(way, way, band.facetSample.vertex[end]));
  }
  const Vec3 corners[4] = {ways[0], ways[1], ways[0]};  // it changes along the line alone
  AppendVectors(band, 3, corners);
}

void PrepareFacetShading(BandRec& band) {
  FacetRec& facet = *band.facet;
  GroupRec& group = *facet.group;
  if (&group != band.group) EnterGroup(band, group);
  band.sample.facet = &facet;
  band.sample.flags = SampleFlagsOf(group, facet);
  TakeFacetColor(band);

  ClcsSetupScanFacet(facet, band.scan, &band.sampleRect);
  const bool hasNormal = ClcsSetupFacetSample(group, facet, band.facetSample);
  const bool solid = (group.flags & kGroupSolidLines) != 0 || facet.VertexCount() > 2;
  const bool lit = hasNormal && group.renderingLevel > kFlatShading && solid;
  band.switches = {.lit = lit, .neighborNormals = lit && RaysNeedNeighbors(group)};
  band.interpolantCount = 0;

  if (band.switches.lit) {
    if (group.featureFlags & kFeatureFootprints && HasShadowBuffers()) PrepareShadowFilter(band);
    AppendNormal(band);
  }
  const bool takesMaps = (facet.flags & kFacetPlain) == 0;
  if (group.flags & kGroupHasColors && takesMaps) AppendVertexColor(band);
  band.firstMapInterpolant = band.interpolantCount;
  if (takesMaps) PrepareFacetMaps(band);
  if (group.flags & kGroupVectorBlur) AppendMovement(band);
}

// Puts back only what can have changed: the first terms always, the others when the group's channels name
// one of them.
void ResetWorkingMaterial(BandRec& band) {
  const GroupRec& group = *band.group;
  const MaterialRec& from = group.material;
  MaterialRec& material = band.material;
  SetFacetColor(material, band);
  material.specular = from.specular;
  material.transparency = from.transparency;
  material.opacity = from.opacity;
  material.reflectivity = from.reflectivity;
  material.addedColor = from.addedColor;
  material.diffuseFactors = from.diffuseFactors;

  constexpr uint32_t kShape = kChannelAmbient | kChannelTranslucency | kChannelSpecularShape |
                              kChannelRefractionIndex | kChannelDiffuseExponent;
  if (group.channels & kShape) {
    material.ambientReflectance = from.ambientReflectance;
    material.translucency = from.translucency;
    material.specularIntensity = from.specularIntensity;
    material.specularExponent = from.specularExponent;
    material.refractionIndex = from.refractionIndex;
    material.diffuseExponent = from.diffuseExponent;
    material.glossyReflection.blur = from.glossyReflection.blur;
    material.glossyRefraction.blur = from.glossyRefraction.blur;
    band.sample.specularCutoff = group.highlightCutoff;
  }

  constexpr uint32_t kEdges =
      kChannelEdgeTransparency | kChannelTransparencyWeight | kChannelTermWeight * 0x3F;
  if (group.channels & kEdges) {
    material.edgeOpacity = from.edgeOpacity;
    material.edgeTransparency = from.edgeTransparency;
    material.falloffWeight = from.falloffWeight;
    std::copy(std::begin(from.termWeight), std::end(from.termWeight), material.termWeight);
  }

  constexpr uint32_t kGlow =
      kChannelLuminous | kChannelLuminousThreshold | kChannelDiffuseKnee | kChannelColorMix;
  if (group.channels & kGlow) {
    material.diffuseKnee = from.diffuseKnee;
    material.colorMix = from.colorMix;
    material.luminous = from.luminous;
    material.luminousThreshold = from.luminousThreshold;
  }

  if (group.channels >= kChannelTransparencyPower) {
    material.falloffPower = from.falloffPower;
    std::copy(std::begin(from.termPower), std::end(from.termPower), material.termPower);
  }
}

}  // namespace engine
