#pragma once

#include <cstdint>

class FWStream;
class IFFDispatcher;

// An object that others can refer to in files, by an id that is its own while the program runs. Ids are odd
// and addresses even, so a pointer that is still to be read can hold an id in the meantime.
class PersistentObj {
 public:
  PersistentObj() = default;
  PersistentObj(const PersistentObj&) {}  // a copy is another object
  PersistentObj& operator=(const PersistentObj&) { return *this; }
  virtual ~PersistentObj();

  virtual void FinishLoad() {}  // when all objects of a file have been read

  uint32_t GetID();  // the first call gives the object its id
  bool HasID() const { return id != 0; }
  void SetID(uint32_t newID) { id = newID; }  // without a word to the registry

  void WriteID(FWStream& stream, IFFDispatcher& dispatcher);
  void ReadID(FWStream& stream, IFFDispatcher& dispatcher);

  static bool IsUnresolvedID(uintptr_t value) { return value & 1; }
  static bool IsUnresolvedID(const volatile void* value) {
    return IsUnresolvedID(reinterpret_cast<uintptr_t>(value));
  }

 private:
  friend class PersistentRegistry;
  uint32_t id = 0;            // 0 for none
  uint32_t registeredID = 0;  // where the registry has it, or had it until another object took the id
};
