#include "slave/server/connection.h"

#include "platform/system.h"
#include "slave/server/requests.h"
#include "slave/server/status_event.h"

Rs_SlaveTransaction::Rs_SlaveTransaction(std::unique_ptr<Net_Socket> socket, uint32_t peer,
                                         Comm_EventQueue& queue, Rs_Renderer& renderer,
                                         std::function<void()> ended)
    : connection(peer),
      server(std::move(socket), [peer] { return RCP_HoldsSlave(peer); }),
      queue(queue),
      renderer(renderer),
      ended(std::move(ended)),
      lastRequestTime(platform::SteadySeconds()) {}

Rs_SlaveTransaction::~Rs_SlaveTransaction() {
  RequestTerminate();
  WaitForExit();
}

void Rs_SlaveTransaction::RequestTerminate() {
  Thds_Thread::RequestTerminate();
  server.Abort();
}

bool Rs_SlaveTransaction::AnswerRequest() {
  const RTP_Request request = server.ReadRequest();
  lastRequestTime = platform::SteadySeconds();
  RCP_Caller caller = {.sender = {}, .peer = GetPeer()};
  const RCP_RequestType type = RCP_ParseRequest(request.GetData(), caller.sender);
  const RCP_Reply reply = RCP_Dispatch({request.GetData(), type, caller}, renderer);

  ByteWriter result;
  RCP_WriteResultHeader(result, reply.code);
  result.AddText(reply.data.Content());
  server.SendResponse(request, BytesOf(result.Content()));
  if (!(reply.master + reply.job + reply.status).empty()) {
    queue.Post(new Rs_SlaveEventStatus(reply.master, reply.job, reply.status));
  }
  return !reply.endsConnection;
}

uint32_t Rs_SlaveTransaction::Run() {
  try {
    do CheckTerminate();
    while (AnswerRequest());
  } catch (...) {  // the master has gone, sends what is no request, or the slave ends
  }
  finished = true;
  ended();
  return 0;
}
