#pragma once

#include <gtest/gtest.h>

#include <string>

// A text as plug-ins get it: first its size, then its bytes.
template <class Handle, class GetSize, class Get, class... Place>
std::string TextOf(Handle* handle, GetSize getSize, Get get, Place... place) {
  int32_t size = getSize(handle, place...);
  if (size == 0) return "none";
  std::string text(size_t(size), '?');
  get(handle, place..., text.data(), &size);
  EXPECT_EQ(text.size(), size_t(size));
  EXPECT_EQ(text.back(), 0);
  text.pop_back();
  return text;
}
