#pragma once

#include <memory>
#include <string>
#include <vector>

#include "framework/application/views/view.h"

// The views of a window as a 'WINT' resource holds them. Big-endian:
//
//   version (8 bits)   highest index of an object + 1 (32)   format (32)   highest id of a view (32)
//   number of views (32); then each: name of its class, up to a 0; length (32); what its class writes
//
// The first view is the root.
struct FWWindowLayout {
  static constexpr int32_t kFormat = 2;

  int32_t lastID = 0;
  std::vector<std::unique_ptr<FWView>> views;

  // Those of known classes, linked as one tree, whatever is stored. Their other references are still to be
  // resolved. FWStreamException when the layout is cut off, or has no root.
  static FWWindowLayout Read(GlobalSerialStream& stream);

  // The bytes of a resource.
  static std::string Write(FWView& root, int32_t lastID);
};
