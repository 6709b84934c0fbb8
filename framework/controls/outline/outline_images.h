#pragma once

#include "framework/foundation/resources/disk_image.h"

// The pictures that all outlines share, loaded as long as there is one of these.
class OutlineImagesUser {
 public:
  enum Index : int32_t {
    kExpanded,
    kCollapsed,
    kExpandedPressed,
    kCollapsedPressed,
    kHalfWay,
    kColumn1,
    kColumn2,
    kColumn3,
    kCount
  };

  OutlineImagesUser();
  ~OutlineImagesUser();
  OutlineImagesUser(const OutlineImagesUser&) = delete;

  ImageBuffer* Get(int32_t index) const;  // null where there is none
};
