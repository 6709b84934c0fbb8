#include "engine/lighting/visible_light/volume_maps.h"

#include <algorithm>
#include <limits>

#include "engine/maps/projections/map_projection.h"
#include "engine/maps/texels/box_filter.h"
#include "engine/runtime/color_math.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/vector_math.h"

namespace engine {

// The projection takes nothing to be nearer than the camera's near distance, and a parallel view has none.
static double NearDistance() { return std::max(frame.camera.nearDistance, 0.1); }

static Vec3 ToLayer(const MapLayerRec& layer, const Point& point) {
  Vec3 position;
  return TransformPoint(Vec3FromPoint(position, point), layer.transform);
}

static Color3 ColorAt(const MapLayerRec& layer, float x, float y) {
  AlphaColor color;
  MapBoxFilter(layer.image, {x, y, layer.filterSize, layer.filterSize}, color);
  return color.color;
}

Color3 VolumeMapAtPoint(const MapLayerRec& layer, const Point& point) {
  Vec3 place = ToLayer(layer, point);
  if (place.z < NearDistance()) return {};
  TrtnProjectPoint(layer, layer.projection, place);
  return ColorAt(layer, place.x, place.y);
}

// What lies in front of the light, in map coordinates.
static bool Project(const MapLayerRec& layer, const VolumeSegment& segment, Vec3& from, Vec3& to) {
  VolumeRange range;
  if (!VolumeClipValue(ToLayer(layer, segment.from).z, ToLayer(layer, segment.to).z, NearDistance(),
                       std::numeric_limits<double>::infinity(), range))
    return false;
  const VolumeSegment part = VolumePart(segment, range);
  from = ToLayer(layer, part.from);
  to = ToLayer(layer, part.to);
  TrtnProjectPoint(layer, layer.projection, from);
  TrtnProjectPoint(layer, layer.projection, to);
  return true;
}

// A map that goes on beyond an edge has none.
static bool ClipToMap(const MapImageRec& image, const Vec3& from, const Vec3& to, VolumeRange& range) {
  return (image.wrapX != MapWrap::none || VolumeClipValue(from.x, to.x, 0, image.width, range)) &&
         (image.wrapY != MapWrap::none || VolumeClipValue(from.y, to.y, 0, image.height, range));
}

Color3 VolumeMapAlongSegment(const MapLayerRec& layer, const VolumeSegment& segment, uint32_t steps) {
  Vec3 from, to;
  VolumeRange range;
  if (!Project(layer, segment, from, to) || !ClipToMap(layer.image, from, to, range)) return {};
  const auto colorAt = [&](double share) {
    const double place = range.from + (range.to - range.from) * share;
    return ColorAt(layer, float(from.x + (to.x - from.x) * place), float(from.y + (to.y - from.y) * place));
  };
  if (steps == 0) return colorAt(0.5);
  Color3 sum;
  VolumeMarch(steps, [&](double share) { sum += colorAt(share); });
  return sum * (1 / float(steps));
}

}  // namespace engine
