#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

struct NetworkPlace {
  uint32_t address = 0;  // IPv4, the first number in the highest byte
  uint16_t port = 0;
};

// One end of a TCP connection, or a listener for them. Programs that are started inherit none. Nothing here
// waits but Wait().
class Socket {
 public:
  Socket();
  ~Socket();
  Socket(const Socket&) = delete;

  bool Open();  // a fresh one, in the place of the last
  void Close();

  enum class Result {
    done,
    mustWait,  // for bytes or room: try again then
    closed,    // by the other side
    inUse,     // the port, by somebody else
    failed,
  };
  Result Listen(uint16_t port);  // on every interface
  Result Accept(Socket& connection, NetworkPlace& peer);
  Result Connect(const NetworkPlace& peer);

  // They move what they can, and say how much.
  Result Send(const void* bytes, size_t& count);
  Result Receive(void* bytes, size_t& count);
  void EndSending();

  enum class Awaited { bytes, room };  // a connection to accept counts as bytes, one that is made as room
  enum class Waited { ready, woken, timeIsOver };
  Waited Wait(Awaited awaited, double until);  // in SteadySeconds()
  void Wake();                                 // from any thread: ends a wait, the next one if there is none

 private:
  static constexpr int kNone = -1;

  int socket = kNone;
  const int waker;
};

}  // namespace platform
