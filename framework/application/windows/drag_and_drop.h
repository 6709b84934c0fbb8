#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "framework/foundation/pictures/image_buffer.h"

class FWWindow;
struct FWEvent;

// One form of what is dragged. The flavor has four characters.
class FWDragScrap {
 public:
  virtual ~FWDragScrap() = default;
  virtual uint32_t GetFlavor() const = 0;
  virtual void GetData(const void** data, int32_t* size) const = 0;
};

// What a drag carries, once in each flavor.
class FWDragScrapList {
 public:
  void AddScrap(std::unique_ptr<FWDragScrap> scrap);  // in place of the one of its flavor
  void SetImage(const ImageBuffer* newImage);         // a copy
  const ImageBuffer* GetImage() const { return image.get(); }
  const FWDragScrap* FindFlavor(uint32_t flavor) const;  // null when there is none
  bool HasFlavor(uint32_t flavor) const { return FindFlavor(flavor) != nullptr; }

 private:
  std::vector<std::unique_ptr<FWDragScrap>> scraps;
  std::unique_ptr<ImageBuffer> image;
};

// A view on which things can be dropped. Points are in the content of its window.
class FWDragReceiver {
 public:
  virtual ~FWDragReceiver();  // which is never called again
  virtual void DragEnter(const FWPoint& /*point*/, const FWDragScrapList& /*scraps*/) {}
  virtual void DragWithin(const FWPoint& /*point*/, const FWDragScrapList& /*scraps*/) {}
  virtual void DragLeave(const FWPoint& /*point*/, const FWDragScrapList& /*scraps*/) {}
  virtual void Drop(const FWDragScrapList& /*scraps*/) {}
};

void RegisterDragReceiver(FWDragReceiver* receiver, FWWindow* window, const FWRect& rect);  // or moves it
void UnregisterDragReceiver(FWDragReceiver* receiver);
bool HasDragReceivers(const FWWindow* window);
void ForgetDragReceivers(const FWWindow* window);  // which is being deleted

// Follows the mouse until the button is up. 2 when something was dropped, 0 otherwise.
int32_t StartDrag(const FWEvent& event, FWWindow* window, const FWDragScrapList& scraps);
bool DoDragDropScrap(FWWindow* window, const FWDragScrapList& scraps);
