#include "slave/protocol/net_socket.h"

#include "zavuv/startup.h"

using platform::Socket;

// ---- The waiting ----

void Net_SocketImp::WaitFor(Socket::Awaited awaited) {
  switch (socket.Wait(awaited, deadline)) {
    case Socket::Waited::ready:
      return;
    case Socket::Waited::woken:
      throw Net_AbortedX();
    case Socket::Waited::timeIsOver:
      throw Net_TimeOutX();
  }
}

static void Check(Socket::Result result) {
  if (result == Socket::Result::inUse) throw Net_BindAddressUnavailableX();
  if (result == Socket::Result::closed) throw Net_DisconnectedX();
  if (result == Socket::Result::failed) throw Net_ExceptionX();
}

void Net_SocketImp::Create() {
  if (!socket.Open()) throw Net_ExceptionX();
}

void Net_SocketImp::Listen(const Net_Address& address) {
  Create();
  Check(socket.Listen(address.GetPort()));
}

// A socket connects once only.
void Net_SocketImp::Connect(const Net_Address& address) {
  Create();
  for (;;) {
    const Socket::Result result = socket.Connect(address.GetPlace());
    if (result == Socket::Result::done) return;
    if (result != Socket::Result::mustWait) throw Net_ExceptionX();
    WaitFor(Socket::Awaited::room);
  }
}

void Net_SocketImp::Send(const void* bytes, size_t count) {
  for (auto* next = static_cast<const uint8_t*>(bytes); count > 0;) {
    size_t sent = count;
    const Socket::Result result = socket.Send(next, sent);
    Check(result);
    if (result == Socket::Result::mustWait) WaitFor(Socket::Awaited::room);
    next += sent;
    count -= sent;
  }
}

void Net_SocketImp::Receive(void* bytes, size_t count) {
  for (auto* next = static_cast<uint8_t*>(bytes); count > 0;) {
    size_t received = count;
    const Socket::Result result = socket.Receive(next, received);
    Check(result);
    if (result == Socket::Result::mustWait) WaitFor(Socket::Awaited::bytes);
    next += received;
    count -= received;
  }
}

std::unique_ptr<Net_SocketImp> Net_SocketImp::Accept(Net_Address& peer) try {
  auto connection = std::make_unique<Net_SocketImp>();
  for (;;) {
    WaitFor(Socket::Awaited::bytes);
    platform::NetworkPlace place;
    const Socket::Result result = socket.Accept(connection->socket, place);
    if (result == Socket::Result::failed) throw Net_InitX();
    if (result != Socket::Result::done) continue;
    peer = {place.address, place.port};
    return connection;
  }
} catch (const Net_AbortedX&) {
  return nullptr;
}

// ---- The states ----

void Net_Socket::Demand(bool isAllowed) const {
  if (!isAllowed) throw Net_BadStateX();
}

void Net_Socket::Create() {
  Demand(state == kClosed);
  imp->Create();
  state = kCreated;
}

void Net_Socket::Listen(const Net_Address& address) {
  Demand(state == kClosed);
  imp->Listen(address);
  state = kListening;
}

void Net_Socket::Close() {
  Demand(state == kCreated || state == kListening);
  imp->Close();
  state = kClosed;
}

void Net_Socket::Connect(const Net_Address& address) {
  Demand(state == kCreated);
  imp->Connect(address);
  state = kConnected;
}

void Net_Socket::Shutdown() {
  Demand(state == kConnected || state == kAccepted);
  imp->Shutdown();
  LeaveConnection();
}

void Net_Socket::Disconnect() {
  Demand(state == kConnected || state == kAccepted);
  imp->Close();
  LeaveConnection();
}

template <class Move>
void Net_Socket::MoveBytes(Move move) {
  Demand(state == kConnected || state == kAccepted);
  try {
    move();
  } catch (const Net_DisconnectedX&) {
    LeaveConnection();
    throw;
  }
}

void Net_Socket::Send(const void* bytes, size_t count) {
  MoveBytes([&] { imp->Send(bytes, count); });
}

void Net_Socket::Receive(void* bytes, size_t count) {
  MoveBytes([&] { imp->Receive(bytes, count); });
}

std::unique_ptr<Net_Socket> Net_Socket::Accept(Net_Address& peer) {
  Demand(state == kListening);
  state = kAccepting;
  std::unique_ptr<Net_SocketImp> accepted;
  try {
    accepted = imp->Accept(peer);
  } catch (...) {
    state = kListening;
    throw;
  }
  state = kListening;
  return accepted ? std::make_unique<Net_Socket>(std::move(accepted)) : nullptr;
}

// ---- Start and end ----

void Net_StartUp() { Zavuv::Env_Startup(); }
void Net_ShutDown() { Zavuv::Env_Shutdown(); }
