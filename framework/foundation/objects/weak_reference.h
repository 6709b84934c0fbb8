#pragma once

#include "framework/foundation/objects/dependable.h"

// Refers to an object until that goes. A member function that tells others something uses one on `this`, as
// they may delete the object.
template <class T>
class WeakReference : public ReferenceLink {
 public:
  WeakReference() = default;
  explicit WeakReference(T* object) { SetObject(object); }
  WeakReference(const WeakReference&) = delete;

  void Set(T* object) { SetObject(object); }
  T* Get() const { return static_cast<T*>(GetObject()); }
  T* operator->() const { return Get(); }
  explicit operator bool() const { return GetObject(); }

  bool Notify(Dependable* /*sender*/, int32_t /*message*/) override { return true; }
};
