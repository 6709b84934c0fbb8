#pragma once

#include <cstdint>
#include <string>

#include "common/byte_reader.h"
#include "common/byte_writer.h"
#include "slave/protocol/rcp_results.h"
#include "zavuv/files.h"

// What masters and slaves say to each other. A request: "RCP Cmnd", a version, the master's address, two
// texts, the request's type, the version of its body, and the body. A result: "RCP Rslt", a version, a code
// of 16 bits, and data. Texts and bytes have a 32-bit length in front; a date is a 16-bit year and five
// bytes.

enum class RCP_RequestType : uint8_t {
  acquire = 1,
  release,
  queryFile,
  putBlock,
  getBlock,
  commence,
  status,
  stop,
  extraOutput,
};

// Files travel in blocks of this size, the last one shorter.
constexpr uint32_t kRCP_BlockSize = 260240;

// Who asks. The slave keeps the first text as long as this master holds it, and names the job's folder for
// the second one.
struct RCP_Sender {
  uint32_t address = 0;
  std::string firstText, jobName;
};

// ---- The bodies of requests ----

struct RCP_QueryFile {
  std::string name;
  uint32_t type = 0, size = 0;
  Zavuv::FS_DateTime date = {};
};

struct RCP_PutBlock {
  std::string name;
  uint32_t type = 0;
  Zavuv::FS_DateTime date = {};
  uint32_t index = 0, blockSize = kRCP_BlockSize;
  Bytes data = {};  // of the message that it was read from
};

struct RCP_GetBlock {
  std::string name;
  uint32_t type = 0;
  uint32_t index = 0, blockSize = kRCP_BlockSize;
};

struct RCP_ExtraOutput {
  uint32_t file = 0;  // counted from 0, until a file has no name
  uint32_t index = 0, blockSize = kRCP_BlockSize;
};

void RCP_WriteRequestHeader(ByteWriter& out, const RCP_Sender& sender);
void RCP_WriteAcquire(ByteWriter& out, const RCP_Sender& sender);
void RCP_WriteRelease(ByteWriter& out, const RCP_Sender& sender);
void RCP_WriteQueryFile(ByteWriter& out, const RCP_Sender& sender, const RCP_QueryFile& body);
void RCP_WritePutBlock(ByteWriter& out, const RCP_Sender& sender, const RCP_PutBlock& body);
void RCP_WriteGetBlock(ByteWriter& out, const RCP_Sender& sender, const RCP_GetBlock& body);
void RCP_WriteCommence(ByteWriter& out, const RCP_Sender& sender);
void RCP_WriteStatus(ByteWriter& out, const RCP_Sender& sender);
void RCP_WriteExtraOutput(ByteWriter& out, const RCP_Sender& sender, const RCP_ExtraOutput& body);

// They read on where the last one ended, and throw RCP_BadRequestX. A body begins with the type, which must
// be its own.
RCP_Sender RCP_ReadRequestHeader(ByteReader& in);
void RCP_ReadBody(ByteReader& in, RCP_QueryFile& body);
void RCP_ReadBody(ByteReader& in, RCP_PutBlock& body);
void RCP_ReadBody(ByteReader& in, RCP_GetBlock& body);
void RCP_ReadBody(ByteReader& in, RCP_ExtraOutput& body);

// Of a whole request. Types that don't exist are answered too.
RCP_RequestType RCP_ParseRequest(Bytes request, RCP_Sender& sender);

// ---- The data of results ----

struct RCP_FileState {
  bool isCurrent = false;  // the slave has the file with this size and date
};

struct RCP_Block {
  Bytes data;
};

struct RCP_RenderState {
  bool isRunning = false;
  uint16_t progress = 0;  // 1000 when the render is done, else 0
};

struct RCP_ExtraOutputBlock {
  std::string name;  // empty: there is no such file
  uint32_t size = 0, type = 0;
  Bytes data;
};

struct RCP_Holder {
  uint32_t address = 0;
  std::string jobName;
};

void RCP_WriteResultHeader(ByteWriter& out, uint16_t code);
void RCP_WriteData(ByteWriter& out, const RCP_FileState& data);
void RCP_WriteData(ByteWriter& out, const RCP_Block& data);
void RCP_WriteData(ByteWriter& out, const RCP_RenderState& data);
void RCP_WriteData(ByteWriter& out, const RCP_ExtraOutputBlock& data);
void RCP_WriteData(ByteWriter& out, const RCP_Holder& data);

// The data of a successful result. Else it throws RCP_BadResponseX, or the exception that its code stands
// for.
ByteReader RCP_CheckResult(Bytes response);
void RCP_ReadData(ByteReader& in, RCP_FileState& data);  // they throw RCP_BadResponseX
void RCP_ReadData(ByteReader& in, RCP_Block& data);
void RCP_ReadData(ByteReader& in, RCP_RenderState& data);
void RCP_ReadData(ByteReader& in, RCP_ExtraOutputBlock& data);
