#include "framework/foundation/objects/persistent_object.h"

#include "framework/foundation/objects/iff_blocks.h"
#include "framework/foundation/objects/persistent_registry.h"

PersistentObj::~PersistentObj() { PersistentRegistry::Unregister(this); }

uint32_t PersistentObj::GetID() {
  if (!HasID()) PersistentRegistry::Register(this);
  return id;
}

void PersistentObj::WriteID(FWStream& stream, IFFDispatcher& dispatcher) {
  IFFWriteObjectID(stream, dispatcher, GetID());
}

void PersistentObj::ReadID(FWStream& stream, IFFDispatcher& dispatcher) {
  const uint32_t stored = IFFReadObjectID(stream, dispatcher);
  if (!IsUnresolvedID(uintptr_t{stored})) throw FWReadFailedException();
  const uint32_t newID = stored + uint32_t(PersistentRegistry::GetLoadOffset());
  if (HasID() && id != newID) {
    FWReportAssertion("An attempt was made to read a new ID for an existing object.", "PersistentObj", 83);
  }
  id = newID;
  PersistentRegistry::Register(this);
}
