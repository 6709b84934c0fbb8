#pragma once

#include <memory>

#include "framework/application/menus/popup_menu.h"
#include "framework/application/views/named_view.h"
#include "framework/controls/shared_picture.h"

// A box that shows what was chosen from its menu, with a label at its left.
class Popup : public FWNamedView<Popup> {
 public:
  static constexpr const char* kClassName = "Popup";
  static constexpr int32_t kClassIcon = 2002;
  static constexpr uint32_t kActsOnly = 0x400;  // flag of an item that does not stay selected

  void Init(FWWindow* window, const FWRect& rect, const char* newLabel, int32_t newSelected, bool newShows);
  void SetBounds(const FWRect& rect) override;
  void Draw(FWDrawContext& context) override;
  bool DoMouseDown(FWEvent& event) override;
  int32_t ConstrainHandle(int32_t code) const override;
  FWView* Duplicate(const FWPoint& offset) override;
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  void SetMenu(FWOpMenu* newMenu, bool ownsMenu);           // selects its first item
  FWPopupMenu* GetPopupMenu() const { return menu.get(); }  // null when there is none
  void SetLabel(std::string_view text);
  const FWString& GetTitle() const { return label; }
  void SetBoxText(std::string_view text);
  void SetSelectedItem(int32_t index);  // -1 for none; without drawing
  int32_t GetSelectedItem() const { return selected; }
  void SetNotifiesEveryChoice(bool flag) { notifiesEveryChoice = flag; }  // of the selected item too

  static void GSetItemSelected(FWWindow* window, int32_t id, int32_t index, FWDrawContext* context = nullptr);
  static int32_t GItemSelected(FWWindow* window, int32_t id, FWView* view = nullptr);

 private:
  int32_t CountItems() const { return menu ? menu->GetMenu()->CountItems() : 0; }
  const FWUserOp* GetItem(int32_t index) const;  // null when there is none
  void PlaceLabel();
  void DrawBox(FWDrawContext& context) const;

  FWSharedPicture arrow;
  FWPoint labelLocation;  // the start of its baseline
  FWDynamicString label, boxText;
  int32_t labelWidth = 0;             // the room for it
  std::shared_ptr<FWPopupMenu> menu;  // which outlives the control while it is open
  bool showsSelection = true;
  bool notifiesEveryChoice = false;
  int32_t selected = -1;
};
