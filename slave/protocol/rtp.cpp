#include "slave/protocol/rtp.h"

#include <algorithm>
#include <atomic>
#include <limits>
#include <string_view>

#include "common/byte_writer.h"
#include "platform/system.h"

// ---- Messages ----

static constexpr size_t kHeaderSize = 32;
static constexpr std::string_view kRequest = "RTPReqst", kResponse = "RTPRspns";

// In rows of bytes, whose columns the processor adds side by side. Sums of so many rows stay below 2^32.
uint32_t RTP_Adler32(Bytes bytes) {
  constexpr uint32_t kModulus = 65521;
  constexpr size_t kColumns = 16, kMostRows = 4096;
  uint64_t sum = 1, sumOfSums = 0;
  while (bytes.size() >= kColumns) {
    const size_t rows = std::min(bytes.size() / kColumns, kMostRows);
    uint32_t sums[kColumns] = {}, sumsOfSums[kColumns] = {};
    for (const uint8_t* row = bytes.data(); row != bytes.data() + rows * kColumns; row += kColumns) {
      for (size_t i = 0; i < kColumns; ++i) {
        sumsOfSums[i] += sums[i];
        sums[i] += row[i];
      }
    }
    sumOfSums += sum * rows * kColumns;
    for (size_t i = 0; i < kColumns; ++i) {
      sum += sums[i];
      sumOfSums += uint64_t(sumsOfSums[i]) * kColumns + uint64_t(sums[i]) * (kColumns - i);
    }
    sum %= kModulus;
    sumOfSums %= kModulus;
    bytes = bytes.subspan(rows * kColumns);
  }
  for (const uint8_t byte : bytes) sumOfSums += sum += byte;
  return uint32_t(sumOfSums % kModulus << 16 | sum % kModulus);
}

static std::string BuildMessage(std::string_view kind, uint32_t client, uint32_t sequence, Bytes payload) {
  constexpr uint8_t kVersion = 1;
  ByteWriter message;
  message.Reserve(kHeaderSize + payload.size());
  message.AddText(kind);
  message.Add(kVersion, client, sequence, RTP_Adler32(payload), uint32_t(payload.size()));
  message.AddText("1234567");
  message.AddBytes(payload);
  return std::move(message).Content();
}

std::string RTP_BuildRequest(uint32_t client, uint32_t sequence, Bytes payload) {
  return BuildMessage(kRequest, client, sequence, payload);
}

std::string RTP_BuildResponse(uint32_t client, uint32_t sequence, Bytes payload) {
  return BuildMessage(kResponse, client, sequence, payload);
}

namespace {

struct Header {
  bool isOfKind;
  uint32_t client, sequence, checksum, length;
};

}  // namespace

static Header ReceiveHeader(Net_Socket& socket, std::string_view kind) {
  uint8_t bytes[kHeaderSize];
  socket.Receive(bytes, sizeof bytes);
  ByteReader in(bytes);
  Header header;
  header.isOfKind = std::ranges::equal(in.Take(kind.size()), BytesOf(kind));
  in.Read<uint8_t>();
  for (uint32_t* field : {&header.client, &header.sequence, &header.checksum, &header.length}) {
    *field = in.Read<uint32_t>();
  }
  return header;
}

// It takes memory as it comes: to announce a long one costs nothing.
static std::vector<uint8_t> ReceivePayload(Net_Socket& socket, const Header& header) {
  constexpr size_t kFirstPart = 512 << 10;
  std::vector<uint8_t> payload;
  while (payload.size() < header.length) {
    const size_t received = payload.size();
    payload.resize(std::min<size_t>(header.length, std::max(kFirstPart, 2 * received)));
    socket.Receive(&payload[received], payload.size() - received);
  }
  return payload;
}

// ---- The slave's end ----

RTP_Request RTP_Server::ReadRequest() {
  constexpr uint32_t kStrangersPayload = 512 << 10;  // a block of a file fits in, and gets its answer
  constexpr double kStrangersTime = 60, kForever = std::numeric_limits<double>::infinity();  // seconds
  for (;;) {
    const Header header = ReceiveHeader(*socket, kRequest);
    if (!header.isOfKind || header.length == 0) continue;
    const bool isKnown = knowsClient();
    if (header.length > (isKnown ? kRTP_LargestPayload : kStrangersPayload)) throw RTP_RequestX();
    socket->SetDeadline(isKnown ? kForever : platform::SteadySeconds() + kStrangersTime);
    std::vector<uint8_t> payload = ReceivePayload(*socket, header);
    socket->SetDeadline(kForever);
    if (RTP_Adler32(payload) == header.checksum) return {header.client, header.sequence, std::move(payload)};
  }
}

void RTP_Server::SendResponse(const RTP_Request& request, Bytes payload) {
  const std::string message = RTP_BuildResponse(request.GetClientId(), request.GetSequence(), payload);
  socket->Send(message.data(), message.size());
}

// ---- The master's end ----

static uint32_t NextClientId() {
  static std::atomic<uint32_t> next = 1;
  return next++;
}

RTP_Client::RTP_Client(const Net_Address& server) : server(server), client(NextClientId()) {}

RTP_Client::~RTP_Client() {
  if (IsConnected()) socket.Shutdown();
}

void RTP_Client::Connect() try {
  if (IsConnected()) return;
  if (socket.GetState() == Net_Socket::kClosed) socket.Create();
  socket.Connect(server);
} catch (const Net_AbortedX&) {
  throw;
} catch (const Net_ExceptionX&) {
  throw RTP_CantConnectX();
}

void RTP_Client::Disconnect() {
  if (IsConnected()) socket.Disconnect();
}

// An empty answer is one whatever else its header says.
std::vector<uint8_t> RTP_Client::Ask(Bytes payload) {
  Connect();
  const uint32_t sequence = nextSequence++;
  const std::string message = RTP_BuildRequest(client, sequence, payload);
  socket.Send(message.data(), message.size());

  const Header header = ReceiveHeader(socket, kResponse);
  if (!header.isOfKind || header.length > kRTP_LargestPayload) throw RTP_ResponseX();
  std::vector<uint8_t> answer = ReceivePayload(socket, header);
  const bool fits =
      header.client == client && header.sequence == sequence && header.checksum == RTP_Adler32(answer);
  if (!fits && !answer.empty()) throw RTP_ResponseX();
  return answer;
}

std::vector<uint8_t> RTP_Client::Exchange(Bytes payload) {
  const double deadline = platform::SteadySeconds() + timeOut;
  socket.SetDeadline(deadline);
  Connect();
  for (uint32_t attempt = 1;; ++attempt) {
    try {
      return Ask(payload);
    } catch (const Net_AbortedX&) {
      Disconnect();
      throw;
    } catch (const Zavuv::Env_ExceptionX&) {
      Disconnect();  // the answer may still come, and would be taken for the next one
    }
    if (attempt >= retryLimit) throw RTP_RetryLimitX();
    if (platform::SteadySeconds() >= deadline) throw RTP_TimeOutX();
  }
}

// ---- Start and end ----

void RTP_StartUp() { Net_StartUp(); }
void RTP_ShutDown() { Net_ShutDown(); }
