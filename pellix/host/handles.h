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

// What plug-ins hold are the addresses of our objects.
template <class Handle>
struct ObjectBehind;
template <>
struct ObjectBehind<ZqDirectory> {
  using Type = Zavuv::FS_Path;
};
template <>
struct ObjectBehind<ZqFile> {
  using Type = Zq_FileRef;
};
template <>
struct ObjectBehind<ZqStream> {
  using Type = Zavuv::Strm_FileStream;
};
template <>
struct ObjectBehind<ZqResourceFile> {
  using Type = Zq_ResourceFile;
};
template <>
struct ObjectBehind<ZqContext> {
  using Type = FWDrawContext;
};
template <>
struct ObjectBehind<ZqDialog> {
  using Type = Zq_ModalDialog;
};
template <>
struct ObjectBehind<ZqControl> {
  using Type = FWView;
};
template <>
struct ObjectBehind<ZqImage> {
  using Type = ImageBuffer;
};
template <>
struct ObjectBehind<ZqDiskImage> {
  using Type = Zq_DiskImage;
};
template <>
struct ObjectBehind<ZqTimer> {
  using Type = Zq_IdleTimer;
};
template <>
struct ObjectBehind<ZqCursor> {
  using Type = desktop::CursorPicture;
};

template <class Handle>
auto* Behind(Handle* handle) {
  return reinterpret_cast<typename ObjectBehind<Handle>::Type*>(handle);
}

template <class Handle>
Handle* HandleOf(typename ObjectBehind<Handle>::Type* object) {
  return reinterpret_cast<Handle*>(object);
}
