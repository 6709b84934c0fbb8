#include "tests/slave/master/stand_in_slave.h"

#include <algorithm>

StandInSlave::StandInSlave(Renderer renderer, Meddler meddler)
    : renderer(std::move(renderer)), meddler(std::move(meddler)) {
  thread = std::thread([this] {
    Net_Address peer;
    while (auto socket = listener.socket.Accept(peer)) {
      RTP_Server connection(std::move(socket));
      try {
        Serve(connection);
      } catch (const Zavuv::Env_ExceptionX&) {  // the connection ends
      }
    }
  });
}

StandInSlave::~StandInSlave() {
  listener.socket.Abort();
  thread.join();
}

void StandInSlave::Serve(RTP_Server& connection) {
  for (;;) {
    const RTP_Request request = connection.ReadRequest();
    connection.SendResponse(request, BytesOf(Answer(request)));
  }
}

std::string StandInSlave::Answer(const RTP_Request& request) {
  RCP_Sender sender;
  const RCP_RequestType type = RCP_ParseRequest(request.GetData(), sender);
  ByteReader body(request.GetData());
  RCP_ReadRequestHeader(body);
  ByteWriter data, result;
  RCP_WriteResultHeader(result, Answer(type, body, data));
  result.AddText(data.Content());
  std::string bytes = result.Content();
  if (meddler) meddler(type, bytes);
  ++requests[type];
  return bytes;
}

static Bytes BlockOf(const std::string& file, uint32_t index, uint32_t blockSize) {
  const Bytes rest = BytesOf(file).subspan(std::min<size_t>(size_t(index) * blockSize, file.size()));
  return rest.first(std::min<size_t>(blockSize, rest.size()));
}

uint16_t StandInSlave::Answer(RCP_RequestType type, ByteReader& in, ByteWriter& data) {
  switch (type) {
    case RCP_RequestType::queryFile: {
      RCP_QueryFile body;
      RCP_ReadBody(in, body);
      const bool isThere = files.contains(body.name);
      RCP_WriteData(data, RCP_FileState{isThere && files[body.name].size() == body.size &&
                                        dates[body.name] == body.date});
      return kRCP_Success;
    }
    case RCP_RequestType::putBlock: {
      RCP_PutBlock body;
      RCP_ReadBody(in, body);
      if (body.index == 0) files[body.name].clear();
      files[body.name].append(body.data.begin(), body.data.end());
      dates[body.name] = body.date;
      return kRCP_Success;
    }
    case RCP_RequestType::getBlock: {
      RCP_GetBlock body;
      RCP_ReadBody(in, body);
      if (!files.contains(body.name)) return kRCP_NotFound;
      RCP_WriteData(data, RCP_Block{BlockOf(files[body.name], body.index, body.blockSize)});
      return kRCP_Success;
    }
    case RCP_RequestType::commence:
      extraOutputs.clear();
      outcome = renderer(files, extraOutputs);
      return kRCP_Success;
    case RCP_RequestType::status:
      RCP_WriteData(data, RCP_RenderState{.progress = uint16_t(outcome == 0 ? 1000 : 0)});
      return outcome;
    case RCP_RequestType::extraOutput: {
      RCP_ExtraOutput body;
      RCP_ReadBody(in, body);
      if (body.file >= extraOutputs.size()) {
        RCP_WriteData(data, RCP_ExtraOutputBlock{});
        return kRCP_Success;
      }
      const auto& [name, file] = *std::next(extraOutputs.begin(), body.file);
      RCP_WriteData(data, RCP_ExtraOutputBlock{.name = name,
                                               .size = uint32_t(file.size()),
                                               .type = 0,
                                               .data = BlockOf(file, body.index, body.blockSize)});
      return kRCP_Success;
    }
    default:
      return kRCP_Success;
  }
}
