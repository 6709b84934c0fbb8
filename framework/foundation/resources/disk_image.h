#pragma once

#include "framework/foundation/pictures/image_buffer.h"
#include "framework/foundation/streams/file_path.h"

// A picture from a resource file, or a frame of the engine's own image file. Always of 32 bits.
class DiskImage : public ImageBuffer {
 public:
  // Pictures of resources are shared: the same one for the same resource, until all who got it have released
  // it, even when its file is closed before. Null when there is none.
  static DiskImage* GetImage(int32_t id, uint32_t kind);
  static void ReleaseImage(DiskImage* image);

  // The kinds are those of the resources: 'PICT', 'ZqPV', 'argb', 'cicn', 'ppat' and icons. Any other gives
  // an empty picture. Throws when there is no such resource, or a damaged one.
  DiskImage(int32_t id, uint32_t kind);

  // Still empty.
  explicit DiskImage(const FWFilePath& path);

  // A file's frame is the one at the offset, where that is not 0. Damaged pictures throw; false for a missing
  // resource.
  bool LoadImage(int32_t frame, int64_t offset);

  int32_t GetID() const { return id; }
  uint32_t GetKind() const { return kind; }
  int32_t GetSourceDepth() const { return sourceDepth; }  // of a frame: 8, 24 or 32; else 0

 private:
  bool LoadResource();

  const int32_t id;
  const uint32_t kind;
  const FWFilePath path;
  int32_t sourceDepth = 0;
};
