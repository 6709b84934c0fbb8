#pragma once

#include <map>
#include <optional>
#include <string>

#include "plugins/sdk/dialogs/range_value.h"

namespace plugins {

struct WindowSize {
  int32_t width = 0, height = 0;
};

WindowSize PluginGetMonitorSize();
// One that fits the monitor, but for the limits.
WindowSize PluginLimitSize(WindowSize size, const std::optional<WindowSize>& least,
                           const std::optional<WindowSize>& most);

// A dialog of the host, or none.
class CZqU_Win {
 public:
  ZqControl* Find(int32_t itemId) const { return Zq_FindControlByID(dialog, itemId); }
  WindowSize GetClientSize() const;
  void SetClientSize(WindowSize size) const;
  void PlaceOnMonitor(double fractionX, double fractionY) const;

  ZqDialog* dialog = nullptr;
};

// A dialog whose layout lies in the plug-in's resource file. Derived ones say which control shows which
// variable, and what happens when one is hit.
class CZqU_Window : public CZqU_Win {
 public:
  explicit CZqU_Window(int32_t layoutId, const char* title = nullptr);
  virtual ~CZqU_Window();
  CZqU_Window(const CZqU_Window&) = delete;
  CZqU_Window& operator=(const CZqU_Window&) = delete;

  static CZqU_Window* Of(ZqDialog* dialog);  // null for dialogs that are not the plug-in's

  virtual bool Run();                                       // until it is closed; whether by OK
  virtual void Attach(ZqDialog* other, const char* title);  // takes over a dialog that is there
  virtual RangeValue GetItemRange(int32_t) { return {}; }
  virtual void ItemHit(int32_t itemId);
  virtual void ItemMouseMoved(int32_t) {}
  virtual int32_t KeyFilter(int32_t character, int32_t modifiers);  // not 0: the key has been dealt with
  virtual void ModifiersChanged(uint32_t) {}
  virtual void PollModifiers();
  virtual void Resized(int32_t, int32_t) {}  // by so much in width and height
  virtual int32_t ItemAction(int32_t itemId, int32_t, int32_t) { return ItemHit(itemId), 1; }

  // Variables into their controls, and back. What a person has not touched stays as it is, however few of its
  // digits show.
  virtual void WriteAll();
  virtual void WriteItem(int32_t itemId);
  virtual void ReadAll();
  virtual void ReadItem(int32_t itemId);
  void ShowText(int32_t itemId, std::string_view text);  // in place of what WriteItem would

  // Follows the mouse with the dialog's size until the button is released.
  virtual void TrackSizeGrip(int32_t itemId, std::optional<WindowSize> least, std::optional<WindowSize> most,
                             bool keepSquare);

  enum Modifiers : uint32_t { kSpace = 0x100, kShift = 0x1 };  // the others are those of the host
  uint32_t modifiers = 0;
  uint32_t reportedModifiers = 0;  // with the last key
  uint32_t mousePhase = 0;
  int32_t mouseX = 0, mouseY = 0;

 private:
  void Adopt();
  void HookItems();
  template <class Action>
  void ForEachItem(Action action);

  std::map<int32_t, std::string> shownTexts;
};

}  // namespace plugins
