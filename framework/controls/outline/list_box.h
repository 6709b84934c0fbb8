#pragma once

#include <array>

#include "framework/application/windows/drag_and_drop.h"
#include "framework/controls/outline/outline_view.h"

class ListBox;

// A row. It belongs to its list.
class ListBoxItem : public FWViewableNode {
 public:
  ListBoxItem(ListBox& list, int32_t id, std::string_view name, ImageBuffer* icon);

  int32_t GetID() const { return id; }
  uint8_t GetStyle() const { return style; }  // bits of FWTextStyle
  void SetStyle(uint8_t bits) { style = bits; }

  const FWString& GetName() const override { return name; }
  bool CanRename() const override { return true; }
  void SetName(const FWString& newName) override { name = newName; }
  ListBoxItem* NextPeer() const override;
  ListBoxItem* PreviousPeer() const override;
  ImageBuffer* GetIcon() const override { return icon; }
  void SetIcon(ImageBuffer* newIcon) override { icon = newIcon; }
  bool HasColumn1() const override { return true; }
  bool GetColumn1() const override { return column1; }
  void SetColumn1(bool state) override { column1 = state; }
  bool HasColumn2() const override { return true; }
  bool GetColumn2() const override { return column2; }
  void SetColumn2(bool state) override { column2 = state; }
  bool IsSelected() const override { return selected; }
  void SetSelected(bool flag) override { selected = flag; }
  bool CanDrag() const override { return true; }
  void Unlink() override;
  void InsertAfter(FWViewableNode* item) override;
  void InsertBefore(FWViewableNode* item) override;
  void DrawName(FWDrawContext& context, const FWPoint& baseline) const override;
  int32_t GetNameWidth(const FWDrawContext& context) const override;

 private:
  friend class ListBox;
  void PutBack(int32_t place);
  FWTextStyle Styled(FWTextStyle font) const {
    font.style = style;
    return font;
  }

  ListBox& list;
  int32_t index = -1;  // in the list
  const int32_t id;
  FWDynamicString name;
  ImageBuffer* icon;  // not owned
  bool selected = false, column1 = false, column2 = true;
  uint8_t style = 0;
};

// What a list does with things that are dropped on it.
class ListBoxDrop {
 public:
  virtual ~ListBoxDrop() = default;
  virtual bool Accepts(const FWDragScrapList& scraps) = 0;
  virtual void Drop(const FWDragScrapList& scraps, ListBox& list) = 0;
  virtual bool MouseDown(FWEvent& event, ListBox& list) = 0;  // with the Alt key
};

// An outline with a single level, whose rows are its own. They count from 0; with an index that no row has,
// nothing happens.
class ListBox : public FWOutlineView, public FWDragReceiver {
 public:
  static constexpr const char* kClassName = "ListBox";

  ~ListBox() override;
  void Init(FWWindow* window, const FWRect& rect);
  FWView* Duplicate(const FWPoint& offset) override;
  FWStr<255> GetClassName() const override { return FWStr<255>(kClassName); }
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  int32_t CountItems() const { return int32_t(items.size()); }
  ListBoxItem* GetItem(int32_t index) const;
  int32_t GetItemIndex(const FWViewableNode* item) const;  // -1 when it is not here
  ListBoxItem* InsertItem(int32_t index, int32_t id, std::string_view name, ImageBuffer* icon = nullptr);
  ListBoxItem* AddFirst(std::string_view name, int32_t id = 0, ImageBuffer* icon = nullptr);
  ListBoxItem* AddLast(std::string_view name, int32_t id = 0, ImageBuffer* icon = nullptr);
  bool RemoveItem(int32_t index);
  void RemoveAllItems();

  // Without telling the target.
  void SelectItem(int32_t index);
  void DeselectItem(int32_t index);
  bool DeselectAll();                // whether any was selected
  int32_t GetSelectedIndex() const;  // the first one; -1 for none
  bool HasSelection() const { return GetSelectedIndex() >= 0; }
  bool HasSingleSelection() const;
  static bool ListHasSelection(FWWindow* window, int32_t id, FWView* view = nullptr);

  void ShowColumn2(bool flag);
  ImageBuffer* GetImage(int32_t index) const override;
  int32_t SetImage(int32_t index, ImageBuffer* image) override;  // null: the shared one
  void SetDropHandler(ListBoxDrop* handler);                     // not owned

  void SetBounds(const FWRect& rect) override;
  void Draw(FWDrawContext& context) override;
  void VisibilityChanged() override;
  bool DoMouseDown(FWEvent& event) override;

  void DragEnter(const FWPoint& point, const FWDragScrapList& scraps) override;
  void DragLeave(const FWPoint& /*point*/, const FWDragScrapList& /*scraps*/) override { MarkForDrop(false); }
  void Drop(const FWDragScrapList& scraps) override;

 protected:
  int32_t CountRows() const override { return CountItems(); }
  int32_t FindRow(const FWViewableNode* item) const override { return GetItemIndex(item); }

 private:
  friend class ListBoxItem;
  void PutIn(int32_t index, std::unique_ptr<ListBoxItem> item);
  std::unique_ptr<ListBoxItem> TakeOut(int32_t index);
  void UpdateDropArea();
  void MarkForDrop(bool flag);

  std::vector<std::unique_ptr<ListBoxItem>> items;
  std::vector<std::unique_ptr<ListBoxItem>> loose;                  // on their way to another place
  std::array<ImageBuffer*, OutlineImagesUser::kCount> ownImages{};  // not owned
  ListBoxDrop* dropHandler = nullptr;
  bool isMarked = false;  // would take what is dragged over it
};
