#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "framework/application/views/view.h"
#include "framework/controls/outline/outline_images.h"
#include "framework/controls/outline/outline_layout.h"
#include "framework/controls/outline/outline_mouse.h"
#include "framework/controls/outline/outline_renaming.h"
#include "framework/controls/outline/outline_rows.h"
#include "framework/controls/scroller.h"

// What the target is told about, while it is told.
enum OutlineNote : int32_t {
  kOutlineNoNote,  // a click for help
  kOutlineNoteColumn2,
  kOutlineNoteColumn1,
  kOutlineNoteWillSelect,  // something else, soon
  kOutlineNoteSelected,
  kOutlineNoteMoved,
  kOutlineNoteOpened,
  kOutlineNoteIconClick,
};

// Shows items and what they contain, one below the other. The items belong to somebody else, and know
// themselves whether they are selected. Who removes items tells it before, with WillRemove().
class FWOutlineView : public FWView {
 public:
  static constexpr const char* kClassName = "FWOutlineView";

  FWOutlineView();
  ~FWOutlineView() override;
  bool HandleMessage(Dependable* sender, int32_t message) override;
  void Init(FWWindow* window, const FWRect& rect, uint32_t newFlags);
  FWStr<255> GetClassName() const override { return FWStr<255>(kClassName); }
  void Read(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

  // ---- Items ----

  FWViewableNode* GetFirstRoot() const { return firstRoot; }
  void SetFirstRoot(FWViewableNode* node);
  static void GSetFirstRoot(FWWindow* window, int32_t id, FWViewableNode* node, bool redraws);  // always does
  void Refresh();                               // after changes of the items
  void WillRemove(const FWViewableNode* item);  // and what it contains

  // Behind an item, or else first in a parent, or else before all.
  void InsertNode(FWViewableNode* item, FWViewableNode* after, FWViewableNode* parent, bool selects,
                  bool renames);

  // ---- Settings; a Refresh() shows them ----

  bool HasFlags(uint32_t mask) const { return (flags & mask) == mask; }
  void SetFlags(uint32_t mask) { ChangeFlags(flags | mask); }
  void ClearFlags(uint32_t mask) { ChangeFlags(flags & ~mask); }
  void SetFrameStyle(bool newIsSunken) { isSunken = newIsSunken; }
  virtual ImageBuffer* GetImage(int32_t index) const { return images.Get(index); }
  virtual int32_t SetImage(int32_t index, ImageBuffer* /*image*/) { return index; }

  // ---- Drawing and scrolling ----

  OutlineLayout GetLayout() const;
  FWTextStyle GetTextStyle() const;  // of plain items
  void SetBounds(const FWRect& rect) override;
  FWRect GetContentRect() const override { return GetLayout().GetContents(); }
  void Draw(FWDrawContext& context) override;
  void RedrawNode(const FWViewableNode* item);  // at once
  void InvalidateNodeRow(const FWViewableNode* item);
  void InvalidateColumn(int32_t column);  // 1 to 3

  void AddScroller();  // the vertical one
  void AddHScroller();
  void RemoveScroller();
  void RemoveHScroller();
  int32_t ScrollToItem(FWViewableNode* item, bool selects);  // its row; -1 when it is not shown

  // ---- Mouse, keys and the Edit commands ----

  bool DoMouseDown(FWEvent& event) override;
  bool MouseWithin() override;
  bool SetKeyFocus(bool hasFocus) override { return editor && editor->SetKeyFocus(hasFocus); }
  void FinishTyping() override { EndRename(true); }
  bool DoKeyDown(FWEvent& event) override;
  bool DoAutoKey(FWEvent& event) override;
  bool DoCut(FWEvent& event) override { return editor && editor->DoCut(event); }
  bool DoCopy(FWEvent& event) override { return editor && editor->DoCopy(event); }
  bool DoPaste(FWEvent& event) override { return editor && editor->DoPaste(event); }
  bool DoClear(FWEvent& event) override { return !editor || editor->DoClear(event); }
  bool DoSelectAll(FWEvent& event) override;
  bool DoSelectNone(FWEvent& event) override;
  bool CanCut() override { return editor && editor->CanCut(); }
  bool CanCopy() override { return editor && editor->CanCopy(); }
  bool CanPaste() override { return editor && editor->CanPaste(); }
  bool CanClear() override;
  bool CanSelectAll() override { return editor ? editor->CanSelectAll() : firstRoot != nullptr; }
  bool CanSelectNone() override { return editor ? editor->CanSelectNone() : firstRoot != nullptr; }

  int32_t GetHitPart() const { return note; }              // an OutlineNote
  FWViewableNode* GetHitNode() const { return noteItem; }  // null for none, or several

  // And tells the target. False when that closed the window.
  bool ClearSelection();

  bool BeginRename();  // the selected item; false when that can't be
  void EndRename(bool keeps);
  bool IsRenaming() const { return editor != nullptr; }

 protected:
  // Among all rows, with those that are scrolled out of sight.
  virtual int32_t CountRows() const;
  virtual int32_t FindRow(const FWViewableNode* item) const;  // -1 when it is not shown

  void InvalidateArea(FWRect area) const;

 private:
  friend OutlineMouse;
  friend class OutlineRowDrag;

  void ForgetItems(const OutlineMouse::IsGone& areGone);
  bool ShowsVScroller() const { return vScroller && !HasFlags(kOutlineNoVScroller); }
  bool ShowsHScroller() const { return hScroller && !HasFlags(kOutlineNoHScroller); }
  FWRect GetVisibleContent() const;
  void ChangeFlags(uint32_t newFlags) {
    flags = newFlags;
    areRowsFound = false;
  }

  // What can be seen. It is found out when it is needed, not after each change.
  const std::vector<OutlineRow>& GetRows();
  void FindRows();
  void PlaceRows();
  void SetRange(Scroller& scroller, int32_t visible, int64_t total) const;
  void UpdateVRange();
  void UpdateHRange();
  void ResetHRange();
  int32_t FindVisibleRow(const FWViewableNode* item);  // -1 when it can't be seen
  FWViewableNode* GetVisibleItem(int32_t row) const;   // null when there is none

  using DrawOver = std::function<void(FWDrawContext& context)>;
  void DrawContents(FWDrawContext& context, const FWRect& wanted);
  void RedrawContents(const DrawOver& drawOver = nullptr);  // at once; the next time is without what is over

  bool CanScroll() const;
  Scroller* FindScroller(const FWPoint& point) const;
  void ShowScrolled();                       // when the scrollers' values have changed
  FWPoint ScrollBy(int32_t dh, int32_t dv);  // how far it went

  // Tells the target, which may do anything. False when the window is gone, and this view with it.
  bool Notify(OutlineNote newNote, FWViewableNode* item = nullptr);
  FWPoint GetMouse() const;  // as bounds count
  void HandleNavigationKey(const FWEvent& event);
  void MoveActivation(bool isForwards);

  FWRect GetEditorRect(int32_t row) const;
  void PlaceEditor();

  const OutlineImagesUser images;
  uint32_t flags = 0;
  int16_t rowHeight = 16, iconWidth = 16;
  bool isSunken = true;

  FWViewableNode* firstRoot = nullptr;
  std::vector<OutlineRow> rows;  // those that fit, and two
  bool areRowsFound = false;
  int32_t firstVisibleRow = 0;  // of the rows above
  int32_t widestRight = 0;      // of a name, as if nothing was scrolled
  std::unique_ptr<Scroller> hScroller, vScroller;

  OutlineMouse mouse{*this};
  std::unique_ptr<OutlineNameEditor> editor;  // while there is a name to change
  OutlineNote note = kOutlineNoNote;
  FWViewableNode* noteItem = nullptr;
};
