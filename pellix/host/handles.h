#pragma once

#include "engine/plugins/protocol/host_interface.h"

class DiskImage;
class FWDrawContext;
class FWView;
class ImageBuffer;
class Zq_IdleTimer;
class Zq_ModalDialog;
struct Zq_DiskImage;
struct Zq_FileRef;
struct Zq_ResourceFile;
namespace desktop {
struct CursorPicture;
}
namespace Zavuv {
class FS_Path;
class Strm_FileStream;
}  // namespace Zavuv

// What plug-ins hold are the addresses of our objects. These tell the types, and are never called.
Zavuv::FS_Path* ObjectOf(ZqDirectory*);
Zq_FileRef* ObjectOf(ZqFile*);
Zavuv::Strm_FileStream* ObjectOf(ZqStream*);
Zq_ResourceFile* ObjectOf(ZqResourceFile*);
FWDrawContext* ObjectOf(ZqContext*);
Zq_ModalDialog* ObjectOf(ZqDialog*);
FWView* ObjectOf(ZqControl*);
ImageBuffer* ObjectOf(ZqImage*);
Zq_DiskImage* ObjectOf(ZqDiskImage*);
Zq_IdleTimer* ObjectOf(ZqTimer*);
desktop::CursorPicture* ObjectOf(ZqCursor*);

template <class Handle>
using ObjectBehind = decltype(ObjectOf(static_cast<Handle*>(nullptr)));

template <class Handle>
ObjectBehind<Handle> Behind(Handle* handle) {
  return reinterpret_cast<ObjectBehind<Handle>>(handle);
}

template <class Handle>
Handle* HandleOf(ObjectBehind<Handle> object) {
  return reinterpret_cast<Handle*>(object);
}
