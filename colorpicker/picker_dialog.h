#pragma once

#include "colorpicker/picker_manager.h"
#include "framework/application/documents/dialogs.h"
#include "framework/controls/group.h"
#include "framework/controls/push_button.h"

// Asks for a colour. True for OK; otherwise the colour stays as it was. The title may be null.
bool FWPickColor(FWFloatColor& color, const char* title, bool withAlpha);

class ColorPickerHandle;
class PickerBin;

// A dialog of pages, which the person opens, closes and moves by dragging. What was open, and where, is
// remembered for the next one.
class FWColorPickerDialog : public FWModalDialog {
 public:
  void Build(const char* title);  // after the manager was told about alpha
  FWColorPickerManager& GetManager() { return manager; }

  bool DoModal() override;
  void DragWindow(FWEvent& event) override;
  void NotifyTypingDone(FWView* target) override;

  // The page is dragged by its icon, which is shown at the given place in the window.
  void DragPage(const FWPoint& start, FWColorPicker& page, const FWRect& iconPlace);

 private:
  void AddTop(const char* title);
  void AddButtons();
  void OpenRememberedPages();

  size_t FindHandle(const FWColorPicker& page) const;  // the number of handles when it is not open
  void OpenPage(FWColorPicker& page, size_t index);
  void ClosePage(size_t index);
  void DropPage(FWColorPicker& page, const FWPoint& point);
  std::vector<FWRect> GetFrameRects() const;
  void DrawMark(FWDrawContext& context, const FWRect& mark) const;

  void Layout();
  FWRect PlacePages();  // answers the last frame
  void PlaceButtons(const FWRect& lastFrame);
  void FitWindow();
  void RememberPosition();

  FWColorPickerManager manager;
  bool isRow = false;
  int32_t pagesTop = 0;
  int32_t topRight = 0;  // of the title and the bin, which are above the pages
  // These belong to the window, with all its views.
  PickerBin* bin = nullptr;
  std::vector<ColorPickerHandle*> handles;  // of the open pages
  std::vector<Group*> frames;               // around them
  OKButton* okButton = nullptr;
  CancelButton* cancelButton = nullptr;
  FWSharedPicture marks;
};
