#pragma once

#include <string>

#include "common/slave_link_record.h"
#include "pellix/link/shared_memory.h"

// One program's view of the record that Pellix and the network slave share. Each operation is one step for
// the other side; a Locker makes one of several. Without shared memory nothing is set, and nothing can be.
class SlaveLinkBlock : public Comm_SharedMemAccess {
 public:
  SlaveLinkBlock();  // that of the slave's port; throws as GetSlavePort() does

  // Both throw Rs_ExceptionX when the other side is there in another version. They leave a job as it is: that
  // may have begun, waited or ended while the slave was away, and its master will ask.
  void AttachAsRenderer();
  void AttachAsSlave();

  // The slave asks for a render, and Pellix takes it. Nothing of the last render counts for the new one.
  void RequestRender();
  bool TakeRenderRequest();  // whether there was one

  void SetSlaveAttached(bool flag) { Set(&SlaveLinkRec::slaveAttached, flag); }
  bool IsSlaveAttached() const { return Get(&SlaveLinkRec::slaveAttached); }
  void SetRendererAttached(bool flag) { Set(&SlaveLinkRec::rendererAttached, flag); }
  bool IsRendererAttached() const { return Get(&SlaveLinkRec::rendererAttached); }
  void SetRenderRequest(bool flag) { Set(&SlaveLinkRec::renderRequest, flag); }
  bool GetRenderRequest() const { return Get(&SlaveLinkRec::renderRequest); }
  void SetRenderDone(bool flag) { Set(&SlaveLinkRec::renderDone, flag); }
  bool GetRenderDone() const { return Get(&SlaveLinkRec::renderDone); }
  void SetAbortRequest(bool flag) { Set(&SlaveLinkRec::abortRequest, flag); }
  bool GetAbortRequest() const { return Get(&SlaveLinkRec::abortRequest); }
  void SetUserAborted(bool flag) { Set(&SlaveLinkRec::userAborted, flag); }
  bool GetUserAborted() const { return Get(&SlaveLinkRec::userAborted); }

  void SetError(int32_t number, uint32_t module, int32_t kind, const PString& message);
  void GetError(int32_t& number, uint32_t& module, int32_t& kind, std::string& message) const;
  void SetStatusText(const PString& text) { Set(&SlaveLinkRec::statusText, text); }
  void GetStatusText(std::string& text) const { text = Get(&SlaveLinkRec::statusText).View(); }

 private:
  void ClearOutcome();

  template <class Field>
  Field Get(Field SlaveLinkRec::*field) const {
    const Locker lock(*this);
    return record ? record->*field : Field();
  }
  template <class Field, class Value>
  void Set(Field SlaveLinkRec::*field, const Value& value) {
    const Locker lock(*this);
    if (record) record->*field = value;
  }

  SlaveLinkRec* const record;
};
