#include "engine/maps/map_layer_reader.h"

#include <string>
#include <string_view>

#include "common/four_char_code.h"
#include "engine/maps/images/map_image_loader.h"
#include "engine/maps/map_channels.h"
#include "engine/maps/texels/box_filter.h"
#include "engine/runtime/control_input.h"
#include "engine/runtime/frame_state.h"
#include "engine/runtime/heaps.h"
#include "engine/runtime/rectangles.h"
#include "engine/runtime/run_state.h"
#include "engine/runtime/vector_math.h"
#include "engine/scene/flag_rules.h"
#include "engine/scene/group_material.h"

// From the record of a map to a layer of its group, or to none when the frame has no use for it.
namespace engine {
namespace {

constexpr uint32_t kModule = FourCC("TRTN");

// Bits of MapRec::flags.
enum MapFlag : uint16_t {
  kMapOff = 1u << 0,
  kMapInvertsAlpha = 1u << 1,
  kMapHasTarget = 1u << 2,  // without it the target word holds a kind and a source of a matte
  kMapClampsY = 1u << 3,
  kMapClampsX = 1u << 4,
  kMapNeighbors = 1u << 5,
  kMapInvertsColor = 1u << 7,
  kMapOverrides = 1u << 8,
  kMapMirrorsY = 1u << 9,  // where it repeats
  kMapMirrorsX = 1u << 10,
  kMapSmoothClip = 1u << 11,
  kMapNoDepthFade = 1u << 13,
  kMapRepeatsY = 1u << 14,
  kMapRepeatsX = 1u << 15,
};

struct MapRequest {
  const GroupRec& group;
  MapRec map;
  const MapOptionRec& options;
  const AttributeRec* attributes;  // of texture maps only

  bool IsTexture() const { return attributes; }
  bool Has(MapFlag flag) const { return map.flags & flag; }
};

// ---- The file ----

bool IsShortFor(const ShortName& name, std::string_view text) {
  return std::string_view(name.text, name.length) == text.substr(0, sizeof name.text);
}

// Plug-ins are shown the folder and the name of the file, as much as the record has room for, and may change
// them. What they leave alone still means all of it.
FileSpec* FindImageFile(const MapRec& map) {
  FileSpec* file;
  if (!AnioResolveReference(control.file, map.fileReference, &file)) return nullptr;
  std::string folder(PathFolder(file->path)), name(PathFileName(file->path));
  const bool newFolder = !IsShortFor(map.folderName, folder), newName = !IsShortFor(map.fileName, name);
  if (map.fileName.length == 0 || !(newFolder || newName)) return file;

  if (newFolder) folder.assign(map.folderName.text, map.folderName.length);
  if (newName) name.assign(map.fileName.text, map.fileName.length);
  AnioFreeFileSpec(file);
  if (AnioSpecFromPath((folder + name).c_str(), &file)) return file;
  AnioFreeFileSpec(file);
  return nullptr;
}

// ---- Live video ----

// Sources of a video switcher go by the names of maps. Kinds are those of MapLayerRec::videoSource.
constexpr int32_t kNoVideo = 0, kMainAlpha = 1, kFirstChannel = 2;

int32_t FindMainAlpha(int32_t) { return kMainAlpha; }

int32_t FindChannelOf(int32_t source) {
  const auto& sources = run.effects.channelSource;
  for (int32_t channel = 0; channel < 3; ++channel) {
    if (sources[channel] == source) return kFirstChannel + channel;
  }
  return kNoVideo;
}

// Any channel will do when the wanted one has no source, as long as the effect is put out.
int32_t FindWarp(int32_t wanted) {
  const auto& sources = run.effects.channelSource;
  if (sources[wanted] >= 0) return kFirstChannel + wanted;
  if (!run.effects.active) return kNoVideo;
  for (int32_t channel = 0; channel < 3; ++channel) {
    if (sources[channel] >= 0) return kFirstChannel + channel;
  }
  return kNoVideo;
}

// False when the frame has no such source.
bool ChooseVideoSource(std::string_view fileName, MapLayerRec& layer) {
  static constexpr struct {
    std::string_view name;
    int32_t (*find)(int32_t);
    int32_t argument;
    int32_t message;  // when there is none
  } kSources[] = {
      {"$MAINALPHA$", FindMainAlpha, 0, 0}, {"$WIPE$", FindMainAlpha, 0, 0},
      {"$WARP1$", FindWarp, 0, 0},          {"$WARP2$", FindWarp, 1, 0},
      {"$WARP3$", FindWarp, 2, 0},          {"$PROGRAM$", FindChannelOf, 0, 13},
      {"$PREVIEW$", FindChannelOf, 1, 14},  {"$AUX1$", FindChannelOf, 2, 15},
      {"$AUX$", FindChannelOf, 2, 15},
  };
  for (const auto& source : kSources) {
    if (fileName.find(source.name) == fileName.npos) continue;
    if (!frame.settings.effectOutput) return false;
    if (run.effects.active) TrtnCloseMapFiles(layer.image);  // the switcher has the pictures
    layer.videoSource = source.find(source.argument);
    if (layer.videoSource == kNoVideo) {
      if (source.message != 0) ReportInternalError(0, source.message, source.argument);
      return false;
    }
  }
  return true;
}

// ---- What the map is good for ----

void MakeCubic(MapRec& map) {
  const double halfWidth = (map.crop.right - map.crop.left) / 2.0;
  const double halfHeight = (map.crop.bottom - map.crop.top) / 2.0;
  map.projection = kCubic;
  map.scale = {halfWidth, halfHeight, 1};
  map.offset = {halfWidth - map.crop.left, halfHeight - map.crop.top, 0};
}

// Finds the source of the map. False when there is none, or the frame takes no such maps.
bool FindSource(MapRequest& request, MapLayerRec& layer) {
  MapRec& map = request.map;
  if (request.Has(kMapOff)) return false;
  layer.image.imageFile = FindImageFile(map);
  if (!layer.image.imageFile) return false;
  const PString upperCased = UpperCasePStringCopy(AnioGetFileName(layer.image.imageFile));
  const std::string_view name = upperCased.View();
  if (request.IsTexture() && (name.starts_with("~~") || name.starts_with("%%"))) return false;
  if (!ChooseVideoSource(name, layer)) return false;
  if (!(request.IsTexture() ? frame.settings.textures : frame.settings.reflections)) return false;
  if (!request.IsTexture() && name.find("$CUBIC$") != name.npos) MakeCubic(map);
  return map.crop.right > map.crop.left && map.crop.bottom > map.crop.top;
}

template <class... Code>
constexpr uint32_t SetOf(Code... codes) {
  return ((1u << codes) | ...);
}

// False when the frame leaves out what the map would change.
bool ChooseTarget(const MapRequest& request, MapLayerRec& layer) {
  const FrameSettings& settings = frame.settings;
  const bool changesHeight = settings.bumpMapsAllowed && layer.bumpStrength != 0;
  const struct {
    uint32_t codes;
    bool isOn;
  } switches[] = {
      {SetOf(kTargetHeight, kTargetNormal), changesHeight},
      {SetOf(kTargetClip), settings.clipMapsAllowed},
      {SetOf(kTargetLight, kTargetClip, kTargetOpacity, 15, 22), settings.transparencies},
      {SetOf(11, 12, 18, 19), settings.diffuseFactorsAllowed},
      {SetOf(13, 20), settings.specularAllowed},
      {SetOf(14, 21, kTargetReflection), settings.reflections},
      {SetOf(6, kTargetAddedColor, 23), settings.addedColorAllowed},
      {SetOf(17, 24), settings.translucencyAllowed},
      {SetOf(25), run.settings.rayTracedReflection},
  };
  layer.target = request.map.target;
  if (!settings.transparencies) layer.target &= ~kTargetDrivesOpacity;
  const uint32_t code = 1u << (layer.target & kTargetCode);
  for (const auto& [codes, isOn] : switches) {
    if (!isOn && codes & code) return false;
  }
  return code != 1u << kTargetLight || layer.target & kTargetDrivesOpacity;
}

// The same for the older form of the target.
bool ChooseMatte(const MapRequest& request, MapLayerRec& layer) {
  const FrameSettings& settings = frame.settings;
  const struct {
    uint32_t kinds, sources;
    bool isOn;
  } switches[] = {
      {SetOf(4), 0, settings.bumpMapsAllowed},
      {SetOf(12), SetOf(9), settings.diffuseFactorsAllowed},
      {SetOf(9, 11), SetOf(6, 8), settings.transparencies},
      {SetOf(7), SetOf(4), settings.specularAllowed},
      {SetOf(8), SetOf(5), settings.reflections},
      {SetOf(10), SetOf(7), settings.addedColorAllowed},
      {SetOf(13), SetOf(10), run.settings.rayTracedReflection},
  };
  int32_t& kind = layer.matteKind = request.map.target >> 8;
  int32_t& source = layer.matteSource = request.map.target & 255;
  if (kind < 1 || kind > 13) ReportInternalError(kModule, 6, kind);
  if (source < 1 || source > 10) ReportInternalError(kModule, 7, source);
  if (errors.AbortFlag) return false;
  for (const auto& [kinds, sources, isOn] : switches) {
    if (isOn) continue;
    if (kinds >> kind & 1) kind = 1;
    if (sources >> source & 1) source = 1;
  }
  return source != 1 || kind > 2;
}

// The material that shows where the map does, if the map brings one.
bool MakeOverride(const MapRequest& request, MapLayerRec& layer) {
  const AttributeRec* attributes = request.attributes;
  if (!attributes || !request.Has(kMapOverrides)) return true;
  if (attributes->flags == 0 && attributes->materialFlags == 0) return true;
  layer.overrideMaterial = EngineNew<MaterialRec>();
  if (!layer.overrideMaterial) {
    ReportOutOfMemory(kModule, 5, sizeof(MaterialRec));
    return false;
  }
  GrprConvertMaterial(*attributes, *layer.overrideMaterial);
  return true;
}

bool ChooseChannels(const MapRequest& request, MapLayerRec& layer) {
  const int32_t glowGroup = frame.pass.glowGroup;
  const bool singleSample = frame.settings.singleSample;
  if (!request.IsTexture()) return glowGroup == 0 && !singleSample;

  uint32_t& channels = layer.channels;
  if (request.Has(kMapHasTarget)) {
    channels = MapChannelFlags(layer.target);
  } else {
    channels = OldMatteKindFlags(layer.matteKind) | OldMatteSourceFlags(layer.matteSource);
    if (layer.overrideMaterial) {
      channels |= OverrideChannelFlags(*layer.overrideMaterial, request.group.material);
    }
  }
  // A displaced surface keeps its shape in passes that see little else of it.
  const bool displaces =
      (layer.target & kTargetCode) == kTargetHeight && request.options.displacementScale != 0;
  if (glowGroup == 0) {
    if (channels == kChannelLuminous) return false;
  } else {
    const bool glows = request.group.glowGroup == glowGroup;
    channels &= kChannelOpacity | (glows ? kChannelLuminous | kChannelLuminousThreshold : 0u);
    if (channels == 0 && !displaces) return false;
  }
  if (!singleSample) return true;
  channels &= kChannelOpacity;
  return channels != 0 || displaces;
}

bool IsUseful(const MapRequest& request, MapLayerRec& layer) {
  layer.bumpStrength = float(request.map.amount);
  layer.projection = request.map.projection;
  const bool isCubeOrScreen = layer.projection == kCubic || layer.projection == kScreen;
  if (layer.videoSource != kNoVideo && !request.IsTexture() && isCubeOrScreen) return false;
  if (!(request.Has(kMapHasTarget) ? ChooseTarget(request, layer) : ChooseMatte(request, layer)))
    return false;
  if (layer.projection > kCrossDome) ReportInternalError(kModule, 8, layer.projection);
  return !errors.AbortFlag && MakeOverride(request, layer) && ChooseChannels(request, layer);
}

// ---- The rest of the layer ----

// Reflection maps surround the scene: where they are looked up in camera space, the way to them leads through
// the world.
Matrix4d CameraToWorldRotation() {
  Matrix4d rotation = frame.camera.inverseWorld;
  for (int i = 0; i < 3; ++i) rotation[i][3] = rotation[3][i] = 0;
  rotation[3][3] = 1;
  return rotation;
}

void SetFrames(const MapRequest& request, MapLayerRec& layer) {
  const Matrix3d inverse = MatrixInvert3d(MatrixPart<Matrix3d>(request.map.transform));
  Matrix4d normals;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) normals[row][column] = inverse[column][row];
  }
  layer.frameRotation = MatrixPart<Matrix3f>(normals);

  Matrix4d transform = request.map.transform;
  if (!request.IsTexture()) {
    if (layer.projection == kPlanarPerVertex) {
      transform = normals;
      MatrixPreConcat4d(transform, frame.camera.inverseWorld);
    } else {
      MatrixPreConcat4d(transform, CameraToWorldRotation());
    }
  }
  layer.transform = MatrixPart<Matrix4f>(transform);
}

double ScaleOrOne(double scale) { return IsFiniteDouble(scale) && scale != 0 ? scale : 1; }

// In shares of the crop, until the size of the image is known.
void SetProjection(const MapRec& map, MapLayerRec& layer) {
  if (layer.projection == kScreen) {
    const auto samples = float(frame.settings.raster.samplesPerSide);
    const Rect& image = frame.settings.raster.imageRect;
    layer.offset = {0.5f, 0.5f, 0};
    layer.scale = {1 / (float(image.width) * samples), -1 / (float(image.height) * samples), 1};
    return;
  }
  const double width = layer.image.cropRect.width, height = layer.image.cropRect.height;
  Point offset = {(map.offset.x - map.crop.left) / width, (map.offset.y - map.crop.top) / height,
                  map.offset.z};
  Point scale = {ScaleOrOne(map.scale.x) / width, ScaleOrOne(map.scale.y) / height, ScaleOrOne(map.scale.z)};
  const bool isCube = layer.projection == kCubic || layer.projection == kPlanarPerVertex;
  if (isCube || layer.projection == kCrossDome) scale.z /= height * 0.5;
  if (isCube) offset.z /= height;
  Vec3FromPoint(layer.offset, offset);
  Vec3FromPoint(layer.scale, scale);
}

MapWrap WrapOf(const MapRequest& request, MapFlag repeats, MapFlag mirrors, MapFlag clamps) {
  if (request.Has(repeats)) return request.Has(mirrors) ? MapWrap::mirror : MapWrap::repeat;
  return request.Has(clamps) ? MapWrap::clamp : MapWrap::none;
}

void SetImage(const MapRequest& request, MapLayerRec& layer) {
  const MapRec& map = request.map;
  const MapOptionRec& options = request.options;
  MapImageRec& image = layer.image;
  if (image.imageFile && options.matteReference != 0) {
    AnioResolveReference(control.file, uint32_t(options.matteReference), &image.matteFile);
  }
  image.effectCode = options.effectCode;
  image.effectData = options.effectData;
  image.toneCurve = options.toneCurve;
  image.frameNumber = map.frameNumber;
  image.imageRect = image.cropRect = RectFromRect16(map.crop);
  image.width = float(image.cropRect.width);
  image.height = float(image.cropRect.height);
  SetFilterSamples(image, map.sampleCount);

  image.matted = request.IsTexture() && request.Has(kMapHasTarget) &&
                 !(layer.target & (kTargetAlphaSource | kTargetAlphaWeighted));
  image.smoothClip = request.Has(kMapSmoothClip);
  image.invertAlpha = request.Has(kMapInvertsAlpha);
  image.invertColor = request.Has(kMapInvertsColor);
  image.invertAny = image.invertAlpha || image.invertColor;
  if (!request.IsTexture() && layer.projection == kCubic) {
    image.faceCount = CachedMapRec::kMaximumFaces;
  } else {
    image.wrapX = WrapOf(request, kMapRepeatsX, kMapMirrorsX, kMapClampsX);
    image.wrapY = WrapOf(request, kMapRepeatsY, kMapMirrorsY, kMapClampsY);
  }
}

void SetAmounts(const MapRequest& request, MapLayerRec& layer) {
  const MapOptionRec& options = request.options;
  const auto& [x, y, z] = options.fadeExtents;
  layer.fadeExtents = {x, y, z};
  layer.midLevel = options.midLevel;
  layer.displacementScale = options.displacementScale;
  layer.clipThreshold = options.clipThreshold;
  if (frame.settings.singleSample && !(layer.clipThreshold > 0)) layer.clipThreshold = 0.5f;
  layer.baseAmount = layer.amount = options.opacity;
  layer.blend = uint32_t(options.blend);
  layer.filterSize = layer.minimumFootprint = request.map.filterSize;
  layer.footprint[0] = layer.footprint[1] = request.map.filterSize;
}

void SetLayerFlags(const MapRequest& request, MapLayerRec& layer) {
  const uint32_t code = layer.target & kTargetCode;
  const bool isPerVertex = layer.projection == kPlanarPerVertex || layer.projection == kCubic;
  uint32_t& flags = layer.flags;
  flags = kLayerEnabled;
  SetFlag(flags, kLayerNeighbors, request.Has(kMapNeighbors));
  SetFlag(flags, kLayerNoDepthFade, request.Has(kMapNoDepthFade));
  SetFlag(flags, kLayerPerVertex, isPerVertex);
  if (!request.IsTexture()) return;
  const bool changesNormals = layer.matteKind == 4 || code == kTargetHeight || code == kTargetNormal;
  const Vec3& fade = layer.fadeExtents;
  SetFlag(flags, kLayerOverrides, layer.overrideMaterial);
  SetFlag(flags, kLayerBumps, changesNormals && layer.bumpStrength != 0);
  SetFlag(flags, kLayerDisplaces, code == kTargetHeight && layer.displacementScale != 0);
  SetFlag(flags, kLayerCubeFaces, layer.projection == kCubic);
  SetFlag(flags, kLayerFades, fade.x > 0 || fade.y > 0 || fade.z > 0);
}

void FillLayer(const MapRequest& request, MapLayerRec& layer) {
  layer.kind = request.IsTexture() ? MapListEntry::kTextureMap : MapListEntry::kReflectionMap;
  layer.size = sizeof(MapLayerRec);
  SetImage(request, layer);
  SetFrames(request, layer);
  SetProjection(request.map, layer);
  SetAmounts(request, layer);
  SetLayerFlags(request, layer);
}

// ---- Into the group's list ----

void AppendLayer(GroupRec* group, const MapLayerRec& layer) {
  auto* entry = EngineNew<MapLayerRec>();
  if (!entry) return ReportOutOfMemory(kModule, 4, sizeof(MapLayerRec));
  *entry = layer;
  (group->lastMap ? group->lastMap->next : group->maps) = entry;
  group->lastMap = entry;
}

// The layer keeps its place and the data that came with it: the options of a copied group name the blocks of
// its model.
void RenewLayer(MapLayerRec& existing, MapLayerRec layer) {
  layer.next = existing.next;
  layer.image.effectCode = existing.image.effectCode;
  layer.image.effectData = existing.image.effectData;
  layer.image.toneCurve = existing.image.toneCurve;
  TrtnCloseMapFiles(existing.image);
  EngineFree(existing.overrideMaterial);
  existing = layer;
}

}  // namespace

void TrtnReadMapLayer(GroupRec* group, const MapRec& map, const MapOptionRec& options,
                      const AttributeRec* attributes, MapListEntry* existing) {
  MapRequest request{*group, map, options, attributes};
  auto* old = static_cast<MapLayerRec*>(existing);
  MapLayerRec layer;
  if (!FindSource(request, layer)) return TrtnCloseMapFiles(layer.image);
  if (!IsUseful(request, layer)) {
    if (old) old->flags = (old->flags & ~kLayerEnabled) | kLayerDropped;
    EngineFree(layer.overrideMaterial);
    return TrtnCloseMapFiles(layer.image);
  }
  FillLayer(request, layer);
  old ? RenewLayer(*old, layer) : AppendLayer(group, layer);
}

}  // namespace engine
