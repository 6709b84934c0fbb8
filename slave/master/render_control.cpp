#include "slave/master/render_control.h"

#include <algorithm>

#include "slave/folders/folder_tools.h"
#include "slave/master/job_ticket.h"
#include "zavuv/file_stream.h"
#include "zavuv/folder_walks.h"

using namespace Zavuv;

RCP_RenderControl::RCP_RenderControl(const Net_Address& slave) : client(slave) {
  sender.address = Net_GetLocalAddress();
}

// ---- Requests ----

template <class... Body>
ByteReader RCP_RenderControl::Ask(void (*write)(ByteWriter&, const RCP_Sender&, const Body&...),
                                  const Body&... body) {
  request.Clear();
  write(request, sender, body...);
  answer = client.Exchange(BytesOf(request.Content()));
  return RCP_CheckResult(answer);
}

template <class Data, class... Question>
Data RCP_RenderControl::Fetch(const Question&... question) {
  ByteReader in = Ask(question...);
  Data data;
  RCP_ReadData(in, data);
  return data;
}

void RCP_RenderControl::Acquire(const std::string& firstText, const std::string& jobName) {
  sender.firstText = firstText;
  sender.jobName = jobName;
  Ask(RCP_WriteAcquire);
}

void RCP_RenderControl::Release() {
  Ask(RCP_WriteRelease);
  sender.firstText.clear();
  sender.jobName.clear();
}

void RCP_RenderControl::Commence() { Ask(RCP_WriteCommence); }
RCP_RenderState RCP_RenderControl::GetStatus() { return Fetch<RCP_RenderState>(RCP_WriteStatus); }

// ---- Files to the slave ----

void RCP_RenderControl::SendFile(const FS_Path& file, const std::string& nameThere) {
  const uint64_t size = FS_GetFileSize(file);
  const uint32_t type = file.GetFileType();
  FS_DateTime date;
  FS_GetFileDate(file, date);
  const RCP_QueryFile query = {.name = nameThere, .type = type, .size = uint32_t(size), .date = date};
  if (Fetch<RCP_FileState>(RCP_WriteQueryFile, query).isCurrent) return;

  Strm_FileStream stream(file, Strm_Mode::read, false);
  const std::string name(file.GetLastName());
  std::vector<uint8_t> block(kRCP_BlockSize);
  RCP_PutBlock put = {.name = nameThere, .type = type, .date = date, .data = {}};
  ReportProgress(name, true, 0, size);
  for (uint64_t done = 0; done < size; ++put.index) {
    block.resize(std::min<uint64_t>(kRCP_BlockSize, size - done));
    stream.Read(block.data(), block.size());
    put.data = block;
    Ask(RCP_WritePutBlock, put);
    done += block.size();
    ReportProgress(name, true, done, size);
  }
}

// ---- Files from the slave ----

void RCP_RenderControl::GetFile(const FS_Path& file, const std::string& nameThere) {
  Strm_FileStream stream(file, Strm_Mode::write, false);
  RCP_GetBlock get = {.name = nameThere, .type = file.GetFileType()};
  for (bool isLast = false; !isLast; ++get.index) {
    const Bytes data = Fetch<RCP_Block>(RCP_WriteGetBlock, get).data;
    if (data.size() > kRCP_BlockSize) throw RCP_BadResponseX();
    stream.Write(data.data(), data.size());
    ReportProgress(std::string(file.GetLastName()), false, stream.GetPosition(), 0);
    isLast = data.size() < kRCP_BlockSize;
  }
  GetExtraOutputs(file);
}

// A cut file would pass for a whole one.
void RCP_RenderControl::GetExtraOutput(uint32_t number, const RCP_ExtraOutputBlock& firstBlock,
                                       const FS_Path& file) {
  Strm_FileStream stream(file, Strm_Mode::write, false);
  const uint64_t size = firstBlock.size;
  Bytes data = firstBlock.data;
  for (RCP_ExtraOutput get = {.file = number};;) {
    if (data.size() != std::min<uint64_t>(kRCP_BlockSize, size - stream.GetPosition())) {
      throw RCP_BadResponseX();
    }
    stream.Write(data.data(), data.size());
    ReportProgress(std::string(file.GetLastName()), false, stream.GetPosition(), 0);
    if (stream.GetPosition() == size) return;
    ++get.index;
    data = Fetch<RCP_ExtraOutputBlock>(RCP_WriteExtraOutput, get).data;
  }
}

void RCP_RenderControl::GetExtraOutputs(const FS_Path& picture) {
  FS_Path folder = picture;
  folder.RemoveLastName();
  folder = folder / "ExtraOut";
  std::string suffix;
  for (uint32_t number = 0;; ++number) {
    const auto block = Fetch<RCP_ExtraOutputBlock>(RCP_WriteExtraOutput, RCP_ExtraOutput{.file = number});
    if (block.name.empty() || block.data.empty()) return;
    if (!IsPlainFileName(block.name)) throw RCP_BadFileNameX();
    if (number == 0) {
      if (Jf_GetNumberExtraOutputs(sender.firstText)) {
        TarvUtils_II::AppendFrameSuffix(picture.GetLastName(), suffix);
      }
      FS_CreateDirectoryPath(folder);
    }
    std::string name = block.name;
    TarvUtils_II::InsertSuffix(name, suffix);
    FS_Path file = folder / name;
    file.SetFileType(block.type);
    GetExtraOutput(number, block, file);
  }
}
