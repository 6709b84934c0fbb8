#pragma once

#include "framework/foundation/objects/dependable.h"
#include "framework/foundation/text/exceptions.h"

// A member that refers to another object. When it is linked, its owner depends on that object. While objects
// are being read, it can hold an id in place of an address.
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
    if (owner && target) {
      FWReportAssertion("Tried to destroy a reference that is connected to a dependant.", "Dependancy", 219);
    }
    Set(nullptr);
    if (owner) owner->RemoveReference(this);
  }
  DepReference(const DepReference&) = delete;

  void Set(T* newTarget) {
    const bool connects = owner && isLinked;
    if (connects && HasObject()) Dependable::BreakDependancy(target, owner);
    target = newTarget;
    if (connects && HasObject()) target->EstablishDependancy(owner);
  }
  T* Get() const { return target; }
  T* operator->() const { return target; }

  bool Notify(Dependable* sender, int32_t message) override {
    if (!HasObject()) return true;
    if (!target->HandleMessage(sender, message)) return false;
    if (message == Dependable::IsBeingDeleted && HasObject() && sender == target) Set(nullptr);
    return true;
  }

 private:
  bool HasObject() const { return target && !PersistentObj::IsUnresolvedID(target); }

  Dependable* const owner;
  const bool isLinked;
  T* target = nullptr;
};
