#include "framework/application/menus/menu_manager.h"

#include "framework/application/events/event_dispatcher.h"
#include "framework/application/windows/window.h"
#include "framework/desktop/desktop.h"
#include "framework/foundation/text/text.h"

static std::unique_ptr<FWMenuMgr> manager;

FWMenuMgr& FWMenuMgr::Instance() {
  if (!manager) manager.reset(new FWMenuMgr);
  return *manager;
}

void FWMenuMgr::DeleteInstance() {
  if (!manager) return;
  desktop::Get().native->SetMenuBar({}, {});
  manager.reset();
}

// ---- The tree ----

void FWMenuMgr::SetMenuBar(std::unique_ptr<FWOpMenu> menu) {
  root = std::move(menu);
  BuildMenuBar();
}

FWUserOp* FWMenuMgr::AddItem(std::string_view menuTitle, const FWMenuDescription& description) {
  FWUserOp* node = root ? root->GetFirstItem() : nullptr;
  while (node && !FWStringsEqual(node->GetTitle(), menuTitle)) node = node->GetNext();
  const auto menu = dynamic_cast<FWOpMenu*>(node);
  if (!menu) return nullptr;
  const auto item = new FWOpItem(description);
  menu->AppendItem(item);
  BuildMenuBar();
  return item;
}

bool FWMenuMgr::RemoveCommand(int32_t command) {
  FWUserOp* const node = root ? root->FindByCommand(command) : nullptr;
  if (!node || node == root.get()) return false;
  delete node;
  BuildMenuBar();
  return true;
}

void FWMenuMgr::AddHelpItem(const FWUserOp& node) {
  if (!root) return;
  if (!hasHelpMenu && root->GetFirstItem()) {
    hasHelpMenu = true;
    if (!root->FindByPath("Help")) root->AppendItem(new FWOpMenu({.title = "Help", .command = 103}));
  }
  if (const auto help = dynamic_cast<FWOpMenu*>(root->FindByPath("Help"))) {
    help->AppendItem(new FWOpItem(node));
  }
  BuildMenuBar();
}

void FWMenuMgr::EnableMenus(bool areEnabled) {
  if (!root) return;
  for (FWUserOp* menu = root->GetFirstItem(); menu; menu = menu->GetNext()) {
    menu->SetFlags(FWUserOp::kDisabled, !areEnabled);
  }
  UpdateAll(0);
}

void FWMenuMgr::UpdateAll(int16_t context) {
  for (FWUserOp* node = root.get(); node; node = node->NextInTree(root.get())) {
    node->updateContext = context;
    node->Update();
  }
}

bool FWMenuMgr::HasNode(const FWUserOp* wanted) const {
  const FWUserOp* node = root.get();
  while (node && node != wanted) node = node->NextInTree(root.get());
  return node != nullptr;
}

// ---- What the native side shows ----

static std::string TextOf(const FWUserOp& node) {
  std::string text(node.GetTitle().View());
  const uint16_t modifiers = node.GetKeyModifiers();
  if (node.GetKey() && modifiers & FWEvent::kCommand) {
    text += "\tCtrl+";
    if (modifiers & FWEvent::kOption) text += "Alt+";
    if (modifiers & FWEvent::kShift) text += "Shift+";
    text += node.GetKey();
  } else if (node.GetKey() == key_characters::kEscape) {
    text += "\tEsc";
  }
  return text;
}

// The title of a disabled menu stays as it is; all its items are grey.
bool FWMenuMgr::IsGrey(const FWUserOp& node) const {
  const FWUserOp& decisive = node.HasFlags(FWUserOp::kDisabled) ? node : *node.GetParent();
  return decisive.HasFlags(FWUserOp::kDisabled) && node.GetParent() != root.get();
}

std::vector<desktop::MenuEntry> FWMenuMgr::MakeEntries(const FWUserOp& menu) {
  std::vector<desktop::MenuEntry> entries;
  for (FWUserOp* node = menu.GetFirstItem(); node; node = node->GetNext()) {
    desktop::MenuEntry& entry = entries.emplace_back();
    entry.text = TextOf(*node);
    entry.isGrey = IsGrey(*node);
    entry.isMenu = node->HasFlags(FWUserOp::kMenu);
    entry.isSeparator = !entry.isMenu && node->HasFlags(FWUserOp::kSeparator);
    if (entry.isMenu) {
      entry.node = node;
      entry.entries = MakeEntries(*node);
    } else if (!entry.isSeparator) {
      entry.command = int32_t(commands.size());
      commands.push_back(node);
    }
  }
  return entries;
}

void FWMenuMgr::BuildMenuBar() {
  commands.clear();
  desktop::Get().native->SetMenuBar(root ? MakeEntries(*root) : std::vector<desktop::MenuEntry>(),
                                    [this](const void* menu, std::vector<desktop::MenuEntry>& entries) {
                                      const auto node = static_cast<const FWUserOp*>(menu);
                                      if (HasNode(node)) OnInitMenuPopup(*node, entries);
                                    });
}

void FWMenuMgr::OnInitMenuPopup(const FWUserOp& menu, std::vector<desktop::MenuEntry>& entries) {
  UpdateAll(0);
  const FWWindow* const focus = FWEventDispatcher::Instance().GetFocusWindow();
  const bool isBlocked =
      focus && focus->GetKind() == FWWindow::kModal && menu.HasFlags(FWUserOp::kHasNoIcons);
  FWUserOp* node = menu.GetFirstItem();
  for (desktop::MenuEntry& entry : entries) {
    if (!node) return;
    entry.isGrey = isBlocked || IsGrey(*node);
    if (node->HasFlags(FWUserOp::kCheckable)) entry.isChecked = node->HasFlags(FWUserOp::kChecked);
    if (node->HasFlags(FWUserOp::kTitleChanged)) entry.text = TextOf(*node);
    node->SetFlags(FWUserOp::kTitleChanged, false);
    node = node->GetNext();
  }
}

// ---- What is chosen ----

static void ToggleMark(FWUserOp& node) {
  if (node.HasFlags(FWUserOp::kCheckable) && !node.HasFlags(FWUserOp::kDisabled)) {
    node.SetFlags(FWUserOp::kChecked, !node.HasFlags(FWUserOp::kChecked));
  }
}

bool FWMenuMgr::OnCommand(int32_t number) {
  if (number < 0 || number >= int32_t(commands.size())) return false;
  FWUserOp* const node = commands[size_t(number)];
  if (!HasNode(node)) return false;  // deleted since the menu bar was built
  ToggleMark(*node);
  node->Execute();
  return true;
}

static bool Run(FWUserOp* node) {
  if (!node || node->HasFlags(FWUserOp::kDisabled)) return false;
  ToggleMark(*node);
  node->Execute();
  return true;
}

bool FWMenuMgr::ExecuteByPath(std::string_view path) {
  UpdateAll(0);
  return root && Run(root->FindByPath(path));
}

bool FWMenuMgr::DoMenuKey(char character, uint16_t modifiers) {
  UpdateAll(0);
  if (character >= 'a' && character <= 'z') character = char(character - 'a' + 'A');
  return root && Run(root->FindByKey(character, modifiers));
}
