#include "engine/media/quicktime/codec_library.h"

#include "engine/media/file_at_work.h"
#include "engine/media/quicktime.h"
#include "engine/runtime/map_progress.h"
#include "platform/shared_library.h"

namespace engine {

static constexpr char kFileName[] = "libPellixCodecs.so";

static const CodecModule* OpenLibrary() {
  static constexpr CodecHost kHost = {FileAtWork::LargestBlock, FileAtWork::Allows, RfrmMapProgress};
  void* const library = platform::LoadSharedLibrary(platform::PathBesideCode(kFileName).c_str());
  void* const open = library ? platform::FindExport(library, "OpenCodecModule") : nullptr;
  return open ? reinterpret_cast<decltype(&OpenCodecModule)>(open)(&kHost) : nullptr;
}

const CodecModule* LoadCodecs() {
  static const CodecModule* const codecs = OpenLibrary();  // stays, as FFmpeg is not made to be unloaded
  if (!codecs) ReportInternalError(0, 8, kFileName);
  return codecs;
}

bool QtutStartQuickTime() { return !errors.AbortFlag && LoadCodecs(); }

}  // namespace engine
