#pragma once

#include <memory>
#include <vector>

#include "framework/application/views/view.h"
#include "framework/controls/shared_picture.h"

class FWColorPickerManager;

// One way to choose a colour. Its views are in the picker's dialog while the page is open, from Attach() to
// Detach(); they belong to the dialog, and their target is the page.
class FWColorPicker : public FWEventHandler {
 public:
  enum ID : int32_t {
    kRGBPage = 10,
    kBeforeAfterPage = 20,
    kCMYKPage = 30,
    kHSVPage = 40,
    kMixerPage = 50,
    kSwatchPage = 70,
  };

  // With the id of a drawing for its icon, or 0.
  FWColorPicker(FWColorPickerManager& manager, int32_t id, int32_t iconID);

  virtual void SetColor(const FWFloatColor& /*color*/) {}                    // the one to begin with
  virtual void ColorChanged(const FWFloatColor& color) { SetColor(color); }  // on another page
  virtual FWPoint GetSize() const { return {80, 120}; }                      // height, width
  virtual const char* GetName() const { return ""; }

  void Attach(FWWindow& newWindow, int32_t h, int32_t v);
  virtual void Detach();
  void MoveTo(int32_t h, int32_t v);
  bool IsAttached() const { return !views.empty(); }
  const FWPoint& GetOrigin() const { return origin; }

  int32_t GetID() const { return id; }
  const ImageBuffer* GetIcon() const { return icon.Get(); }  // null when it has none
  const ImageBuffer* GetDimmedIcon() const { return dimmedIcon.get(); }

 protected:
  virtual void BuildViews(int32_t /*h*/, int32_t /*v*/) {}
  void AddView(FWView* view);  // to the dialog
  FWWindow* GetWindow() const { return window; }

  // The phases are those of sliders: 0 begins, 1 goes on, 2 ends.
  void NotifyChange(const FWFloatColor& color, int32_t phase);
  FWColorPickerManager& manager;

 private:
  void MakeDimmedIcon();

  const int32_t id;
  FWSharedPicture icon;
  std::unique_ptr<ImageBuffer> dimmedIcon;
  FWPoint origin;
  FWWindow* window = nullptr;
  std::vector<FWView*> views;
};
