#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "common/byte_reader.h"
#include "slave/protocol/net_socket.h"

// How a question travels from a master to a slave, and its answer back: a payload behind 32 bytes. They hold
// what it is (8 bytes), a version, the client, a number of the question that the answer repeats, the
// payload's Adler-32 checksum, its length (32 bits each), and 7 bytes that say nothing.

ZAVUV_EXCEPTION(RTP_ExceptionX, Zavuv::Env_ExceptionX);
ZAVUV_EXCEPTION(RTP_CantConnectX, RTP_ExceptionX);
ZAVUV_EXCEPTION(RTP_RetryLimitX, RTP_ExceptionX);
ZAVUV_EXCEPTION(RTP_TimeOutX, RTP_ExceptionX);
ZAVUV_EXCEPTION(RTP_RequestX, RTP_ExceptionX);   // no request can be as long as this one says
ZAVUV_EXCEPTION(RTP_ResponseX, RTP_ExceptionX);  // not an answer to what was asked

constexpr uint32_t kRTP_LargestPayload = 16 << 20;

uint32_t RTP_Adler32(Bytes bytes);
std::string RTP_BuildRequest(uint32_t client, uint32_t sequence, Bytes payload);
std::string RTP_BuildResponse(uint32_t client, uint32_t sequence, Bytes payload);

class RTP_Request {
 public:
  RTP_Request(uint32_t client, uint32_t sequence, std::vector<uint8_t> payload)
      : client(client), sequence(sequence), payload(std::move(payload)) {}

  uint32_t GetClientId() const { return client; }
  uint32_t GetSequence() const { return sequence; }
  Bytes GetData() const { return payload; }

 private:
  uint32_t client, sequence;
  std::vector<uint8_t> payload;
};

// The slave's end of a connection. Masters expect no answer to what is damaged, and ask again. A client that
// it doesn't know gets little room for a request that has begun, and not for ever.
class RTP_Server {
 public:
  explicit RTP_Server(
      std::unique_ptr<Net_Socket> connection, std::function<bool()> knowsClient = [] { return true; })
      : socket(std::move(connection)), knowsClient(std::move(knowsClient)) {}

  RTP_Request ReadRequest();  // waits for one; throws when the connection ends
  void SendResponse(const RTP_Request& request, Bytes payload);

  void Abort() { socket->Abort(); }  // from any thread: ends a wait with Net_AbortedX

 private:
  const std::unique_ptr<Net_Socket> socket;
  const std::function<bool()> knowsClient;
};

// The master's end. It connects when it has something to ask, and again after a failure.
class RTP_Client {
 public:
  explicit RTP_Client(const Net_Address& server);
  ~RTP_Client();

  bool IsConnected() const { return socket.GetState() == Net_Socket::kConnected; }
  void Connect();  // throws RTP_CantConnectX

  std::vector<uint8_t> Exchange(Bytes payload);  // the answer

  // An exchange ends after this time or so many attempts, whichever comes first.
  void SetTimeOut(uint32_t seconds) { timeOut = seconds; }
  uint32_t GetTimeOut() const { return timeOut; }
  void SetRetryLimit(uint32_t attempts) { retryLimit = attempts; }
  uint32_t GetRetryLimit() const { return retryLimit; }

  void Abort() { socket.Abort(); }  // from any thread: ends an exchange with Net_AbortedX

 private:
  std::vector<uint8_t> Ask(Bytes payload);
  void Disconnect();

  const Net_Address server;
  const uint32_t client;  // no other one of this process has the number
  Net_Socket socket;
  uint32_t nextSequence = 1;
  uint32_t timeOut = 300;
  uint32_t retryLimit = 3;
};

void RTP_StartUp();
void RTP_ShutDown();
