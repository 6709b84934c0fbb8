#include "slave/server/file_requests.h"

#include <algorithm>
#include <vector>

#include "slave/folders/folder_tools.h"
#include "slave/protocol/rtp.h"
#include "slave/server/job_folder.h"
#include "zavuv/file_stream.h"
#include "zavuv/file_types.h"
#include "zavuv/threads.h"

using namespace Zavuv;

// Several connections of a master may ask for the same file, which is locked while it is open.
static Thds_Mutex files;

template <class Body>
static Body ReadBody(const RCP_Question& question) {
  ByteReader in(question.request);
  RCP_ReadRequestHeader(in);
  Body body;
  RCP_ReadBody(in, body);
  return body;
}

// ---- Which file ----

// The extension of the name tells more than a master, who may not know it.
static uint32_t RCP_TypeForName(const FS_Path& file, uint32_t type) {
  const uint32_t impliedType = file.GetImpliedFileType();
  return impliedType != 0 ? impliedType : type;
}

static FS_Path JobFile(const RCP_Holder& holder, const std::string& name, uint32_t type) {
  if (!IsPlainFileName(name)) throw RCP_BadFileNameX();
  FS_Path file = RCP_GetJobFolder(holder) / name;
  file.SetFileType(RCP_TypeForName(file, type));
  return file;
}

void RCP_HandleQueryFile(const RCP_Question& question, RCP_Reply& reply) {
  const RCP_Holder holder = RCP_DemandMaster(question.caller);
  const auto body = ReadBody<RCP_QueryFile>(question);
  const FS_Path file = JobFile(holder, body.name, body.type);
  RCP_FileState state;
  if (FS_FileExists(file) && uint32_t(FS_GetFileSize(file)) == body.size) {
    FS_DateTime date;
    FS_GetFileDate(file, date);
    state.isCurrent = date == body.date;
  }
  RCP_WriteData(reply.data, state);
}

// ---- Blocks ----

// An answer must have room for one.
static uint64_t StartOfBlock(uint32_t index, uint32_t blockSize) {
  constexpr uint32_t kMostBytes = kRTP_LargestPayload - 1024;
  if (blockSize > kMostBytes) throw RCP_BadRequestX();
  return uint64_t(index) * blockSize;
}

static void ShowTransfer(RCP_Reply& reply, const char* verb, const std::string& name, uint32_t index) {
  reply.status = verb + (" file " + name) + ", block " + std::to_string(index);
}

void RCP_HandlePutBlock(const RCP_Question& question, RCP_Reply& reply) {
  const RCP_Holder holder = RCP_DemandMaster(question.caller);
  const auto body = ReadBody<RCP_PutBlock>(question);
  const uint64_t start = StartOfBlock(body.index, body.blockSize);
  const FS_Path file = JobFile(holder, body.name, body.type);
  ShowTransfer(reply, "Receiving", body.name, body.index);
  if (body.data.empty()) return;

  const Thds_Lock lock(files);
  if (body.index == 0 && FS_FileExists(file)) FS_DeleteFile(file);
  {
    Strm_FileStream stream(file, Strm_Mode::readWrite, false);
    stream.SetPosition(start);
    stream.Write(body.data.data(), body.data.size());
  }
  if (body.data.size() < body.blockSize) FS_SetFileDate(file, body.date);
}

static std::vector<uint8_t> ReadBlock(Strm_FileStream& stream, uint32_t index, uint32_t blockSize) {
  const uint64_t start = StartOfBlock(index, blockSize), size = stream.GetSize();
  if (start > size) throw FS_EndOfDataX();
  std::vector<uint8_t> block(std::min<uint64_t>(blockSize, size - start));
  stream.SetPosition(start);
  stream.Read(block.data(), block.size());
  return block;
}

// A picture has the name that its control file gives it, and need not have the extension of its type.
void RCP_HandleGetBlock(const RCP_Question& question, RCP_Reply& reply) {
  const RCP_Holder holder = RCP_DemandMaster(question.caller);
  const auto body = ReadBody<RCP_GetBlock>(question);
  FS_Path file = JobFile(holder, body.name, body.type);
  ShowTransfer(reply, "Sending", body.name, body.index);

  const Thds_Lock lock(files);
  if (!FS_FileExists(file)) file.SetFileType(0);
  Strm_FileStream stream(file, Strm_Mode::read, false);
  RCP_WriteData(reply.data, RCP_Block{ReadBlock(stream, body.index, body.blockSize)});
}

void RCP_HandleExtraOutput(const RCP_Question& question, RCP_Reply& reply) {
  const RCP_Holder holder = RCP_DemandMaster(question.caller);
  const auto body = ReadBody<RCP_ExtraOutput>(question);
  FS_Path file;
  TarvUtils_II::FileLookupByIndex lookup(&file, body.file);
  FS_ForEachFile(RCP_GetJobFolder(holder) / "ExtraOut", lookup);
  if (!lookup.IsFound()) return RCP_WriteData(reply.data, RCP_ExtraOutputBlock{});

  const Thds_Lock lock(files);
  Strm_FileStream stream(file, Strm_Mode::read, false);
  const std::vector<uint8_t> block = ReadBlock(stream, body.index, body.blockSize);
  RCP_WriteData(reply.data, RCP_ExtraOutputBlock{.name = std::string(file.GetLastName()),
                                                 .size = uint32_t(stream.GetSize()),
                                                 .type = file.GetFileType(),
                                                 .data = block});
}
