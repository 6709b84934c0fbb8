#include "engine/frame/group_list.h"

#include "common/four_char_code.h"
#include "engine/plugins/plugin_runner.h"
#include "engine/runtime/frame_state.h"
#include "engine/scene/control_fields.h"
#include "engine/scene/geometry_file.h"
#include "engine/scene/group_records.h"
#include "engine/scene/sized_records.h"

namespace engine {

constexpr uint32_t kTag = FourCC("CTRL");

// The geometry file of the last entry. It stays open, since groups that follow each other often share one.
class GeometryFile {
 public:
  GeometryFile() = default;
  ~GeometryFile() { Close(); }
  GeometryFile(const GeometryFile&) = delete;
  GeometryFile& operator=(const GeometryFile&) = delete;

  // Null when the run stops.
  FileSpec* Open(uint32_t wanted) {
    if (file && wanted == reference) return file;
    FileSpec* next = nullptr;
    if (!AnioResolveReference(control.file, wanted, &next)) {
      ReportInternalError(kTag, 10, int32_t(wanted));
      return nullptr;
    }
    reference = wanted;
    if (file && AnioSamePath(file, next)) {
      AnioFreeFileSpec(next);
      return file;
    }
    Close();
    file = next;
    return BfioOpenRead(file) ? file : nullptr;
  }

 private:
  void Close() {
    if (file) BfioCloseRead(file);
    AnioFreeFileSpec(file);
    file = nullptr;
  }

  FileSpec* file = nullptr;
  uint32_t reference = 0;
};

static void ReadPluginGroup(uint32_t library) {
  const DataBlock parameters = GrprReadDataBlock(kTag, 11);
  if (!errors.AbortFlag) RplgReadPluginGroup(library, parameters);
}

static void CtrlReadGroupEntry(GeometryFile& geometry) {
  uint32_t formOffset, reference, isPlugin;
  BfioSkipChunk(control.file);
  ReadFields(formOffset, reference, isPlugin);
  if (errors.AbortFlag) return;
  if (isPlugin) return ReadPluginGroup(reference);
  FileSpec* file = geometry.Open(reference);
  if (file) RfacReadGeometryFile(file, int32_t(reference), formOffset);
}

void CtrlReadGroups() {
  uint32_t count;
  ReadField(count);
  GeometryFile geometry;
  for (uint32_t i = 0; i < count && CheckHostCallback(); ++i) CtrlReadGroupEntry(geometry);
  if (groups.currentParent) ReportInternalError(kTag, 12, 0);
}

}  // namespace engine
