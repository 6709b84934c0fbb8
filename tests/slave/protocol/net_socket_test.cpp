#include "slave/protocol/net_socket.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>

#include "platform/system.h"
#include "tests/slave/protocol/local_listener.h"

namespace {

constexpr uint32_t kHere = 0x7F000001;

TEST(NetSocket, MovesAllBytesHoweverTheyArrive) {
  LocalListener listener;
  std::string bytes(5'000'000, 0);
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = char(i * 7919 >> 8);
  std::thread client([&] {
    Net_Socket socket;
    socket.Create();
    socket.Connect(listener.Address());
    for (size_t i = 0; i < bytes.size(); i += 1'000'000) socket.Send(&bytes[i], 1'000'000);
    char last;
    socket.Receive(&last, 1);
    EXPECT_EQ(last, 'x');
    socket.Disconnect();
  });
  Net_Address peer;
  const auto accepted = listener.socket.Accept(peer);
  ASSERT_TRUE(accepted);
  EXPECT_EQ(peer.GetHost(), kHere);
  std::string received(bytes.size(), 0);
  accepted->Receive(received.data(), 3);
  accepted->Receive(received.data() + 3, received.size() - 3);
  EXPECT_TRUE(received == bytes);
  accepted->Send("x", 1);
  EXPECT_THROW(accepted->Receive(received.data(), 1), Net_DisconnectedX);
  EXPECT_EQ(accepted->GetState(), Net_Socket::kListening);
  client.join();
}

TEST(NetSocket, RefusesWhatItsStateDoesNotAllow) {
  LocalListener listener;
  EXPECT_THROW(listener.socket.Listen({kHere, 0}), Net_BadStateX);
  EXPECT_THROW(Net_Socket().Connect(listener.Address()), Net_BadStateX);
  EXPECT_THROW(Net_Socket().Send("x", 1), Net_BadStateX);
  Net_Socket second;
  EXPECT_THROW(second.Listen(listener.Address()), Net_BindAddressUnavailableX);
  EXPECT_EQ(second.GetState(), Net_Socket::kClosed);
}

// One that was refused, or has ended, connects again.
TEST(NetSocket, ConnectsAnew) {
  Net_Socket socket;
  socket.Create();
  Net_Address address;
  {
    LocalListener listener;
    address = listener.Address();
    socket.Connect(address);
    socket.Shutdown();
    EXPECT_EQ(socket.GetState(), Net_Socket::kCreated);
    socket.Connect(address);
    socket.Disconnect();
  }
  EXPECT_THROW(socket.Connect(address), Net_ExceptionX);
  EXPECT_EQ(socket.GetState(), Net_Socket::kCreated);
  const LocalListener again(address.GetPort());  // at once, though connections to it were just closed
  socket.Connect(address);
}

TEST(NetSocket, WaitsEndWhenOthersSaySoOrTheirTimeIsOver) {
  LocalListener listener;
  Net_Address peer;
  for (int i = 0; i < 2; ++i) {
    std::thread aborter([&] { listener.socket.Abort(); });
    EXPECT_FALSE(listener.socket.Accept(peer));
    aborter.join();
  }

  Net_Socket client;
  client.Create();
  client.Connect(listener.Address());
  char byte;
  client.SetDeadline(platform::SteadySeconds() + 0.05);
  EXPECT_THROW(client.Receive(&byte, 1), Net_TimeOutX);
  EXPECT_EQ(client.GetState(), Net_Socket::kConnected);
  client.SetDeadline(platform::SteadySeconds() + 100);
  client.Abort();
  EXPECT_THROW(client.Receive(&byte, 1), Net_AbortedX);
  client.Receive(&byte, 0);
}

}  // namespace
