#pragma once

#include "framework/foundation/objects/dependable.h"
#include "framework/foundation/text/exceptions.h"

// A member that refers to another object, until that goes. When it is linked, its owner depends on the
// object. While objects are being read, it can hold an id in place of an address.
template <class T>
class DepReference : public ReferenceLink {
 public:
  DepReference(Dependable* owner, bool isLinked) : owner(owner), isLinked(isLinked) {
    if (owner) {
      owner->AddReference(this);
    } else {
      FWReportAssertion("'Owner' for reference construction was NULL (not allowed).", "Dependancy", 202);
    }
  }

  ~DepReference() override {
    if (owner && Get()) {
      FWReportAssertion("Tried to destroy a reference that is connected to a dependant.", "Dependancy", 219);
    }
    Set(nullptr);
    if (owner) owner->RemoveReference(this);
  }
  DepReference(const DepReference&) = delete;

  void Set(T* newTarget) {
    const bool connects = owner && isLinked;
    if (connects && GetObject()) Dependable::BreakDependancy(GetObject(), owner);
    target = newTarget;
    SetObject(PersistentObj::IsUnresolvedID(target) ? nullptr : target);
    if (connects && GetObject()) GetObject()->EstablishDependancy(owner);
  }
  T* Get() const { return GetObject() || PersistentObj::IsUnresolvedID(target) ? target : nullptr; }
  T* operator->() const { return Get(); }

  bool Notify(Dependable* sender, int32_t message) override {
    if (message == Dependable::IsBeingDeleted && sender == GetObject()) {
      Set(nullptr);
      return true;
    }
    return !GetObject() || GetObject()->HandleMessage(sender, message);
  }

 private:
  Dependable* const owner;
  const bool isLinked;
  T* target = nullptr;  // an id, or the object for as long as the link has it
};
