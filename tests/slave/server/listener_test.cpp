#include "slave/server/listener.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <unistd.h>

#include <random>

#include "pellix/link/slave_preferences.h"
#include "slave/server/status_event.h"
#include "tests/slave/server/slave_folder.h"

namespace {

class Listener : public testing::Test {
 protected:
  Listener() { listener.Start(); }

  static std::unique_ptr<Net_Socket> Connect() {
    auto socket = std::make_unique<Net_Socket>();
    socket->Create();
    socket->Connect({kPeer, GetSlavePort()});
    return socket;
  }

  // Both ends are in this process, which may have no more than 1,024 files open. So this takes only one.
  static int ConnectPlainly() {
    const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
    const sockaddr_in slave = {AF_INET, htons(GetSlavePort()), {htonl(kPeer)}, {}};
    EXPECT_EQ(connect(socket, reinterpret_cast<const sockaddr*>(&slave), sizeof slave), 0);
    return socket;
  }

  // The code of the answer.
  template <class... Body>
  static uint16_t Ask(RTP_Client& client, void (*write)(ByteWriter&, const RCP_Sender&, const Body&...),
                      const Body&... body) {
    ByteWriter request;
    write(request, {kMaster, "", "Shot1"}, body...);
    const std::vector<uint8_t> answer = client.Exchange(BytesOf(request.Content()));
    EXPECT_GE(answer.size(), 11u);
    return LoadBigEndian<uint16_t>(&answer[9]);
  }

  const SlaveFolder folder;
  SlaveLinkBlock link;
  struct EventQueue : Comm_EventQueue {
    ~EventQueue() {  // after the listener: an answer arrives before its event
      for (; HasEvents(); PopFront()) delete Front();
    }
  } queue;
  Rs_Listener listener{queue, link};
};

TEST_F(Listener, TellsItsWindowWhatMastersDo) {
  RTP_Client client({kPeer, GetSlavePort()});
  Ask(client, RCP_WriteAcquire);
  Ask(client, RCP_WritePutBlock, RCP_PutBlock{.name = "%s.img", .index = 2, .data = BytesOf("x")});
  Ask(client, RCP_WriteGetBlock, RCP_GetBlock{.name = "%s.img"});
  Ask(client, RCP_WriteRelease);

  struct : Rs_SlaveEventHandler {
    void HandleSlaveStatus(const Rs_SlaveEventStatus& event) override {
      told += event.GetMaster() + '|' + event.GetJob() + '|' + event.GetStatus() + '\n';
    }
    std::string told;
  } window;
  while (queue.Size() < 4) Zavuv::Thds_Sleep(1);
  for (; queue.HasEvents(); queue.PopFront()) {
    const std::unique_ptr<Comm_Event> event(queue.Front());
    event->Dispatch(window);
  }
  EXPECT_EQ(window.told,
            "10.0.0.7|Shot1|Acquired by a master\n||Receiving file %s.img, block 2\n"
            "||Sending file %s.img, block 0\nNone|None|Released from last master\n");
}

// Whatever others send, the master that holds the slave is served.
TEST_F(Listener, BearsHostileMasters) {
  RTP_Client client({kPeer, GetSlavePort()});
  EXPECT_EQ(Ask(client, RCP_WriteAcquire), 0);
  std::mt19937 random(1);
  ByteWriter request;
  RCP_WritePutBlock(request, {kMaster, "", "Shot1"}, {.name = "a", .data = BytesOf("xyz")});
  for (int i = 0; i < 500; ++i) {
    std::string damaged = request.Content();
    for (int change = 0; change < 3; ++change) damaged[random() % damaged.size()] = char(random());
    const std::string message = RTP_BuildRequest(1, 1, BytesOf(damaged));
    const auto socket = Connect();
    socket->Send(message.data(), random() % (message.size() + 1));
  }
  std::vector<int> idle;
  for (int i = 0; i < 400; ++i) idle.push_back(ConnectPlainly());
  EXPECT_EQ(Ask(client, RCP_WriteStatus), 0);
  RTP_Client second({kPeer, GetSlavePort()});
  EXPECT_EQ(Ask(second, RCP_WriteStatus), 0);
  for (const int socket : idle) close(socket);
}

TEST_F(Listener, GivesRoomToTheMasterThatHoldsTheSlave) {
  const std::string large = RTP_BuildRequest(1, 1, BytesOf(std::string(1 << 20, 'x')));
  const auto stranger = Connect();
  const auto send = [&] {
    stranger->Send(large.data(), large.size());
    char answer;
    stranger->Receive(&answer, 1);
  };
  EXPECT_THROW(send(), Net_ExceptionX);

  RTP_Client client({kPeer, GetSlavePort()});
  const std::string block(1 << 20, 'x');
  const RCP_PutBlock put = {.name = "a", .blockSize = 1 << 20, .data = BytesOf(block)};
  EXPECT_EQ(Ask(client, RCP_WriteAcquire), 0);
  EXPECT_EQ(Ask(client, RCP_WritePutBlock, put), 0);
}

}  // namespace
