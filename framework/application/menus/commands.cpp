#include "framework/application/menus/commands.h"

#include <algorithm>

#include "common/four_char_code.h"
#include "framework/application/events/event.h"
#include "framework/foundation/text/text.h"

// ---- A node ----

FWUserOp::FWUserOp(const FWMenuDescription& description)
    : title(description.title),
      command(description.command),
      flags(description.flags),
      iconNumber(description.icon),
      secondIconNumber(description.secondIcon),
      icon(LoadIcon(iconNumber)),
      secondIcon(LoadIcon(secondIconNumber)),
      key(description.key),
      modifiers(description.modifiers),
      update(description.update),
      execute(description.execute),
      third(description.third) {
  if (flags & kSeparator) flags |= kDisabled;
}

FWUserOp::~FWUserOp() {
  Unlink();
  ReleaseIcons();
}

bool FWUserOp::SetTitle(std::string_view text) {
  if (FWStringsEqual(text, title)) return false;
  title = text;
  flags |= kTitleChanged;
  return true;
}

void FWUserOp::Assign(const FWUserOp& other) {
  if (&other == this) return;
  SetTitle(other.title);
  SetIcons(other.iconNumber, other.icon, other.secondIconNumber, other.secondIcon);
  command = other.command;
  flags = other.flags | kIconsAreShared;
  key = other.key;
  modifiers = other.modifiers;
  update = other.update;
  execute = other.execute;
  third = other.third;
  Unlink();
  bounds = other.bounds;
  layoutValue = other.layoutValue;
}

void FWUserOp::UpdateFrom(const FWUserOp& other) {
  SetTitle(other.title);
  SetIcons(other.iconNumber, other.icon, other.secondIconNumber, other.secondIcon);
  command = other.command;
  if (other.update) update = other.update;
  if (other.execute) execute = other.execute;
  if (other.third) third = other.third;
}

// ---- Icons ----

DiskImage* FWUserOp::LoadIcon(int32_t number) {
  DiskImage* const picture = DiskImage::GetImage(number, FourCC("PICT"));
  return picture ? picture : DiskImage::GetImage(number, FourCC("cicn"));
}

void FWUserOp::ReleaseIcons() {
  if (flags & kIconsAreShared) return;
  DiskImage::ReleaseImage(icon);
  DiskImage::ReleaseImage(secondIcon);
}

void FWUserOp::SetIcons(int32_t number, DiskImage* newIcon, int32_t secondNumber, DiskImage* newSecondIcon) {
  ReleaseIcons();
  flags |= kIconsAreShared;
  iconNumber = number;
  icon = newIcon;
  secondIconNumber = secondNumber;
  secondIcon = newSecondIcon;
}

// ---- Place in the tree ----

void FWUserOp::InsertAfter(FWUserOp* node) {
  parent = node->parent;
  previous = node;
  next = node->next;
  if (next) next->previous = this;
  node->next = this;
}

void FWUserOp::InsertBefore(FWUserOp* node) {
  parent = node->parent;
  previous = node->previous;
  next = node;
  node->previous = this;
  if (previous) {
    previous->next = this;
  } else if (parent) {
    parent->SetFirstItem(this);
  }
}

void FWUserOp::Unlink() {
  if (previous) {
    previous->next = next;
  } else if (parent) {
    parent->SetFirstItem(next);
  }
  if (next) next->previous = previous;
  parent = next = previous = nullptr;
}

int32_t FWUserOp::GetIndex() const {
  int32_t index = 0;
  for (const FWUserOp* node = previous; node; node = node->previous) ++index;
  return index;
}

FWUserOp* FWUserOp::GetItem(int32_t index) const {
  FWUserOp* item = index < 0 ? nullptr : GetFirstItem();
  while (item && index-- > 0) item = item->next;
  return item;
}

FWUserOp* FWUserOp::GetLastItem() const {
  FWUserOp* item = GetFirstItem();
  while (item && item->next) item = item->next;
  return item;
}

// ---- Search ----

FWUserOp* FWUserOp::NextInTree(const FWUserOp* stop, int32_t* depth) const {
  if (FWUserOp* const child = GetFirstItem()) {
    if (depth) ++*depth;
    return child;
  }
  for (const FWUserOp* node = this; node && node != stop; node = node->parent) {
    if (node->next) return node->next;
    if (depth) --*depth;
  }
  return nullptr;
}

template <class Test>
static FWUserOp* Find(FWUserOp* first, const FWUserOp* stop, Test isWanted) {
  FWUserOp* node = first;
  while (node && !isWanted(*node)) node = node->NextInTree(stop);
  return node;
}

// Which child of the root is the node, or has it below. -1 for the root itself and for null.
static int32_t IndexBelow(const FWUserOp* root, const FWUserOp* node) {
  while (node && node != root && node->GetParent() != root) node = node->GetParent();
  return node && node != root ? node->GetIndex() : -1;
}

FWUserOp* FWUserOp::FindByKey(char wanted, uint16_t held, int32_t* index) {
  constexpr int32_t kModifiers =
      FWEvent::kCommand | FWEvent::kShift | FWEvent::kCapsLock | FWEvent::kOption | FWEvent::kControl;
  FWUserOp* const found = Find(this, this, [&](const FWUserOp& node) {
    return node.key == wanted && node.modifiers == (held & kModifiers);
  });
  if (index) *index = IndexBelow(this, found);
  return found;
}

FWUserOp* FWUserOp::FindByCommand(int32_t number, int32_t* index) {
  FWUserOp* const found = Find(this, this, [&](const FWUserOp& node) { return node.command == number; });
  if (index) *index = IndexBelow(this, found);
  return found;
}

FWUserOp* FWUserOp::FindByPath(std::string_view path, int32_t* index) {
  FWUserOp* found = path.find_first_not_of(':') == path.npos ? nullptr : this;
  while (found && !path.empty()) {
    const std::string_view part = path.substr(0, path.find(':'));
    path.remove_prefix(std::min(path.size(), part.size() + 1));
    if (part.empty()) continue;
    found = Find(found, this, [&](const FWUserOp& node) { return node.title == part; });
  }
  if (index) *index = IndexBelow(this, found);
  return found;
}

// ---- Items ----

FWOpItem::FWOpItem(const FWUserOp& other) : FWUserOp(FWMenuDescription()) { Assign(other); }

void FWOpItem::Assign(const FWUserOp& other) {
  FWUserOp::Assign(other);
  SetFlags(kMenu, false);
}

// ---- Menus ----

FWOpMenu::FWOpMenu(const FWMenuDescription& description) : FWUserOp(description) {
  SetFlags(kMenu, true);
  if (!description.table || description.count <= 0) return;
  bool hasIcons = false;
  for (int32_t i = 0; i < description.count; ++i) {
    const FWMenuDescription& entry = description.table[i];
    const bool isMenu = entry.table && entry.count > 0;
    FWUserOp* const item = isMenu ? static_cast<FWUserOp*>(new FWOpMenu(entry)) : new FWOpItem(entry);
    AppendItem(item);
    hasIcons |= item->GetIcon() != nullptr;
  }
  SetFlags(kHasNoIcons, !hasIcons);
}

FWOpMenu::FWOpMenu(const FWOpMenu& other) : FWUserOp(FWMenuDescription()) {
  Assign(other);
  for (const FWUserOp* item = other.firstItem; item; item = item->GetNext()) AppendItem(new FWOpItem(*item));
}

FWOpMenu::~FWOpMenu() {
  while (firstItem) delete GetLastItem();
}

void FWOpMenu::Assign(const FWUserOp& other) {
  if (&other == this) return;
  FWUserOp::Assign(other);
  while (firstItem) firstItem->Unlink();
}

int32_t FWOpMenu::CountItems() const {
  int32_t count = 0;
  for (const FWUserOp* item = firstItem; item; item = item->GetNext()) ++count;
  return count;
}

void FWOpMenu::AppendItem(FWUserOp* node) {
  if (!node) return;
  if (FWUserOp* const last = GetLastItem()) {
    node->InsertAfter(last);
  } else {
    node->parent = this;
    firstItem = node;
  }
}

void FWOpMenu::DeleteItem(int32_t index) { delete GetItem(index); }

void FWOpMenu::EnableItem(int32_t index, bool isEnabled) {
  if (FWUserOp* const item = GetItem(index)) item->SetFlags(kDisabled, !isEnabled);
}

void FWOpMenu::CheckItem(int32_t index, bool isChecked) {
  if (FWUserOp* const item = GetItem(index)) item->SetFlags(kChecked, isChecked);
}

// ---- Commands, in this menu and behind it ----

static FWUserOp* FindFrom(FWUserOp* first, int32_t number) {
  return Find(first, nullptr, [&](const FWUserOp& node) { return node.GetCommand() == number; });
}

void FWOpMenu::EnableCommand(int32_t number, bool isEnabled) {
  if (FWUserOp* const node = FindFrom(firstItem, number)) node->SetFlags(kDisabled, !isEnabled);
}

void FWOpMenu::CheckCommand(int32_t number, bool isChecked) {
  if (FWUserOp* const node = FindFrom(firstItem, number)) node->SetFlags(kChecked, isChecked);
}

void FWOpMenu::DeleteCommand(int32_t number) { delete FindFrom(firstItem, number); }

FWUserOp* FWOpMenu::FindSameCommand() const {
  return Find(firstItem, nullptr, [&](const FWUserOp& node) {
    return node.GetCommandCallback() == GetCommandCallback() && node.GetIcon() == GetIcon();
  });
}
