#include "platform/local_messages.h"

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <optional>

#include "platform/files.h"

namespace platform {

static constexpr int kNoSocket = -1;
static constexpr size_t kLongestText = 65536;

// ---- Sockets ----

namespace {

struct Address {
  sockaddr_un name{.sun_family = AF_UNIX, .sun_path = {}};
  const sockaddr* Get() const { return reinterpret_cast<const sockaddr*>(&name); }
};

class Connection {
 public:
  explicit Connection(int socket) : socket(socket) {
    const timeval patience{.tv_sec = 5, .tv_usec = 0};
    setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    setsockopt(socket, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
  }
  ~Connection() { close(socket); }
  Connection(const Connection&) = delete;

  bool IsOfThisUser() const {
    ucred peer = {};
    socklen_t size = sizeof peer;
    return getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
  }

  bool Send(std::string_view text) const {
    while (!text.empty()) {
      const ssize_t sent = TEMP_FAILURE_RETRY(send(socket, text.data(), text.size(), MSG_NOSIGNAL));
      if (sent <= 0) return false;
      text.remove_prefix(size_t(sent));
    }
    return shutdown(socket, SHUT_WR) == 0;
  }

  // All that the other side sends.
  std::optional<std::string> Receive() const {
    std::string text;
    char part[4096];
    while (text.size() <= kLongestText) {
      const ssize_t count = TEMP_FAILURE_RETRY(recv(socket, part, sizeof part, 0));
      if (count == 0) return text;
      if (count < 0) return std::nullopt;
      text.append(part, size_t(count));
    }
    return std::nullopt;
  }

 private:
  const int socket;
};

}  // namespace

static std::optional<Address> AddressOf(const std::string& path) {
  Address address;
  if (path.empty() || path.size() >= sizeof address.name.sun_path) return std::nullopt;
  path.copy(address.name.sun_path, path.size());
  return address;
}

static int OpenSocket() { return socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0); }

static int OpenListeningSocket(const std::string& path) {
  const std::optional<Address> address = AddressOf(path);
  const int opened = address ? OpenSocket() : kNoSocket;
  if (opened == kNoSocket) return kNoSocket;
  unlink(path.c_str());  // of a program that crashed
  const bool listens = fchmod(opened, 0600) == 0 && bind(opened, address->Get(), sizeof address->name) == 0 &&
                       listen(opened, 16) == 0;
  if (listens) return opened;
  close(opened);
  return kNoSocket;
}

// ---- Listening ----

static constexpr std::string_view kTaken = "taken";

LocalListener::LocalListener(const std::string& path, std::function<void(std::string)> receive)
    : path(path),
      receive(std::move(receive)),
      lock(path.empty() ? kNoFile : OpenFile((path + ".lock").c_str(), FileAccess::keepReadWrite)),
      socket(lock == kNoFile ? kNoSocket : OpenListeningSocket(path)) {
  if (socket != kNoSocket) thread = std::thread([this] { Listen(); });
}

LocalListener::~LocalListener() {
  if (IsListening()) {
    shutdown(socket, SHUT_RDWR);
    thread.join();
    close(socket);
    unlink(path.c_str());
  }
  if (lock != kNoFile) CloseFile(lock);
}

void LocalListener::Listen() const {
  for (;;) {
    const int accepted = TEMP_FAILURE_RETRY(accept4(socket, nullptr, nullptr, SOCK_CLOEXEC));
    if (accepted < 0) return;
    const Connection connection(accepted);
    if (!connection.IsOfThisUser()) continue;
    if (std::optional<std::string> text = connection.Receive()) {
      receive(std::move(*text));
      connection.Send(kTaken);
    }
  }
}

bool SendLocalText(const std::string& path, std::string_view text) {
  const std::optional<Address> address = AddressOf(path);
  const int opened = address ? OpenSocket() : kNoSocket;
  if (opened == kNoSocket) return false;
  const Connection connection(opened);
  return connect(opened, address->Get(), sizeof address->name) == 0 && connection.IsOfThisUser() &&
         connection.Send(text) && connection.Receive() == kTaken;
}

}  // namespace platform
