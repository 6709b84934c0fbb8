#include "slave/server/master_state.h"

#include <map>

#include "zavuv/threads.h"

using Zavuv::Thds_Lock;

static struct {
  Zavuv::Thds_Mutex mutex;
  RCP_Caller holder;                        // with the address 0 when there is none
  std::map<uint32_t, int32_t> connections;  // of each peer
} state;

static bool IsFree() { return state.holder.sender.address == 0; }

// Several programs of one workstation may render, each its own job.
static bool NamesAnotherJob(const RCP_Caller& caller) {
  const std::string& job = caller.sender.jobName;
  return !IsFree() && !job.empty() && job != state.holder.sender.jobName;
}

static bool IsFromHolder(const RCP_Caller& caller) {
  return !IsFree() && caller.sender.address == state.holder.sender.address &&
         caller.peer == state.holder.peer;
}

static bool Holds(const RCP_Caller& caller) { return IsFromHolder(caller) && !NamesAnotherJob(caller); }

static RCP_Holder Holder() { return {state.holder.sender.address, state.holder.sender.jobName}; }

bool RCP_TryAcquireMaster(const RCP_Caller& caller) {
  const Thds_Lock lock(state.mutex);
  if (!IsFree() && !IsFromHolder(caller)) return false;
  state.holder = caller;
  return true;
}

// The caller's own connection may come from the same machine.
bool RCP_ReleaseMaster(const RCP_Caller& caller) {
  const Thds_Lock lock(state.mutex);
  const int32_t own = caller.peer == state.holder.peer;
  if (!IsFree() && !Holds(caller) && state.connections[state.holder.peer] > own) return false;
  state.holder = {};
  return true;
}

RCP_Holder RCP_GetMaster() {
  const Thds_Lock lock(state.mutex);
  return Holder();
}

RCP_Holder RCP_DemandMaster(const RCP_Caller& caller) {
  const Thds_Lock lock(state.mutex);
  const RCP_Holder holder = Holder();
  if (!Holds(caller)) throw RCP_SlaveIsBusyX(holder.address, holder.jobName);
  return holder;
}

void RCP_RefuseOtherJobs(const RCP_Caller& caller) {
  const Thds_Lock lock(state.mutex);
  if (NamesAnotherJob(caller)) throw RCP_SlaveIsBusyX(Holder().address, Holder().jobName);
}

bool RCP_HoldsSlave(uint32_t peer) {
  const Thds_Lock lock(state.mutex);
  return !IsFree() && peer == state.holder.peer;
}

RCP_OpenConnection::RCP_OpenConnection(uint32_t peer) : peer(peer) {
  const Thds_Lock lock(state.mutex);
  ++state.connections[peer];
}

RCP_OpenConnection::~RCP_OpenConnection() {
  const Thds_Lock lock(state.mutex);
  if (--state.connections[peer] == 0) state.connections.erase(peer);
}
