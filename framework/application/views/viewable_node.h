#pragma once

#include "framework/application/drawing/draw_context.h"

// What an outline shows as an item: views of a window, rows of a list.
class FWViewableNode {
 public:
  virtual ~FWViewableNode() = default;

  virtual const FWString& GetName() const = 0;
  virtual bool CanRename() const { return false; }
  virtual void SetName(const FWString& /*name*/) {}

  virtual FWViewableNode* NextPeer() const { return nullptr; }
  virtual FWViewableNode* PreviousPeer() const { return nullptr; }
  virtual FWViewableNode* FirstChild() const { return nullptr; }
  virtual FWViewableNode* Parent() const { return nullptr; }

  virtual ImageBuffer* GetIcon() const { return nullptr; }
  virtual void SetIcon(ImageBuffer* /*icon*/) {}

  // Three columns of flags. The third one marks a single item.
  virtual bool HasColumn1() const { return false; }
  virtual bool GetColumn1() const { return false; }
  virtual bool CanChangeColumn1() const { return true; }
  virtual void SetColumn1(bool /*state*/) {}
  virtual bool HasColumn2() const { return false; }
  virtual bool GetColumn2() const { return false; }
  virtual bool CanChangeColumn2() const { return true; }
  virtual void SetColumn2(bool /*state*/) {}
  virtual bool HasColumn3() const { return false; }
  virtual bool GetColumn3() const { return false; }
  virtual void SetColumn3(bool /*state*/) {}

  virtual bool IsExpanded() const { return true; }
  virtual void SetExpanded(bool /*isExpanded*/) {}
  virtual bool IsSelected() const { return false; }
  virtual void SetSelected(bool /*isSelected*/) {}
  virtual void Activate() {}  // an arrow key moved here
  virtual void Open() {}      // a double click

  virtual bool IsDimmed() const { return false; }
  virtual void SetDimmed(bool /*isDimmed*/) {}
  virtual bool IsBold() const { return false; }
  virtual void SetBold(bool /*isBold*/) {}
  virtual bool IsItalic() const { return false; }
  virtual void SetItalic(bool /*isItalic*/) {}
  virtual FWColor GetTextColor() const { return kFWBlack; }

  // To move items by dragging.
  virtual bool CanDrag() const { return false; }
  virtual bool CanAccept(FWViewableNode* /*item*/) const { return false; }  // null asks in general
  virtual void Unlink() {}
  virtual void InsertAsFirstChildOf(FWViewableNode* /*item*/) {}
  virtual void InsertAfter(FWViewableNode* /*item*/) {}
  virtual void InsertBefore(FWViewableNode* /*item*/) {}
  virtual bool CanDelete() const { return false; }

  virtual bool HasIconAction() const { return false; }  // a click on the icon does not select then
  virtual void IconAction() {}

  virtual void DrawName(FWDrawContext& context, const FWPoint& baseline) const;
  virtual int32_t GetNameWidth(const FWDrawContext& context) const;
};

// Walks items as an outline shows them.
class FWViewableIterator {
 public:
  // `allNodes` goes into collapsed items too, `pastRoot` on to the peers behind the root.
  FWViewableIterator(FWViewableNode* root, bool allNodes, bool pastRoot)
      : root(root), current(root), allNodes(allNodes), pastRoot(pastRoot) {}

  void Reset(FWViewableNode* newRoot = nullptr);  // the same root, for null
  FWViewableNode* Next();                         // null at the end
  FWViewableNode* GetCurrent() const { return current; }
  int32_t GetDepth() const { return depth; }
  void SetStop(FWViewableNode* node) { stop = node; }  // its children are left out

 private:
  FWViewableNode* NextUpwards();

  FWViewableNode* root;
  FWViewableNode* current;
  FWViewableNode* stop = nullptr;
  int32_t depth = 0;
  const bool allNodes, pastRoot;
};
