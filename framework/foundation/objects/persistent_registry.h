#pragma once

#include <cstdint>

class PersistentObj;

// Every object that has an id, by its id.
class PersistentRegistry {
 public:
  static void Register(PersistentObj* object);  // an object without an id gets the next one
  static void Unregister(PersistentObj* object);
  static PersistentObj* ResolveID(uint32_t id);  // an id of the file that is being loaded; null when unknown
  static void ReplaceID(PersistentObj* object, uint32_t id);

  // While a file is loaded, the ids in it are moved to a range above all ids in use. Answers the distance.
  // FWReadFailedException when there is no such range.
  static int32_t BeginLoad(uint32_t lowest, uint32_t highest);
  static void EndLoad();
  static int32_t GetLoadOffset();
  static void CallLoadHooks();  // FinishLoad() of every object, in the order of their ids

  static void Reset();  // ids start at 1 again

 private:
  static void RemoveEntry(PersistentObj* object);
};
