#pragma once

#include <string>

#include "slave/protocol/rcp_messages.h"

// Which master holds the slave. Connections of several threads ask.

// Who asks: as he says, and by the address that his connection comes from, which nobody can make up.
struct RCP_Caller {
  RCP_Sender sender;
  uint32_t peer = 0;
};

bool RCP_TryAcquireMaster(const RCP_Caller& caller);  // again too, with other texts

// Others may do so only once no connection is left of the machine that holds the slave.
bool RCP_ReleaseMaster(const RCP_Caller& caller);

RCP_Holder RCP_GetMaster();                             // address 0 when the slave is free
RCP_Holder RCP_DemandMaster(const RCP_Caller& caller);  // throws RCP_SlaveIsBusyX for everybody else
void RCP_RefuseOtherJobs(const RCP_Caller& caller);  // the same only for who names another than the holder's
bool RCP_HoldsSlave(uint32_t peer);

// A connection that lives as long as this.
class RCP_OpenConnection {
 public:
  explicit RCP_OpenConnection(uint32_t peer);
  ~RCP_OpenConnection();
  RCP_OpenConnection(const RCP_OpenConnection&) = delete;

  uint32_t GetPeer() const { return peer; }

 private:
  const uint32_t peer;
};
