#pragma once

#include "framework/foundation/resources/disk_image.h"

// The pictures that windows and several controls share, while there are windows. A missing one is null.
struct FWSharedImages {
  DiskImage *closeBox[2], *thirdBox[2], *zoomBox[2];                 // as they are, and pressed
  DiskImage *smallCloseBox[2], *smallThirdBox[2], *smallZoomBox[2];  // of windows of kind 3
  DiskImage *checkMark, *disabledBox;
  DiskImage *radioOn, *radioOff, *radioPressed, *radioDisabled;
  DiskImage* missingPicture;
};
const FWSharedImages& FWGetSharedImages();

// They are loaded as long as there is one of these.
class FWSharedImagesUser {
 public:
  FWSharedImagesUser();
  ~FWSharedImagesUser();
  FWSharedImagesUser(const FWSharedImagesUser&) = delete;
};
