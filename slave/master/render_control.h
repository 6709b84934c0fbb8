#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "slave/protocol/rcp_messages.h"
#include "slave/protocol/rtp.h"
#include "zavuv/path.h"

// A master's handle on one slave. It throws what goes wrong: on the way (rtp.h), at the slave
// (rcp_results.h), or with the files here. One thread uses it.
class RCP_RenderControl {
 public:
  explicit RCP_RenderControl(const Net_Address& slave);
  virtual ~RCP_RenderControl() = default;
  RCP_RenderControl(const RCP_RenderControl&) = delete;

  // From then on the slave works for this master only, until it is released; a lost connection changes
  // nothing. The first text is the name of the job here (jobs.h). The slave keeps the files of each job name.
  void Acquire(const std::string& firstText, const std::string& jobName);
  void Release();

  // Only when the slave's copy has another size or date.
  void SendFile(const Zavuv::FS_Path& file, const std::string& nameThere);

  void Commence();  // with the control file, of type "ZqDC", that was sent as "Pellix_temp"

  // Throws when the render has failed.
  RCP_RenderState GetStatus();

  // A picture, and into "ExtraOut" beside it whatever else the slave has rendered.
  void GetFile(const Zavuv::FS_Path& file, const std::string& nameThere);

  void Abort() { client.Abort(); }  // from any thread: ends a request with Net_AbortedX

 private:
  // After each block, with the number of bytes; that of all is 0 when nobody knows it. What it throws ends
  // the transfer.
  virtual void ReportProgress(const std::string& fileName, bool isSending, uint64_t done, uint64_t all) = 0;

  template <class... Body>
  ByteReader Ask(void (*write)(ByteWriter&, const RCP_Sender&, const Body&...), const Body&... body);
  template <class Data, class... Question>
  Data Fetch(const Question&... question);

  void GetExtraOutputs(const Zavuv::FS_Path& picture);
  void GetExtraOutput(uint32_t number, const RCP_ExtraOutputBlock& firstBlock, const Zavuv::FS_Path& file);

  RTP_Client client;
  RCP_Sender sender;
  ByteWriter request;           // the last one. Its memory serves the next block too.
  std::vector<uint8_t> answer;  // what was read of it may lie in here
};
