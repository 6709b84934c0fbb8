#pragma once

#include <memory>
#include <vector>

#include "framework/application/menus/commands.h"
#include "framework/desktop/native_side.h"

// Owns the menu bar's tree, shows it on the frame, and runs what is chosen with the mouse or by key.
class FWMenuMgr {
 public:
  static FWMenuMgr& Instance();  // made on first use
  static void DeleteInstance();
  virtual ~FWMenuMgr() = default;

  FWOpMenu* GetMenuBar() const { return root.get(); }
  void SetMenuBar(std::unique_ptr<FWOpMenu> menu);
  FWUserOp* AddItem(std::string_view menuTitle, const FWMenuDescription& description);  // null: no such menu
  bool RemoveCommand(int32_t command);
  void AddHelpItem(const FWUserOp& node);  // a copy, in a menu "Help"
  void EnableMenus(bool areEnabled);
  void UpdateAll(int16_t context);

  // False when there is no such command, or a disabled one.
  bool ExecuteByPath(std::string_view path);
  bool DoMenuKey(char character, uint16_t modifiers);
  bool OnCommand(int32_t number);  // as the menu bar has it

 private:
  FWMenuMgr() = default;
  void BuildMenuBar();
  std::vector<desktop::MenuEntry> MakeEntries(const FWUserOp& menu);
  void OnInitMenuPopup(const FWUserOp& menu, std::vector<desktop::MenuEntry>& entries);
  bool IsGrey(const FWUserOp& node) const;
  bool HasNode(const FWUserOp* wanted) const;

  std::unique_ptr<FWOpMenu> root;
  std::vector<FWUserOp*> commands;  // by the number that the menu bar has for them
  bool hasHelpMenu = false;
};
