#pragma once

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "pellix/link/slave_link_block.h"
#include "slave/server/requests.h"
#include "tests/slave/protocol/local_listener.h"
#include "tests/support/temporary_folder.h"
#include "zavuv/file_types.h"
#include "zavuv/files.h"
#include "zavuv/special_folders.h"
#include "zavuv/startup.h"

// A program folder of the slave's own, with a port and a link that nobody else uses.
class SlaveFolder : public test_support::TemporaryFolder {
 public:
  SlaveFolder() {
    Zavuv::FS_Path path;
    path.SetFromString(Path().c_str());
    for (const auto& [id, folder] :
         {std::pair{Zavuv::kFS_ProgramFolder, path}, std::pair{Zavuv::kFS_Preferences, path / "Preferences"},
          std::pair{Zavuv::kFS_SlaveLinkPreferences, path / "Preferences"}}) {
      Zavuv::FS_RemoveSpecialFolder(id);
      Zavuv::FS_SetSpecialFolder(id, folder);
    }
    Zavuv::FS_RegisterFileType(FourCC("ZqDC"), "pxq", FourCC("ZqAR"));
    ByteWriter preferences;
    preferences.Add(1u, LocalListener().Address().GetPort());
    Write("Preferences/TarvonaSlavePrefs", preferences.Content());
  }

 private:
  const Zavuv::FS_StartupGuard fileSystem;
};

constexpr uint32_t kMaster = 0x0A000007, kPeer = 0x7F000001;

// Asks as a master does whose connection comes from the peer.
class Master {
 public:
  Master(Rs_Renderer& renderer, RCP_Sender sender, uint32_t peer = kPeer)
      : renderer(renderer), caller{std::move(sender), peer} {}

  template <class... Body>
  RCP_Reply Ask(RCP_RequestType type, void (*write)(ByteWriter&, const RCP_Sender&, const Body&...),
                const Body&... body) {
    ByteWriter request;
    write(request, caller.sender, body...);
    return RCP_Dispatch({BytesOf(request.Content()), type, caller}, renderer);
  }

  uint16_t Acquire() { return Ask(RCP_RequestType::acquire, RCP_WriteAcquire).code; }
  uint16_t Release() { return Ask(RCP_RequestType::release, RCP_WriteRelease).code; }
  uint16_t Stop() { return Ask(RCP_RequestType::stop, RCP_WriteStatus).code; }
  uint16_t Commence() { return Ask(RCP_RequestType::commence, RCP_WriteCommence).code; }

  // The code, whether it runs, and its progress.
  std::string Status() {
    const RCP_Reply reply = Ask(RCP_RequestType::status, RCP_WriteStatus);
    ByteReader data(BytesOf(reply.data.Content()));
    RCP_RenderState state;
    RCP_ReadData(data, state);
    return std::to_string(reply.code) + (state.isRunning ? " runs " : " rests ") +
           std::to_string(state.progress);
  }

  uint16_t Put(const std::string& name, const std::string& bytes, uint32_t index = 0,
               uint32_t blockSize = kRCP_BlockSize, Zavuv::FS_DateTime date = {.year = 2020}) {
    return Ask(RCP_RequestType::putBlock, RCP_WritePutBlock,
               RCP_PutBlock{.name = name,
                            .date = date,
                            .index = index,
                            .blockSize = blockSize,
                            .data = BytesOf(bytes)})
        .code;
  }

  // The bytes, or the code.
  std::string Get(const std::string& name, uint32_t index = 0, uint32_t blockSize = kRCP_BlockSize) {
    const RCP_Reply reply = Ask(RCP_RequestType::getBlock, RCP_WriteGetBlock,
                                RCP_GetBlock{.name = name, .index = index, .blockSize = blockSize});
    if (reply.code != 0) return std::to_string(reply.code);
    ByteReader data(BytesOf(reply.data.Content()));
    RCP_Block block;
    RCP_ReadData(data, block);
    return {block.data.begin(), block.data.end()};
  }

 private:
  Rs_Renderer& renderer;
  RCP_Caller caller;
};
