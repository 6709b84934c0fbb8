#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <string>

#include "pellix/link/host_names.h"
#include "platform/sockets.h"

// Connections between a master and a slave.

class Net_Address {
 public:
  Net_Address() = default;
  Net_Address(uint32_t host, uint16_t port) : place{host, port} {}
  Net_Address(const std::string& host, uint16_t port) : Net_Address(Net_NameToAddress(host), port) {}

  void SetHost(uint32_t host) { place.address = host; }
  void SetHost(const std::string& host) { place.address = Net_NameToAddress(host); }
  uint32_t GetHost() const { return place.address; }
  void SetPort(uint16_t port) { place.port = port; }
  uint16_t GetPort() const { return place.port; }

  const platform::NetworkPlace& GetPlace() const { return place; }

 private:
  platform::NetworkPlace place;
};

// The system's socket with the waiting that it takes to move all bytes. Whoever must wait beyond the deadline
// gets Net_TimeOutX.
class Net_SocketImp {
 public:
  void Create();
  void Listen(const Net_Address& address);
  void Connect(const Net_Address& address);
  void Close() { socket.Close(); }
  void Shutdown() { socket.EndSending(); }
  void Send(const void* bytes, size_t count);
  void Receive(void* bytes, size_t count);
  std::unique_ptr<Net_SocketImp> Accept(Net_Address& peer);  // null when aborted

  void Abort() { socket.Wake(); }
  void SetDeadline(double time) { deadline = time; }

 private:
  void WaitFor(platform::Socket::Awaited awaited);

  platform::Socket socket;
  double deadline = std::numeric_limits<double>::infinity();
};

// Used by one thread at a time, but for Abort(). A call that the state does not allow throws Net_BadStateX
// and changes nothing; failures of the system are a Net_ExceptionX.
class Net_Socket {
 public:
  enum State : uint32_t { kClosed, kCreated, kListening, kAccepting, kConnected, kAccepted };

  Net_Socket() : imp(std::make_unique<Net_SocketImp>()) {}
  explicit Net_Socket(std::unique_ptr<Net_SocketImp> accepted) : imp(std::move(accepted)), state(kAccepted) {}

  State GetState() const { return state; }
  void SetDeadline(double time) { imp->SetDeadline(time); }  // in platform::SteadySeconds()

  // Ends the wait of another thread, or the next one. Accept() then answers null, the others throw
  // Net_AbortedX.
  void Abort() { imp->Abort(); }

  void Create();
  void Listen(const Net_Address& address);  // on every interface of this machine
  void Close();
  void Connect(const Net_Address& address);
  void Shutdown();    // of sending
  void Disconnect();  // afterwards it can connect again
  void Send(const void* bytes, size_t count);
  void Receive(void* bytes, size_t count);  // exactly so many
  std::unique_ptr<Net_Socket> Accept(Net_Address& peer);

 private:
  void Demand(bool isAllowed) const;
  void LeaveConnection() { state = state == kConnected ? kCreated : kListening; }
  template <class Move>
  void MoveBytes(Move move);

  std::unique_ptr<Net_SocketImp> imp;
  State state = kClosed;
};

// For whoever uses sockets; each start wants its end.
void Net_StartUp();
void Net_ShutDown();
