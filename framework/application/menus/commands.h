#pragma once

#include <string_view>

#include "framework/foundation/pictures/colors.h"
#include "framework/foundation/pictures/geometry.h"
#include "framework/foundation/resources/disk_image.h"

class FWUserOp;
using FWOpCallback = int (*)(FWUserOp* node);

// Declares a menu or a command. A record with a table of its own is a menu.
struct FWMenuDescription {
  std::string_view title = {};
  int32_t command = 0;
  uint32_t flags = 0;
  int32_t icon = 0, secondIcon = 0;  // resources; 0 for none
  FWOpCallback update = nullptr;     // brings the node up to date before it is shown or its key is used
  FWOpCallback execute = nullptr;
  FWOpCallback third = nullptr;
  char key = 0;
  uint16_t modifiers = 0;  // bits of FWEvent
  const FWMenuDescription* table = nullptr;
  int32_t count = 0;
};

// A command or a menu, in the tree that every menu bar and popup menu is made from.
class FWUserOp {
 public:
  enum Flags : uint32_t {
    kCheckable = 0x4,  // each use turns its mark on or off
    kSeparator = 0x8,  // always disabled too
    kDisabled = 0x10,
    kHighlighted = 0x20,
    kChecked = 0x40,
    kMenu = 0x80,
    kTitleChanged = 0x1000,
    kHasNoIcons = 0x2000,      // none of the menu's items
    kIconsAreShared = 0x8000,  // and released by their owner
  };

  explicit FWUserOp(const FWMenuDescription& description);
  virtual ~FWUserOp();
  FWUserOp(const FWUserOp&) = delete;

  virtual FWUserOp* GetFirstItem() const { return nullptr; }
  virtual int32_t CountItems() const { return 0; }
  virtual int Update() { return update ? update(this) : 0; }
  virtual int Execute() { return execute ? execute(this) : 0; }
  virtual int CallThird() { return third ? third(this) : 0; }
  virtual void Assign(const FWUserOp& other);  // all but its place in the tree; shares the icons
  void CopyFrom(const FWUserOp& other) { Assign(other); }
  void UpdateFrom(const FWUserOp& other);  // title, icons, number and the callbacks that it has

  const FWString& GetTitle() const { return title; }
  bool SetTitle(std::string_view text);  // whether it differs
  int32_t GetCommand() const { return command; }
  bool HasFlags(uint32_t mask) const { return (flags & mask) == mask; }
  uint32_t GetFlags() const { return flags; }
  void SetFlags(uint32_t mask, bool areSet) { flags = areSet ? flags | mask : flags & ~mask; }
  char GetKey() const { return key; }
  uint16_t GetKeyModifiers() const { return modifiers; }
  FWOpCallback GetCommandCallback() const { return execute; }

  void SetIcons(int32_t number, DiskImage* newIcon, int32_t secondNumber, DiskImage* newSecondIcon);
  DiskImage* GetIcon() const { return icon; }
  const FWColor& GetColor() const { return color; }
  void SetColor(const FWColor& newColor) { color = newColor; }

  FWUserOp* GetParent() const { return parent; }
  FWUserOp* GetNext() const { return next; }
  int32_t GetIndex() const;                // among its peers, from 0
  FWUserOp* GetItem(int32_t index) const;  // from 0; null when there is none
  FWUserOp* GetLastItem() const;
  void InsertAfter(FWUserOp* node);
  void InsertBefore(FWUserOp* node);
  void Unlink();

  // In preorder, without going on behind `stop`. The depth changes with each level.
  FWUserOp* NextInTree(const FWUserOp* stop, int32_t* depth = nullptr) const;

  // This node or the first one below it. The index is that of its child in which the node was found, or -1.
  FWUserOp* FindByKey(char wanted, uint16_t held, int32_t* index = nullptr);
  FWUserOp* FindByCommand(int32_t number, int32_t* index = nullptr);
  FWUserOp* FindByPath(std::string_view path, int32_t* index = nullptr);  // "File:Open..."

  FWRect bounds;              // as a popup menu places the item
  int32_t layoutValue = 0;    // for its use
  int16_t updateContext = 0;  // set before `update` is called

 protected:
  virtual void SetFirstItem(FWUserOp* /*node*/) {}

 private:
  friend class FWOpMenu;  // links its first item
  static DiskImage* LoadIcon(int32_t number);
  void ReleaseIcons();

  FWDynamicString title;
  int32_t command;
  uint32_t flags;
  int32_t iconNumber, secondIconNumber;
  DiskImage *icon, *secondIcon;  // null when there is none
  char key;
  uint16_t modifiers;
  FWOpCallback update, execute, third;
  FWColor color = kFWBlack;
  FWUserOp *parent = nullptr, *next = nullptr, *previous = nullptr;
};

class FWOpItem : public FWUserOp {
 public:
  explicit FWOpItem(const FWMenuDescription& description) : FWUserOp(description) {}
  explicit FWOpItem(const FWUserOp& other);  // a copy
  void Assign(const FWUserOp& other) override;
};

// Owns its items.
class FWOpMenu : public FWUserOp {
 public:
  explicit FWOpMenu(const FWMenuDescription& description);
  explicit FWOpMenu(const FWOpMenu& other);  // its own menus become plain items
  ~FWOpMenu() override;
  void Assign(const FWUserOp& other) override;

  FWUserOp* GetFirstItem() const override { return firstItem; }
  int32_t CountItems() const override;
  void AppendItem(FWUserOp* node);
  void DeleteItem(int32_t index);
  void EnableItem(int32_t index, bool isEnabled);
  void CheckItem(int32_t index, bool isChecked);

  // The first node with the number, in this menu and then in all that follows it.
  void EnableCommand(int32_t number, bool isEnabled);
  void CheckCommand(int32_t number, bool isChecked);
  void DeleteCommand(int32_t number);
  FWUserOp* FindSameCommand() const;  // as this menu's own

 protected:
  void SetFirstItem(FWUserOp* node) override { firstItem = node; }

 private:
  FWUserOp* firstItem = nullptr;
};
