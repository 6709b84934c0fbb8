#include "slave/server/startup.h"

#include <string_view>

#include "common/four_char_code.h"
#include "pellix/link/comm.h"
#include "slave/protocol/rtp.h"
#include "zavuv/file_types.h"

static constexpr struct {
  std::string_view extension;
  uint32_t type, creator;
} kFileTypes[] = {
    {"exe", FourCC("APPL"), FourCC("ZqAM")}, {"txt", FourCC("TEXT"), FourCC("ttxt")},
    {"pct", FourCC("PICT"), FourCC("ogle")}, {"mov", FourCC("MooV"), FourCC("TVOD")},
    {"img", FourCC("ZqDI"), FourCC("ZqAM")}, {"fac", FourCC("FACT"), FourCC("ZqAM")},
    {"pxq", FourCC("ZqDC"), FourCC("ZqAR")}, {"jpg", FourCC("JPEG"), FourCC("8BIM")},
    {"tif", FourCC("TIFF"), FourCC("????")}, {"bmp", FourCC("BMP "), FourCC("????")},
    {"tga", FourCC("TGA "), FourCC("????")}, {"hdr", FourCC("HDR "), FourCC("????")},
    {"pic", FourCC("PIC "), FourCC("????")}, {"exr", FourCC("EXR "), FourCC("????")},
    {"phm", FourCC("PHM "), FourCC("????")}, {"png", FourCC("PNG "), FourCC("????")},
    {"gif", FourCC("GIF "), FourCC("????")},
};

static Zavuv::InitCounter users;

void Rs_StartUp() {
  users.Start([] {
    Zavuv::InitGuard<RTP_StartUp, RTP_ShutDown> transport;
    ModuleStartupGuard comm;
    Zavuv::Strm_StartupGuard streams;
    for (const auto& [extension, type, creator] : kFileTypes) {
      Zavuv::FS_RegisterFileType(type, extension, creator);
    }
    streams.Dismiss();
    comm.Dismiss();
    transport.Dismiss();
  });
}

void Rs_ShutDown() {
  if (!users.Decrement()) return;
  Zavuv::Strm_Shutdown();
  Comm_Shutdown();
  RTP_ShutDown();
}
