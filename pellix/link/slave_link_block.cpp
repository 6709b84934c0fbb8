#include "pellix/link/slave_link_block.h"

#include "pellix/link/slave_preferences.h"

static constexpr int32_t kFirstKey = 13159;

SlaveLinkBlock::SlaveLinkBlock()
    : Comm_SharedMemAccess(sizeof(SlaveLinkRec), kFirstKey + GetSlavePort()),
      record(static_cast<SlaveLinkRec*>(GetData())) {}

// ---- Attaching ----

void SlaveLinkBlock::AttachAsRenderer() {
  const Locker lock(*this);
  Set(&SlaveLinkRec::rendererVersion, SlaveLinkRec::kVersion);
  SetRendererAttached(true);
  if (IsSlaveAttached() && Get(&SlaveLinkRec::slaveVersion) != SlaveLinkRec::kVersion) throw Rs_ExceptionX();
}

void SlaveLinkBlock::AttachAsSlave() {
  const Locker lock(*this);
  Set(&SlaveLinkRec::slaveVersion, SlaveLinkRec::kVersion);
  SetSlaveAttached(true);
  if (IsRendererAttached() && Get(&SlaveLinkRec::rendererVersion) != SlaveLinkRec::kVersion) {
    throw Rs_ExceptionX();
  }
}

// ---- A render ----

void SlaveLinkBlock::RequestRender() {
  const Locker lock(*this);
  ClearOutcome();
  SetAbortRequest(false);
  SetRenderRequest(true);
}

bool SlaveLinkBlock::TakeRenderRequest() {
  const Locker lock(*this);
  if (!GetRenderRequest()) return false;
  ClearOutcome();
  SetRenderRequest(false);
  return true;
}

void SlaveLinkBlock::ClearOutcome() {
  SetUserAborted(false);
  SetError(0, 0, 0, PString());
  SetRenderDone(false);
}

void SlaveLinkBlock::SetError(int32_t number, uint32_t module, int32_t kind, const PString& message) {
  const Locker lock(*this);
  Set(&SlaveLinkRec::errorNumber, number);
  Set(&SlaveLinkRec::errorModule, module);
  Set(&SlaveLinkRec::errorKind, kind);
  Set(&SlaveLinkRec::errorMessage, message);
}

void SlaveLinkBlock::GetError(int32_t& number, uint32_t& module, int32_t& kind, std::string& message) const {
  const Locker lock(*this);
  number = Get(&SlaveLinkRec::errorNumber);
  module = Get(&SlaveLinkRec::errorModule);
  kind = Get(&SlaveLinkRec::errorKind);
  message = Get(&SlaveLinkRec::errorMessage).View();
}
