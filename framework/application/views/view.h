#pragma once

#include <memory>
#include <vector>

#include "framework/application/events/event_handler.h"
#include "framework/application/views/viewable_node.h"
#include "framework/foundation/objects/dependable.h"
#include "framework/foundation/objects/preorder_traversal.h"
#include "framework/foundation/streams/serial_streams.h"

class FWWindow;

// A rectangle in a window that draws itself and takes clicks and keys. Views form a tree; the bounds of each
// are in the coordinates of its parent.
class FWView : public FWEventHandler,
               public Dependable,
               public TreeNode<FWView>,
               public FWViewableNode,
               public SerialObject {
 public:
  FWView() = default;
  ~FWView() override;  // of this one alone, which is out of the tree by then; see DeleteChildren()
  bool HandleMessage(Dependable* sender, int32_t message) override;  // lets go of what is being deleted

  // ---- Events ----

  // A delegate, if there is one, gets a view's mouse and key events.
  bool DoMouseDown(FWEvent& event) override { return delegate && delegate->DoMouseDown(event); }
  bool DoMouseUp(FWEvent& event) override { return delegate && delegate->DoMouseUp(event); }
  bool DoKeyDown(FWEvent& event) override { return delegate && delegate->DoKeyDown(event); }
  bool DoAutoKey(FWEvent& event) override { return delegate && delegate->DoAutoKey(event); }
  bool DoKeyUp(FWEvent& event) override { return delegate && delegate->DoKeyUp(event); }
  bool DoContextClick(FWEvent& event) override;
  FWEventHandler* NextHandler(FWEvent& event) override;  // the window
  virtual void SetDelegate(FWEventHandler* handler) { delegate = handler; }
  virtual FWEventHandler* GetDelegate() const { return delegate; }

  virtual bool SetKeyFocus(bool /*hasFocus*/) { return false; }  // for typing
  virtual void FinishTyping() {}  // before a click elsewhere in the window, and before Tab
  virtual bool MouseEnter() { return false; }
  virtual bool MouseWithin() { return false; }
  virtual bool MouseLeave();
  virtual bool ShowHelp();
  virtual bool HideHelp() { return false; }

  // Of the view that has the typing.
  virtual bool DoCut(FWEvent& /*event*/) { return false; }
  virtual bool DoCopy(FWEvent& /*event*/) { return false; }
  virtual bool DoPaste(FWEvent& /*event*/) { return false; }
  virtual bool DoClear(FWEvent& /*event*/) { return false; }
  virtual bool DoSelectAll(FWEvent& /*event*/) { return false; }
  virtual bool DoSelectNone(FWEvent& /*event*/) { return false; }
  virtual bool CanCut() { return false; }
  virtual bool CanCopy() { return false; }
  virtual bool CanPaste() { return false; }
  virtual bool CanClear() { return false; }
  virtual bool CanSelectAll() { return false; }
  virtual bool CanSelectNone() { return false; }

  // Tell the target, which is the window unless it was changed. False when there is none.
  bool NotifyControlChanged(FWView* view, int32_t phase);
  bool NotifyControlHit(FWView* view);
  bool NotifyContextHit(FWView* view);
  bool NotifyHitWithEvent(FWView* view, const FWEvent* event);

  // ---- Place and state ----

  virtual void SetWindow(FWWindow* newWindow);  // gives a new view its id and its place in the tab order
  FWWindow* GetWindow() const { return window; }
  virtual const FWRect& GetBounds() const { return bounds; }
  virtual void SetBounds(const FWRect& rect) { bounds = rect; }
  virtual FWRect GetContentRect() const { return bounds; }  // where children lie
  const FWPoint& GetLocation() const { return location; }   // the origin that it adds for them
  void SetLocation(const FWPoint& point) { location = point; }

  virtual void SetVisible(bool flag);
  virtual bool IsVisible() const { return visible; }
  virtual void VisibilityChanged();  // its own, or that of a view around it
  virtual void SetDisabled(bool flag) { disabled = flag; }
  bool IsDisabled() const { return disabled; }
  bool AncestorsShown() const;  // the window and every ancestor
  bool CanBeSeen() const { return IsVisible() && AncestorsShown(); }
  bool HasDisabledAncestor() const;
  bool IsUsable() const;  // takes clicks and keys

  void SetID(int32_t newID) { id = newID; }
  int32_t GetID() const { return id; }
  void SetDrawImmediate(bool flag) { drawImmediate = flag; }
  bool GetDrawImmediate() const { return drawImmediate; }
  void SetHelp(std::unique_ptr<FWString> text) { help = std::move(text); }
  const FWString* GetHelp() const { return help.get(); }
  const FWString& GetViewName() const { return viewName; }  // from the layout
  void SetViewName(std::string_view name) { viewName = name; }

  void AddToTabList();
  bool IsInTabList() const { return inTabList; }
  int32_t GetTabOrder() const { return tabOrder; }
  void SetTabOrder(int32_t order) { tabOrder = order; }
  void SetDefaultButton();  // Return activates this one alone of its window
  void SetCancelButton();   // Escape
  bool IsDefaultButton() const { return isDefaultButton; }
  bool IsCancelButton() const { return isCancelButton; }

  virtual void ResetValue() {}
  virtual void Flash() {}  // shows that a key pressed it
  virtual void WindowBoundsChanged() {}
  virtual FWView* Duplicate(const FWPoint& /*offset*/) { return nullptr; }  // in the same window
  virtual int32_t ConstrainHandle(int32_t code) const { return code; }

  virtual bool Contains(const FWPoint& point) const { return bounds.Contains(point); }  // in the parent
  virtual bool IsContainer() const { return false; }
  virtual bool AcceptsHits() const { return true; }
  virtual bool StopsHitSearch() const { return false; }  // its children get no clicks

  // ---- Coordinates ----

  FWPoint GetParentOffset() const;  // of the parent's coordinates from the window's content
  void GlobalToLocal(FWPoint* point) const;
  void LocalToGlobal(FWPoint* point) const;
  void GlobalToLocalRect(FWRect* rect) const;
  void LocalToGlobalRect(FWRect* rect) const;
  FWRect GetWindowBounds() const;
  FWRect GetVisibleRect() const;
  FWRect GetMovedBounds(const FWPoint& offset) const;  // for a duplicate

  // ---- Drawing ----

  virtual void Draw(FWDrawContext& /*context*/) {}  // in the parent's coordinates, on what lies behind it
  virtual FWRect GetDrawnRect() const;              // where it does, which reaches beyond the bounds
  void DrawClipped(FWDrawContext& context);         // inside what can be seen of it
  void Invalidate();                                // draws it again with the next update
  FWTextStyle GetWindowFont() const;                // the usual one without a window

  // ---- The tree, as an outline shows it too ----

  FWView* Parent() const override { return TreeNode::Parent(); }
  FWView* FirstChild() const override { return TreeNode::FirstChild(); }
  FWView* NextPeer() const override { return TreeNode::NextPeer(); }
  FWView* PreviousPeer() const override { return TreeNode::PreviousPeer(); }
  const FWString& GetName() const override;  // of the class
  void DeleteChildren();                     // the last first, each after its own
  void DeleteTree();                         // with the view itself

  // ---- Window layouts ----

  virtual FWStr<255> GetClassName() const { return GetName(); }
  virtual void Read(GlobalSerialStream& stream);
  virtual void ResolveReferences(GlobalSerialStream& stream);  // when all views of the layout are there
  virtual void Write(GlobalSerialStream& stream);

  // One record. Null when its class is unknown or the record too short; the stream goes on behind it in any
  // case.
  static FWView* CreateFromStream(GlobalSerialStream& stream);

  struct StoredLinks {  // references
    int32_t parent = 0, firstChild = 0, nextPeer = 0;
    std::vector<int32_t> dependents;
  };
  const StoredLinks* GetStoredLinks() const { return storedLinks.get(); }  // until they are resolved

 private:
  friend class FWViewMngr;

  template <class Visit>
  void VisitWindow(Visit visit);  // all views that share its window
  void ReadDependable(GlobalSerialStream& stream);
  void ReadTreeNode(GlobalSerialStream& stream);
  void WriteDependable(GlobalSerialStream& stream);
  void WriteTreeNode(GlobalSerialStream& stream);

  bool visible = true;
  bool disabled = false;
  bool drawImmediate = false;
  bool isDefaultButton = false, isCancelButton = false;
  bool marked = false;  // by a layout tool
  bool inTabList = false;
  FWEventHandler* delegate = nullptr;
  FWWindow* window = nullptr;
  FWPoint location;
  FWRect bounds;
  FWDynamicString viewName;
  int32_t id = 0;
  int32_t tabOrder = 0;
  std::unique_ptr<FWString> help;
  std::unique_ptr<StoredLinks> storedLinks;
};
