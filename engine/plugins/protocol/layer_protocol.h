#pragma once

#include <algorithm>
#include <cstddef>
#include <string_view>

#include "engine/plugins/protocol/plugin_codes.h"

// Shaders of render layers say at the start of a frame which layers they want. Each layer has a value for
// every sample of the picture, which the engine fills from a channel or the shader from what it likes.
namespace plugin_protocol {

// A number, 0 in all records that the shader does not fill: of the folder in the upper 16 bits, from 1, and
// of the layer within it in the lower ones.
using LayerId = uint32_t;

struct LayerName {
  uint8_t length = 0;  // never above 63
  char characters[63] = {};

  std::string_view View() const { return {characters, std::min<size_t>(length, sizeof characters)}; }
};

inline LayerName LayerNamed(std::string_view text) {  // cut when it is too long
  LayerName name;
  name.length = uint8_t(text.copy(name.characters, sizeof name.characters));
  return name;
}

struct LayerDesc {
  enum Flag : uint32_t {
    kImage = 1u << 0,            // shown in the document
    kOwnTransparency = 1u << 1,  // gets a transparency layer at once, and its alpha as a mask
    kImageWithMasks = 1u << 2,   // as kImage; stays on the bits of kMasks too
    kEmpty = 1u << 3,            // of kNothing only
    kKeepsFirstPass = 1u << 4,   // later passes change nothing
    kPostProcessed = 1u << 5,    // has the size of its description, and is filled when the frame is finished
    kAdditive = 1u << 6,         // what lies behind is added
    kOpaque = 1u << 7,           // its image
    kFolderMask = 1u << 8,       // no image of its own: its alpha is the folder's mask
    kDividedByFolderMask = 1u << 9,
  };
  enum Type : uint32_t {
    kNothing = 1,
    kColor = 2,        // alpha, red, green, blue
    kOpaqueColor = 3,  // red, green, blue
    kByte = 4,
    kPlainByte = 5,  // from here on no images
    kTwoBytes = 6,
    kFourBytes = 7,
    kFourMoreBytes = 8,
    kVector = 9,  // three floats
    kMasks = 10,  // one for each group: `size` of them, 0 for one mask of the whole set
  };
  // What the engine has for a sample: an alpha and a colour, unless other things are named. Those from
  // kSurface to kFog are the parts of its colour.
  enum Channel : int32_t {
    kNoChannel = -1,
    kSurface = 1,     // before it is lit
    kLight = 2,       // that falls on it
    kAddedColor = 3,  // shown without light
    kHighlights = 4,
    kAmbientLight = 5,
    kReflection = 6,
    kMappedReflection = 7,  // without what rays have met
    kRefraction = 8,
    kTransmission = 9,  // how much passes
    kFog = 10,
    kPicture = 11,         // the sample as the picture has it
    kLastMap = 12,         // what it shows there
    kGroupNumber = 13,     // as alpha
    kMapCoordinates = 14,  // alpha: the surface has some of its own
    kCoverage = 15,        // bits for the samples of the pixel, from the first byte on
    kMotion = 16,          // since the last frame, in samples: red across, green down
  };

  LayerId id = 0;  // the engine's answer
  uint32_t flags = 0;
  uint32_t type = 0;
  uint32_t size = 0;  // bytes, of types without a size of their own
  int32_t channel = kNoChannel;
  uint8_t defaultValue[64] = {};
  LayerId bits = 0;  // of a mask: the layer that holds it
  uint32_t blend = Code("norm");
  LayerName name = {};
  uint32_t kind = 0;
  uint32_t word = 0;                     // the shader's
  uint32_t firstPass = 0, lastPass = 0;  // from 1; 0 for no limit
  uint32_t reserved[8] = {};
};
static_assert(offsetof(LayerDesc, defaultValue) == 20 && offsetof(LayerDesc, bits) == 84 &&
              offsetof(LayerDesc, name) == 92 && offsetof(LayerDesc, kind) == 156 &&
              sizeof(LayerDesc) == 204);

// InitLayers. Both functions answer 0, or -1 when they have done nothing.
struct InitLayersRecord {
  void* instance = nullptr;
  uint32_t word = 0;
  int32_t (*addLayer)(LayerDesc* layer) = nullptr;
  int32_t (*getLayer)(LayerDesc* layer) = nullptr;  // the one behind `id` in the set; 0: its first
};

// FillLayers receives the record of Shade, but its coordinates are 0: the place is that of `point`. It asks
// by queryLayers(request, number, data).
enum LayerRequest : int32_t {
  kGetLayerValue = 1,   // of a layer id: what it will have at the sample
  kGetChannel = 2,      // four floats of a channel code
  kSetLayerValue = 3,   // of a layer id: 16 bytes, or the layer's size when that is more
  kSetColorSlot = 4,    // four words for a channel from 1 to 16
  kGetStoredValue = 5,  // of a layer id: what the sample's place has from the surfaces in front
};

struct LayerRect {  // right and bottom are outside
  int32_t top = 0, left = 0, bottom = 0, right = 0, width = 0, height = 0;
};

struct LayerView {
  LayerRect frameSamples, partSamples;  // a part is a band, or a slice of the finished frame
  LayerRect framePixels, partPixels;
  float samplesPerSide = 1;  // of a pixel
  float projectionDistance = 0;
  float pixelAspect = 1;
  float offsetX = 0, offsetY = 0;  // in samples
  uint32_t perspective = 0;
};

// Copies the values of layers in a rectangle of samples, row by row with `width` samples a row, and in each
// sample one layer behind the other. -1: not to be had; -2: the run has stopped.
using LayerCopyFunction = int32_t (*)(const LayerRect* part, int32_t count, const LayerId* layers,
                                      void* values);

// SlabLayers: before and after each pass over the surfaces of a band.
struct SlabLayersRecord {
  static constexpr uint32_t kLastPass = 1u << 31;

  void* instance = nullptr;
  LayerView view;
  uint32_t before = 0;  // whether the pass comes or is done
  uint32_t pass = 0;    // from 0, with kLastPass
  const char* documentPath = nullptr;
  const char* setName = nullptr;  // with a number when another set has the same name
  const char* libraryPath = nullptr;
  LayerCopyFunction read = nullptr, write = nullptr;
  char nameBuffer[260] = {};
};

// ProcLayers: fills a layer with kPostProcessed, slice by slice.
struct ProcLayersRecord {
  void* instance = nullptr;
  LayerView view;
  LayerId layer = 0;
  uint32_t hasTransmission = 0;  // rows of transmission are taken too
  Text status{15, "Post processing"};
  // One row of samples, numbered as in the view; colours lead with their alpha. -1 when the run has stopped.
  int32_t (*putRow)(int32_t row, const void* colors, const void* transmissions) = nullptr;
};

}  // namespace plugin_protocol
