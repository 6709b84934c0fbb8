#include "slave/server/listener.h"

#include <algorithm>

#include "pellix/link/slave_preferences.h"

Rs_Listener::Rs_Listener(Comm_EventQueue& queue, SlaveLinkBlock& link) : queue(queue), renderer(link) {
  socket.Listen({0, GetSlavePort()});
}

Rs_Listener::~Rs_Listener() {
  RequestTerminate();
  WaitForExit();
}

void Rs_Listener::RequestTerminate() {
  Thds_Thread::RequestTerminate();
  socket.Abort();
}

// Whoever only holds a connection must not keep others away, least of all the master of the running job.
static void MakeRoom(std::vector<std::unique_ptr<Rs_SlaveTransaction>>& connections) {
  constexpr size_t kMostConnections = 256;
  if (connections.size() < kMostConnections) return;
  const auto rank = [](const auto& connection) {
    return std::pair(RCP_HoldsSlave(connection->GetPeer()), connection->GetLastRequestTime());
  };
  connections.erase(std::ranges::min_element(connections, {}, rank));
}

void Rs_Listener::ServeNext(Connections& connections) {
  Net_Address peer;
  std::unique_ptr<Net_Socket> accepted = socket.Accept(peer);  // none when a connection has ended
  std::erase_if(connections, [](const auto& connection) { return connection->IsFinished(); });
  if (!accepted) return;
  MakeRoom(connections);
  connections.push_back(std::make_unique<Rs_SlaveTransaction>(std::move(accepted), peer.GetHost(), queue,
                                                              renderer, [this] { socket.Abort(); }));
  if (!connections.back()->Start()) connections.pop_back();
}

uint32_t Rs_Listener::Run() {
  Connections connections;
  for (;;) {
    try {
      CheckTerminate();
      ServeNext(connections);
    } catch (const Zavuv::Thds_TerminateThreadX&) {
      return 0;
    } catch (...) {  // the system has no room for another connection
      constexpr uint32_t kPause = 100;
      Zavuv::Thds_Sleep(kPause);
    }
  }
}
