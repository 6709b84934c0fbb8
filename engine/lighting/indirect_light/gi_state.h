#pragma once

#include <cstdint>

#include "engine/lighting/indirect_light/gi_settings.h"
#include "engine/lighting/indirect_light/numbered_records.h"
#include "engine/runtime/color_math.h"
#include "engine/scene/group_records.h"

// The buffer of global illumination. Before the picture is rendered, each of its pixels notes the surfaces
// that it shows. While it is rendered, few of these places look around for their light; all others get it
// from them.
namespace engine {

constexpr float kFaintestLight = 0.0001f;  // what is no brighter counts as dark

struct GatheredLight {
  Color3 diffuse;   // added to the ambient light of the surface,
  Color3 specular;  // and to its highlights

  GatheredLight& operator+=(const GatheredLight& other) {
    diffuse += other.diffuse;
    specular += other.specular;
    return *this;
  }
  GatheredLight operator+(const GatheredLight& other) const {
    return {diffuse + other.diffuse, specular + other.specular};
  }
  GatheredLight operator*(float factor) const { return {diffuse * factor, specular * factor}; }
};

// The light of a place, and where it comes from.
struct SeenLight {
  GatheredLight light;
  Vec3 direction;  // of length 1 when all comes from there, and shorter the more it spreads
};

enum GiSampleFlag : uint32_t {
  kGiEvaluated = 1u << 0,     // has looked around
  kGiAccepted = 1u << 1,      // what others have given to it will do
  kGiInterpolated = 1u << 2,  // others have given it light
  kGiDiffers = 1u << 3,       // those differed too much
  kGiSmoothedLeft = 1u << 4,  // with this neighbour
  kGiSmoothedRight = 1u << 5,
  kGiSmoothedUp = 1u << 6,
  kGiSmoothedDown = 1u << 7,
  kGiSmoothedSelf = 1u << 8,  // its own light counts in its smoothed light
  kGiMoved = 1u << 9,         // or could not be moved away from an edge
};

// Where a surface asks for light.
struct GiSpot {
  FacetRec* facet = nullptr;
  Point position;
  Vec3 normal;  // before any bump
};

// There is one for each pixel at least, of which few ever have light. So that stands apart.
struct GiSample : GiSpot {
  uint32_t flags : 10 = 0;  // GiSampleFlag
  uint32_t layer : 22 = 0;  // of hidden surfaces
  uint32_t next = 0;        // in `gi.samples`, of the same pixel
  uint32_t light = 0;       // in `gi.lights`
};
static_assert(sizeof(GiSample) == 56);

struct GiLight {
  SeenLight seen;
  GatheredLight smoothed;     // mean of its own and its neighbours' light,
  float smoothingWeight = 0;  // 0: not there yet
};

// A pixel, with a sample for each facet that it shows; the one of the layer that is being rendered comes
// first.
struct GiCell {
  uint32_t first : 30 = 0;      // in `gi.samples`
  bool isRefined : 1 = false;   // of a block's corner: the block has all the places that look around,
  bool isFinished : 1 = false;  // and its edges are smoothed
};
static_assert(sizeof(GiCell) == 4);

// Pixels with a margin around the picture. Every `spacing` columns and rows lies the corner of a block.
struct GiGrid {
  Rect rect;                       // in pixels of the picture
  float offsetX = 0, offsetY = 0;  // the picture's first pixel in the grid
  int32_t spacing = 2;
  bool looksEverywhere = false;  // every pixel looks around
  GiCell* cells = nullptr;       // row by row

  GiCell& At(int32_t column, int32_t row) const { return cells[int64_t(row) * rect.width + column]; }
  bool Holds(int32_t column, int32_t row) const {
    return column >= 0 && column < rect.width && row >= 0 && row < rect.height;
  }
};

struct GiState {
  GiSettings settings;
  GiGrid grid;
  int32_t layer = 0;  // that is being rendered
  // Where maps bend the surface for all that lies over it, the light follows the bent normal.
  struct Reference {
    const FacetRec* facet = nullptr;
    int32_t column = 0, row = 0;
    Vec3 normal;
  } reference;
  NumberedRecords<GiSample> samples;
  NumberedRecords<GiLight> lights;  // of samples; the one without a number takes what finds no memory
};
inline GiState gi;

}  // namespace engine
