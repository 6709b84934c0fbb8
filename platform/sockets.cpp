#include "platform/sockets.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cmath>

#include "platform/system.h"

namespace platform {

// ---- Opening and closing ----

Socket::Socket() : waker(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {}

Socket::~Socket() {
  Close();
  close(waker);
}

bool Socket::Open() {
  Close();
  if (waker != kNone) socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
  return socket != kNone;
}

void Socket::Close() {
  if (socket != kNone) close(socket);
  socket = kNone;
}

// ---- Connections ----

static sockaddr_in SystemAddress(const NetworkPlace& place) {
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_port = htons(place.port);
  address.sin_addr.s_addr = htonl(place.address);
  return address;
}

static void SetOption(int socket, int level, int option, int value) {
  setsockopt(socket, level, option, &value, sizeof value);
}

// Questions and answers alternate: none may wait for more bytes. A peer that has vanished is noticed after a
// minute.
static void PrepareConnection(int socket) {
  SetOption(socket, IPPROTO_TCP, TCP_NODELAY, 1);
  SetOption(socket, SOL_SOCKET, SO_KEEPALIVE, 1);
  SetOption(socket, IPPROTO_TCP, TCP_KEEPIDLE, 30);
  SetOption(socket, IPPROTO_TCP, TCP_KEEPINTVL, 10);
  SetOption(socket, IPPROTO_TCP, TCP_KEEPCNT, 3);
  SetOption(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, 60000);
}

static Socket::Result ResultOfError() {
  switch (errno) {
    case EAGAIN:
    case EINPROGRESS:
    case EALREADY:
    case EINTR:
      return Socket::Result::mustWait;
    case EADDRINUSE:
      return Socket::Result::inUse;
    case ECONNRESET:
    case EPIPE:
      return Socket::Result::closed;
    default:
      return Socket::Result::failed;
  }
}

Socket::Result Socket::Listen(uint16_t port) {
  SetOption(socket, SOL_SOCKET, SO_REUSEADDR, 1);  // connections of the last listener may still be closing
  const sockaddr_in address = SystemAddress({.address = INADDR_ANY, .port = port});
  const bool listens = bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
                       listen(socket, SOMAXCONN) == 0;
  return listens ? Result::done : ResultOfError();
}

// Errors of a connection that has already gone are not the listener's.
Socket::Result Socket::Accept(Socket& connection, NetworkPlace& peer) {
  sockaddr_in address = {};
  socklen_t size = sizeof address;
  const int accepted =
      accept4(socket, reinterpret_cast<sockaddr*>(&address), &size, SOCK_CLOEXEC | SOCK_NONBLOCK);
  if (accepted == kNone) {
    const bool hasNoRoom = errno == EMFILE || errno == ENFILE || errno == ENOBUFS || errno == ENOMEM;
    return hasNoRoom || errno == EBADF || errno == EINVAL ? Result::failed : Result::mustWait;
  }
  PrepareConnection(accepted);
  connection.Close();
  connection.socket = accepted;
  peer = {.address = ntohl(address.sin_addr.s_addr), .port = ntohs(address.sin_port)};
  return Result::done;
}

Socket::Result Socket::Connect(const NetworkPlace& peer) {
  PrepareConnection(socket);
  const sockaddr_in address = SystemAddress(peer);
  const bool isConnected = connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
  return isConnected ? Result::done : ResultOfError();
}

// ---- Bytes ----

static Socket::Result ResultOfMove(ssize_t moved, size_t& count) {
  count = size_t(std::max<ssize_t>(moved, 0));
  return moved < 0 ? ResultOfError() : Socket::Result::done;
}

Socket::Result Socket::Send(const void* bytes, size_t& count) {
  return ResultOfMove(send(socket, bytes, count, MSG_NOSIGNAL), count);
}

Socket::Result Socket::Receive(void* bytes, size_t& count) {
  const bool wantsBytes = count != 0;
  const Result result = ResultOfMove(recv(socket, bytes, count, 0), count);
  return result == Result::done && wantsBytes && count == 0 ? Result::closed : result;
}

void Socket::EndSending() { shutdown(socket, SHUT_WR); }

// ---- Waiting ----

static int MillisecondsUntil(double time) {
  const double rest = std::ceil((time - SteadySeconds()) * 1000);
  return rest < INT_MAX ? int(std::max(rest, 0.0)) : -1;
}

Socket::Waited Socket::Wait(Awaited awaited, double until) {
  pollfd events[] = {{socket, short(awaited == Awaited::bytes ? POLLIN : POLLOUT), 0}, {waker, POLLIN, 0}};
  for (;;) {
    const int milliseconds = MillisecondsUntil(until);
    const int count = poll(events, std::size(events), milliseconds);
    uint64_t wakes;
    if (events[1].revents && read(waker, &wakes, sizeof wakes) == sizeof wakes) return Waited::woken;
    if (count > 0) return Waited::ready;
    if (count == 0 && milliseconds != -1) return Waited::timeIsOver;
  }
}

void Socket::Wake() {
  const uint64_t once = 1;
  [[maybe_unused]] const ssize_t written = write(waker, &once, sizeof once);  // fails when woken too often
}

}  // namespace platform
