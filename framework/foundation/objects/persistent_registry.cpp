#include "framework/foundation/objects/persistent_registry.h"

#include <map>

#include "framework/foundation/objects/persistent_object.h"
#include "framework/foundation/streams/stream.h"

namespace {
struct RegistryState {
  std::map<uint32_t, PersistentObj*> objects;
  uint32_t nextID = 1;
  uint32_t loadOffset = 0;
};
}  // namespace

// Never destroyed, since static objects unregister when the program ends.
static RegistryState& Registry() {
  static RegistryState& state = *new RegistryState;
  return state;
}

static void ReportFailure(const char* message, int line) {
  FWReportAssertion(message, "PersistentRegistry", line);
}

void PersistentRegistry::RemoveEntry(PersistentObj* object) {
  auto& objects = Registry().objects;
  const auto found = objects.find(object->registeredID);
  if (found != objects.end() && found->second == object) objects.erase(found);
  object->registeredID = 0;
}

void PersistentRegistry::Register(PersistentObj* object) {
  RegistryState& state = Registry();
  if (!object->id) {
    while (state.objects.contains(state.nextID)) state.nextID += 2;
    object->id = state.nextID;
    state.nextID += 2;
  }
  RemoveEntry(object);
  if (state.objects.contains(object->id)) {
    ReportFailure("Tried to register an object with an already used ID.", 35);
  }
  state.objects[object->id] = object;
  object->registeredID = object->id;
}

void PersistentRegistry::Unregister(PersistentObj* object) {
  if (!object->id && object->registeredID) ReportFailure("Object found in registry without an ID.", 60);
  RemoveEntry(object);
  object->id = 0;
}

PersistentObj* PersistentRegistry::ResolveID(uint32_t id) {
  if (!PersistentObj::IsUnresolvedID(uintptr_t{id})) ReportFailure("Passed a pointer to ResolveID().", 78);
  const RegistryState& state = Registry();
  const auto found = state.objects.find(id + state.loadOffset);
  return found == state.objects.end() ? nullptr : found->second;
}

void PersistentRegistry::ReplaceID(PersistentObj* object, uint32_t id) {
  if (ResolveID(id)) ReportFailure("Tried to replace an object's ID with an already used ID.", 125);
  if (id >= Registry().nextID) ReportFailure("Tried to replace an object's ID with an illegal ID.", 126);
  Unregister(object);
  object->id = id;
  Register(object);
}

int32_t PersistentRegistry::BeginLoad(uint32_t lowest, uint32_t highest) {
  RegistryState& state = Registry();
  const bool areIDs = (lowest & highest & 1) && lowest <= highest;
  const uint64_t next = uint64_t{state.nextID} + highest - lowest + 2;
  if (!areIDs || next > UINT32_MAX) throw FWReadFailedException();
  state.loadOffset = state.nextID - lowest;
  state.nextID = uint32_t(next);
  return GetLoadOffset();
}

void PersistentRegistry::EndLoad() { Registry().loadOffset = 0; }
int32_t PersistentRegistry::GetLoadOffset() { return int32_t(Registry().loadOffset); }

void PersistentRegistry::CallLoadHooks() {
  auto& objects = Registry().objects;
  for (auto next = objects.begin(); next != objects.end();) {
    const uint32_t id = next->first;
    next->second->FinishLoad();
    next = objects.upper_bound(id);  // the hook may have added or removed objects
  }
}

void PersistentRegistry::Reset() { Registry().nextID = 1; }
