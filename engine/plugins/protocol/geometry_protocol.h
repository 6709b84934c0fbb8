#pragma once

#include <cstddef>

#include "engine/plugins/protocol/plugin_codes.h"

// Geometry plug-ins (.plm) export one function, `main`, that serves a selector with a record. During a call
// they ask the engine for services through the callback in the record's head.
namespace plugin_protocol {

enum Result : int32_t {
  kDone = 0,
  kNoMemory = 1,
  kUnsupported = 2,
  kBadRecord = 3,
  kCanceled = 4,
  kOutOfSequence = 5,
  kNoResource = 6,
  kNotAvailable = 8,
};

using HostCallback = int32_t (*)(uint32_t code, uint32_t blockSize, void* block);
using PluginMain = int32_t (*)(uint32_t selector, uint32_t recordSize, void* record);

// The data block belongs to the host and is stored with the scene. Its first word is the plug-in's: a number
// by which it finds its live instance in a table of its own, never an address. The engine rounds its size up
// to a multiple of 8 bytes.
struct PluginRecordHeader {
  void* data = nullptr;
  uint32_t dataSize = 0;
  void* second = nullptr;
  uint32_t secondSize = 0;
  HostCallback callback = nullptr;
  void* hostReference = nullptr;  // the first word of every block sent to the callback
};

struct Matrix {  // rows one after the other, points are row vectors
  double m[4][4];
};

struct SetMatricesRecord {  // SETM
  PluginRecordHeader header;
  uint32_t frameNumber = 0;
  double time = 0;           // seconds
  double frameDuration = 0;  // seconds
  Matrix camera, cameraRotation, previousCamera;
  Matrix object, objectNormals, previousObject;
};

enum VertexPart : uint32_t {
  kHasColors = 1u << 31,
  kHasNormals = 1u << 30,
  kHasTextures = 1u << 29,
  kHasMotion = 1u << 28,
};

struct GenerateRecord {  // GENM
  PluginRecordHeader header;
  uint32_t descendants = 0;
  uint32_t parts = 0;  // VertexPart: what added vertices should carry
};

struct DescribeRecord {  // DESC
  PluginRecordHeader header;
  int32_t errorCode = 0;
  Text answer;
};

struct InfoRecord {  // INFO
  PluginRecordHeader header;
  uint32_t developer = 0;
  uint32_t version = 0;
  Text name, credit1, credit2, description;
  uint32_t flags = 0;
};

struct FindServicesRecord {  // PINF
  PluginRecordHeader header;
  uint32_t reserved[6] = {};
  uint32_t areComplete = 0;  // 0: plug-ins enter themselves; else they look for others
  uint32_t reserved2[7] = {};
  struct ServiceRecord* services = nullptr;  // see service_protocol.h
  uint32_t reserved3 = 0;
};

// ---- Blocks of the host's services; each starts with the host reference of the call ----

struct HostBlock {  // ORES, CRES, RSET, RCHN, PIRQ
  void* hostReference = nullptr;
};
struct CheckBlock : HostBlock {  // CHEK
  uint32_t code = 0;
};
struct CreatorBlock : HostBlock {  // CREA
  uint32_t creator = 0;
};
struct FreeMemoryBlock : HostBlock {  // FREE
  uint32_t bytes = 0;
};
struct AllocateBlock : HostBlock {  // MMAL, PMAL
  uint32_t size = 0;
  void* block = nullptr;  // null allocates, another is resized
};
struct ReleaseBlock : HostBlock {  // MFRE, PFRE
  void* block = nullptr;
};
struct ResizeDataBlock : HostBlock {  // ALOC
  void* data = nullptr;
  uint32_t dataSize = 0;
  void* second = nullptr;
  uint32_t secondSize = 0;
};
struct StatusBlock : HostBlock {  // STAT
  float fraction = 0;
  Text item;
  Text title;
  uint32_t numbers[3] = {};
  uint32_t started = 0;
};
struct CameraBlock : HostBlock {  // GETC
  uint32_t perspective = 0;
  int32_t frameRect[6] = {};  // top, left, bottom, right, width, height
  float samplesPerSide = 0;
  float focalFactor = 0;
  float pixelAspect = 0;
  float offsetX = 0, offsetY = 0;
};
struct GetGroupBlock : HostBlock {  // GETG
  uint32_t index = 0;               // 0: the plug-in's own group
  void* group = nullptr;
  uint32_t parts = 0;
  uint32_t vertexCount = 0;
  uint32_t facetCount = 0;
  Matrix object, normals, previousObject;
};
struct NewGroupBlock : HostBlock {  // CPYG, ADDG
  void* model = nullptr;            // null: the plug-in's group
  uint32_t parts = 0;
  void* group = nullptr;  // the new one, for ADDG
};
struct DuplicateGroupBlock : HostBlock {  // DUPG
  void* source = nullptr;
  void* group = nullptr;
  Matrix object, previousObject;
};
struct GroupBlock : HostBlock {  // DELG
  void* group = nullptr;
};
struct GroupDataBlock : HostBlock {  // GETD, SETD
  void* group = nullptr;
  void* data = nullptr;
  uint32_t word = 0;
  uint32_t allocatedSize = 0;
};
struct GetVertexBlock : HostBlock {  // GETV
  void* group = nullptr;
  uint32_t number = 0;  // from 1
  uint32_t color = 0;
  double normal[3] = {}, position[3] = {}, motion[3] = {}, texture[3] = {};
};
struct AddVertexBlock : HostBlock {  // ADDV
  double position[3] = {};
  uint32_t color = 0;
  double normal[3] = {}, motion[3] = {}, texture[3] = {};
  uint32_t number = 0;
};
struct GetFacetBlock : HostBlock {  // GETF
  void* group = nullptr;
  uint32_t number = 0;
  uint32_t color = 0;
  uint16_t vertexCount = 0;
  uint32_t vertices[4] = {};
};
struct AddFacetBlock : HostBlock {  // ADDF
  uint32_t color = 0;
  uint16_t vertexCount = 0;
  uint32_t vertices[4] = {};  // of points and lines the last two are sizes, as the bits of floats
};
struct GetWeightsBlock : HostBlock {  // GETW
  void* group = nullptr;
  uint32_t map = 0;  // from 1
  Text name;
  const uint8_t* weights = nullptr;  // of the host, one for each vertex
};
struct GroupRecordBlock : HostBlock {  // GINF, GATR, GBLR, TMAP, TATR, BMAP, BATR, RMAP
  void* group = nullptr;
  void* record = nullptr;
};

// ---- Of hosts where people edit and animate what the plug-in builds; the engine has none of them ----

struct HostVersionBlock : HostBlock {  // VERS
  int32_t major = 0, minor = 0;
  uint32_t reserved[11] = {};
};

enum class ChannelType : uint32_t {
  label = Code("LABL"),  // begins a group
  groupEnd = Code("LEND"),
  real = Code("REAL"),     // a double
  integer = Code("UINT"),  // a uint32_t
};
struct AddChannelBlock : HostBlock {  // ACHN
  uint32_t counter = 0;               // of the channels that this block has declared
  ChannelType type = {};
  Text name;
  const void* value = nullptr;  // of the channel, during the call
  uint32_t reserved[3] = {};
  uint32_t channel = 0;  // its number, from the host
};
struct ChannelBlock : HostBlock {  // GCHN, SCHN
  uint32_t channel = 0;
  uint32_t counter = 0;  // of the channels that this block has asked for
  ChannelType type = ChannelType::integer;
  uint32_t frameNumber = 0;
  const void* value = nullptr;  // of the host for GCHN, of the plug-in for SCHN
};

}  // namespace plugin_protocol
