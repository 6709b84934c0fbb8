#pragma once

#include <string>

#include "plugins/sdk/dialogs/window.h"

namespace plugins {

// A control that the plug-in draws, and that may have a value.
class CZqU_Item1 {
 public:
  CZqU_Item1() = default;
  virtual ~CZqU_Item1() = default;
  CZqU_Item1(const CZqU_Item1&) = delete;
  CZqU_Item1& operator=(const CZqU_Item1&) = delete;

  static CZqU_Item1* Of(ZqControl* control);  // null for controls without one
  void Attach(ZqControl* userControl);

  virtual int32_t Draw() { return 1; }
  virtual int32_t Click();
  virtual int32_t MouseMoved();
  virtual void Update() {}
  virtual bool IsOneBased() const { return false; }
  virtual int32_t GetValue() const { return IsOneBased() + offset; }
  virtual void SetValue(int16_t value) { offset = value - IsOneBased(); }

  CZqU_Window* Window() const { return CZqU_Window::Of(Zq_GetControlDialog(control)); }

  ZqControl* control = nullptr;
  int32_t offset = 0;
};

// A picture in a frame, or its name while it is empty.
class CZqU_Picture : public CZqU_Item1 {
 public:
  ~CZqU_Picture() override { FreeImage(); }
  int32_t Draw() override;
  virtual void GetImageRect(ZqRect& out) const;
  void SetImage(ZqDiskImage* picture, bool redraw);  // copies it; null empties the frame
  void FreeImage();

  std::string name;

 private:
  ZqImage* image = nullptr;
};

class PluginListBox {
 public:
  explicit PluginListBox(ZqControl* list) : list(list) { Zq_SetListFlags(list, 0); }
  void SetString(int32_t index, const std::string& text) const {
    if (index >= 0) Zq_SetListString(list, index, text.c_str());
  }
  void Select(int32_t index, bool isSelected) const { Zq_SelectListItem(list, index, isSelected); }
  int32_t GetSelected() const { return Zq_GetListSelectedItem(list); }  // -1 for none
  int32_t Count() const { return Zq_CountListItems(list); }
  void Append(const std::string& text) const { Zq_InsertListItem(list, Count(), text.c_str()); }
  void Remove(int32_t index) const { Zq_RemoveListItem(list, index); }

 private:
  ZqControl* list;
};

}  // namespace plugins
