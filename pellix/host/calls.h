#pragma once

#include <functional>

#include "pellix/host/handles.h"

// The shape of nearly every call. No exception leaves it, not even one of the plug-in's own functions: the
// call answers its failure value then.
template <class Result, class Work>
Result Guarded(Result failure, Work work) noexcept {
  try {
    return Result(work());
  } catch (...) {
    return failure;
  }
}

template <class Work>
void Guarded(Work work) noexcept {
  try {
    work();
  } catch (...) {
  }
}

// The same with the object behind a handle. For null nothing happens.
template <class Handle, class Result, class Work>
Result With(Handle* handle, Result failure, Work work) noexcept {
  return handle ? Guarded(failure, [&] { return std::invoke(work, *Behind(handle)); }) : failure;
}

template <class Handle, class Work>
void With(Handle* handle, Work work) noexcept {
  if (handle) Guarded([&] { std::invoke(work, *Behind(handle)); });
}

// For calls that may fail in two ways: -1 for null, -2 for an exception.
template <class Handle, class Work>
int32_t StatusWith(Handle* handle, Work work) noexcept {
  if (!handle) return -1;
  return Guarded(-2, [&] {
    std::invoke(work, *Behind(handle));
    return 0;
  });
}

template <class T>
void SetOut(T* out, T value) {  // an out that the plug-in may have left out
  if (out) *out = value;
}
