#include "slave/protocol/rtp.h"

#include <gtest/gtest.h>

#include <functional>
#include <thread>

#include "tests/slave/protocol/local_listener.h"

namespace {

using namespace std::string_literals;

std::string TextOf(Bytes bytes) { return {bytes.begin(), bytes.end()}; }

// A slave that does with each connection what the test says.
class Server {
 public:
  explicit Server(std::vector<std::function<void(Net_Socket&)>> connections)
      : thread([this, connections = std::move(connections)] {
          for (const auto& serve : connections) {
            Net_Address peer;
            const auto socket = listener.socket.Accept(peer);
            try {
              serve(*socket);
            } catch (const Zavuv::Env_ExceptionX&) {  // the connection ends
            }
          }
        }) {}
  ~Server() { thread.join(); }

  Net_Address Address() const { return listener.Address(); }

 private:
  LocalListener listener;
  std::thread thread;
};

// Answers with the question, in reverse.
void Serve(Net_Socket& socket) {
  RTP_Server server(std::make_unique<Net_Socket>(std::move(socket)));
  for (;;) {
    const RTP_Request request = server.ReadRequest();
    const std::string text = TextOf(request.GetData());
    server.SendResponse(request, BytesOf(std::string(text.rbegin(), text.rend())));
  }
}

void SendRaw(Net_Socket& socket, const std::string& bytes) { socket.Send(bytes.data(), bytes.size()); }

std::string Receive(Net_Socket& socket, size_t size) {
  std::string bytes(size, 0);
  socket.Receive(bytes.data(), size);
  return bytes;
}

TEST(RTP, FramesItsMessages) {
  EXPECT_EQ(RTP_Adler32({}), 1u);
  EXPECT_EQ(RTP_Adler32(BytesOf("Wikipedia")), 0x11E60398u);
  EXPECT_EQ(RTP_Adler32(BytesOf(std::string(999'999, '\xFF'))), 0x5676E0BFu);
  EXPECT_EQ(RTP_BuildRequest(1, 2, BytesOf("Wikipedia")),
            "RTPReqst\1\0\0\0\1\0\0\0\2\x11\xE6\3\x98\0\0\0\0111234567Wikipedia"s);
}

TEST(RTP, DropsWhatIsDamaged) {
  const std::string good = RTP_BuildRequest(7, 8, BytesOf("question"));
  std::string damaged = good, foreign = good.substr(0, 32), empty = good.substr(0, 32);
  damaged.back() ^= 1;
  foreign[0] = 'X';
  empty[24] = 0;
  Server server({Serve});
  Net_Socket master;
  master.Create();
  master.Connect(server.Address());
  SendRaw(master, damaged + foreign + empty + good);
  EXPECT_EQ(Receive(master, 40), RTP_BuildResponse(7, 8, BytesOf("noitseuq")));
  SendRaw(master, good.substr(0, 21) + "\x01\0\0\1"s + good.substr(25));
  EXPECT_THROW(Receive(master, 1), Net_DisconnectedX);
}

TEST(RTP, AsksAgainOnAFreshConnection) {
  const auto answerAnotherQuestion = [](Net_Socket& socket) {
    Receive(socket, 32 + 3);
    SendRaw(socket, RTP_BuildResponse(1, 1000, BytesOf("late")));
    Receive(socket, 1);
  };
  const std::vector<std::function<void(Net_Socket&)>> connections = {
      [](Net_Socket& socket) { socket.Disconnect(); }, answerAnotherQuestion, Serve};
  {
    const Server server(connections);
    RTP_Client client(server.Address());
    EXPECT_EQ(TextOf(client.Exchange(BytesOf("abc"))), "cba");
    EXPECT_EQ(TextOf(client.Exchange(BytesOf("def"))), "fed");
  }
  const Server server({connections[0], connections[1]});
  RTP_Client client(server.Address());
  client.SetRetryLimit(2);
  EXPECT_THROW(client.Exchange(BytesOf("abc")), RTP_RetryLimitX);
}

TEST(RTP, WaitsNoLongerThanItMay) {
  Net_Address closed;
  {
    const auto keepSilent = [](Net_Socket& socket) { Receive(socket, 100); };
    const Server server({keepSilent, keepSilent});
    closed = server.Address();
    RTP_Client client(server.Address());
    client.SetTimeOut(1);
    EXPECT_THROW(client.Exchange(BytesOf("abc")), RTP_TimeOutX);
    client.SetTimeOut(100);
    std::thread aborter([&] { client.Abort(); });
    EXPECT_THROW(client.Exchange(BytesOf("abc")), Net_AbortedX);
    aborter.join();
  }
  EXPECT_THROW(RTP_Client(closed).Exchange(BytesOf("abc")), RTP_CantConnectX);
}

}  // namespace
