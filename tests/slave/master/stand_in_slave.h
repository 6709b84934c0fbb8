#pragma once

#include <functional>
#include <map>
#include <string>
#include <thread>

#include "slave/protocol/rcp_messages.h"
#include "slave/protocol/rtp.h"
#include "tests/slave/protocol/local_listener.h"

// A slave that renders with a function, and fails as a test wants it to. It serves one connection after the
// other, in a thread of its own.
class StandInSlave {
 public:
  using Files = std::map<std::string, std::string>;

  // Finds the files that were sent and adds what it renders. Answers how that has ended, as a result code.
  using Renderer = std::function<uint16_t(Files& files, Files& extraOutputs)>;
  // Gets each result on its way. What it throws ends the connection.
  using Meddler = std::function<void(RCP_RequestType request, std::string& result)>;

  explicit StandInSlave(Renderer renderer = {}, Meddler meddler = {});
  ~StandInSlave();

  Net_Address Address() const { return listener.Address(); }
  std::string Name() const { return "127.0.0.1:" + std::to_string(Address().GetPort()); }

  // To look at when nobody is connected.
  Files files, extraOutputs;
  std::map<RCP_RequestType, int> requests;  // that were answered

 private:
  void Serve(RTP_Server& connection);
  std::string Answer(const RTP_Request& request);
  uint16_t Answer(RCP_RequestType type, ByteReader& body, ByteWriter& data);

  const Renderer renderer;
  const Meddler meddler;
  std::map<std::string, Zavuv::FS_DateTime> dates;
  uint16_t outcome = 0;
  LocalListener listener;
  std::thread thread;
};
