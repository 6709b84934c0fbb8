#include "engine/lighting/luminous_shaders.h"

#include <bit>
#include <cmath>
#include <optional>

#include "engine/raytracing/inside_lists.h"
#include "engine/raytracing/tree/facet_intersection.h"
#include "engine/runtime/rounding.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/light_answers.h"
#include "engine/shading/map_corners.h"
#include "engine/shading/sample_defaults.h"
#include "engine/shading/sample_shading.h"
#include "engine/surfaces/facet_sample.h"
#include "engine/surfaces/projection.h"

namespace engine {

// ---- The point ----

void ShdwBeginFrame(SurfacePointRec& point) {
  SetSampleDefaults(point.sample);
  point.sample.material = &point.material;
  point.sample.lightAnswers = NewLightAnswers();
}

ShadingSampleRec& ShdwPrepareHitSample(SurfacePointRec& point, FacetRec& facet, const Point& position,
                                       const Vec3& normal) {
  GroupRec& group = *facet.group;
  ShadingSampleRec& sample = point.sample;
  point.material = group.material;
  sample.facet = &facet;
  sample.group = &group;
  sample.flags = group.featureFlags;
  sample.groupSampling = group.shadingStep;
  sample.specularCutoff = group.highlightCutoff;
  sample.point = sample.surfacePoint = position;
  sample.normal = sample.baseNormal = sample.facetNormal = normal;
  SetEyeVector(sample, position);
  ResetSample(sample);
  RaytInitInsideLists(sample);
  ForgetLightAnswers(sample);
  return sample;
}

// ---- Its place on the surface ----

namespace {

// A point, and where the samples to its left and above it lie.
struct ShaderPlaces {
  Vec3 here, left, up;
};

struct TexturePlaces : ShaderPlaces {
  Matrix3f axes;
};

// What each corner of a facet counts at a point.
struct CornerWeights {
  float at[4] = {};
  bool isOnFacet = true;
};

}  // namespace

// For frames without rays, which keep no planes.
static CornerWeights WeightsInView(const FacetRec& facet, const Point& point) {
  FacetSampleRec onFacet;
  ClcsSetupFacetSample(*facet.group, facet, onFacet);
  const auto [u, v] = SurfacePositionOf(onFacet, point);
  if (CornerCount(facet) == 3) return {{1 - u - v, u, v}};
  return {{(1 - u) * (1 - v), u * (1 - v), u * v, (1 - u) * v}};
}

static CornerWeights WeightsAt(const FacetRec& facet, const Point& point) {
  const int count = facet.VertexCount();
  if (count == 1) return {{1}};
  if (count == 2) {
    const double toFirst = PointDistance(point, ClcsVertexInSpace(*facet.vertex[0])),
                 toSecond = PointDistance(point, ClcsVertexInSpace(*facet.vertex[1])),
                 way = toFirst + toSecond;
    const auto share = way > 0 ? float(toFirst / way) : 0;
    return {{1 - share, share}};
  }
  if (!frame.settings.rayTracing) return WeightsInView(facet, point);
  FacetPlace place;
  if (!RaytPointInFacet(facet, point, place)) {
    const float share = 1 / float(count);
    return {{share, share, share, count == 4 ? share : 0}, false};
  }
  CornerWeights weights;
  weights.at[0] = float(1 - place.u - place.v);
  weights.at[place.lastVertex - 1] = float(place.u);
  weights.at[place.lastVertex] = float(place.v);
  return weights;
}

static Vec3 Blended(const Corners& corners, const CornerWeights& weights) {
  Vec3 sum;
  for (int i = 0; i < 4; ++i) {
    sum = Vec3Along(sum, corners.at[i], weights.at[i]);
  }
  return sum;
}

static Matrix3f BlendedAxes(const FacetRec& facet, const CornerWeights& weights) {
  const int32_t place = facet.group->bumpPlace;
  if (place == 0 || !weights.isOnFacet) return {};
  Matrix3f sum;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      float& value = sum[row][column] = 0;
      for (int i = 0; i < CornerCount(facet); ++i) {
        value += weights.at[i] * facet.vertex[i]->At<Matrix3f>(place)[row][column];
      }
    }
  }
  return sum;
}

// Twice the area of the triangle.
static double Extent(const Point& a, const Point& b, const Point& c) {
  Point first, second, normal;
  PointSubtract(first, b, a);
  PointSubtract(second, c, a);
  return PointLength(PointCross(normal, first, second));
}

// How far texture coordinates go on over a length of the surface.
static double TextureScale(const FacetRec& facet, const Corners& texture) {
  if (facet.VertexCount() < 3) return 0;
  const auto at = [&](int corner) { return ClcsVertexInSpace(*facet.vertex[corner]); };
  const double surface = Extent(at(0), at(1), at(2));
  const double onTexture =
      Extent(PointFromVec3(texture.at[0]), PointFromVec3(texture.at[1]), PointFromVec3(texture.at[2]));
  return surface > 0 ? std::sqrt(onTexture / surface) : 0;
}

namespace {

struct SpacePlaces {
  Point here, left, up;
};

}  // namespace

static SpacePlaces ShdwSampleScreenDifferentials(ShadingSampleRec& sample) {
  const Point& here = sample.point;
  const double step = sample.groupSampling;
  double x = here.x, y = here.y, depth = here.z;
  ClcsProjectPoint(x, y, depth);
  sample.sampleX = float(x);
  sample.sampleY = float(y);
  sample.sampleColumn = sample.pixelColumn = TruncateToInt(x);
  sample.sampleRow = sample.pixelRow = TruncateToInt(y);
  SpacePlaces places{here, {x - step, y, depth}, {x, y - step, depth}};
  ClcsUnprojectPoint(places.left.x, places.left.y, places.left.z);
  ClcsUnprojectPoint(places.up.x, places.up.y, places.up.z);
  return places;
}

static TexturePlaces ShdwFacetTextureCoordinates(const FacetRec& facet, const SpacePlaces& space) {
  const Corners texture = TextureCorners(facet);
  const CornerWeights weights = WeightsAt(facet, space.here);
  const double scale = TextureScale(facet, texture);
  TexturePlaces places;
  places.here = places.left = places.up = Blended(texture, weights);
  places.left.x += float(scale * PointDistance(space.left, space.here));
  places.up.y += float(scale * PointDistance(space.up, space.here));
  places.axes = BlendedAxes(facet, weights);
  return places;
}

// ---- The shaders ----

static bool IsLuminous(const ShaderRec& shader) {
  constexpr uint32_t kConcerned = kShaderSpecular | kShaderTakesLighting | kShaderTraces;
  return (shader.needs & kConcerned) == kShaderSpecular;
}

bool HasLuminousShaders(const GroupRec& group) {
  for (const MapListEntry* entry = group.maps; entry; entry = entry->next) {
    if (entry->kind == MapListEntry::kShader && IsLuminous(static_cast<const ShaderRec&>(*entry)))
      return true;
  }
  return false;
}

static void SetCoordinates(ShaderRec& shader, const ShaderPlaces& places) {
  const auto coordinates = [&](const Vec3& place) {
    return std::bit_cast<plugin_protocol::Float3>(ShaderCoordinates(shader, place));
  };
  const bool wantsNeighbors = shader.call.needFlags & kShaderNeighbors;
  shader.call.coordinates = coordinates(places.here);
  shader.call.leftCoordinates = coordinates(wantsNeighbors ? places.left : places.here);
  shader.call.upCoordinates = coordinates(wantsNeighbors ? places.up : places.here);
}

// The same shader may wait in the middle of a call.
static void ShdwCallLuminousShader(ShaderRec& shader, ShadingSampleRec& sample, const ShaderPlaces& places,
                                   const Matrix3f* axes) {
  const Kept waitingCall(shader.call);
  shader.call.needFlags = kShaderSpecular | (shader.needs & kShaderNeighbors);
  shader.call.outputFlags = 0;
  if (!IsMirrored(shader)) shader.call.target &= ~kShaderChannel;  // the material stays as it is
  sample.alpha = 1;
  sample.color = {};
  SetCoordinates(shader, places);
  if (axes) {
    plugin_protocol::ShaderTransform& transform = shader.call.transform;
    const Matrix4f fromShader = MatrixInvert4f(std::bit_cast<Matrix4f>(transform.m));
    TurnToTexture(transform, fromShader, *axes, MatrixPart<Matrix4f>(sample.group->transform));
  }
  ScalShadeSample(shader, sample);
}

int ShdwEvaluateLuminousShaders(ShadingSampleRec& sample) {
  const GroupRec& group = *sample.group;
  std::optional<SpacePlaces> space;
  std::optional<TexturePlaces> texture;
  int count = 0;
  for (MapListEntry* entry = group.maps; entry; entry = entry->next) {
    if (entry->kind != MapListEntry::kShader) continue;
    auto& shader = static_cast<ShaderRec&>(*entry);
    if (!IsLuminous(shader)) continue;
    if (++count == 1) {
      sample.specularSum = {};
      space = ShdwSampleScreenDifferentials(sample);
    }
    if (!FollowsTexture(group, shader.call.target)) {
      const ShaderPlaces inObject = {PointInObject(group, space->here), PointInObject(group, space->left),
                                     PointInObject(group, space->up)};
      ShdwCallLuminousShader(shader, sample, inObject, nullptr);
      continue;
    }
    if (!texture) texture = ShdwFacetTextureCoordinates(*sample.facet, *space);
    ShdwCallLuminousShader(shader, sample, *texture, &texture->axes);
  }
  return count;
}

}  // namespace engine
