#pragma once

#include <vector>

#include "framework/application/views/shared_images.h"
#include "framework/application/views/view.h"

struct FWWindowLayout;

// The views of a window: their tree, which it can read from a layout, the order of the Tab key, and who is
// typed into.
class FWViewMngr : public Dependable {
 public:
  explicit FWViewMngr(FWWindow* window);
  ~FWViewMngr() override;
  bool HandleMessage(Dependable* sender, int32_t message) override;

  // A 'WINT' resource. The window takes the size of it, and the first time is put in the middle. False when
  // there is none, or a damaged one; then all stays as it was.
  bool LoadFromResource(int32_t newLayoutID);
  bool MakeEmptyTree();
  void DeleteTree();
  static FWWindow* GetLoadingWindow();  // the last one whose layout was read; null once it is gone

  FWView* GetViewTree() const { return root; }
  FWView* FindViewByID(int32_t id) const;
  void AddView(FWView* view);  // to the innermost container around it
  int32_t TakeID() { return ++idCounter; }
  int32_t GetIDCounter() const { return idCounter; }

  void SetKeyView(FWView* view);
  FWView* GetKeyView() const { return keyView; }
  void FinishTyping();                                    // of the key view
  void CheckKeyView();                                    // one that can't be seen is typed into no more
  void SetHandlesKeys(bool flag) { handlesKeys = flag; }  // whether it is asked first
  bool GetHandlesKeys() const { return handlesKeys; }
  FWView* GetDefaultButton() const;
  FWView* GetCancelButton() const;
  void SetViewDisabled(int32_t id, bool flag, FWView* view = nullptr);  // redraws it

  // In the content of the window. The deepest one, or null.
  FWView* HitTest(const FWPoint& point, bool includeDisabled) const;
  FWView* HandleEvent(FWEvent& event);  // answers the view that is to have it

  void Draw(FWDrawContext& context);
  void DrawTree(FWDrawContext& context, FWView* view);
  void ShowViews();
  void HideViews();

  // As the view that is typed into does them.
  bool DoCut(FWEvent& event) { return keyView && keyView->DoCut(event); }
  bool DoCopy(FWEvent& event) { return keyView && keyView->DoCopy(event); }
  bool DoPaste(FWEvent& event) { return keyView && keyView->DoPaste(event); }
  bool DoClear(FWEvent& event) { return keyView && keyView->DoClear(event); }
  bool DoSelectAll(FWEvent& event) { return keyView && keyView->DoSelectAll(event); }
  bool DoSelectNone(FWEvent& event) { return keyView && keyView->DoSelectNone(event); }
  bool CanCut() const { return keyView && keyView->CanCut(); }
  bool CanCopy() const { return keyView && keyView->CanCopy(); }
  bool CanPaste() const { return keyView && keyView->CanPaste(); }
  bool CanClear() const { return keyView && keyView->CanClear(); }
  bool CanSelectAll() const { return keyView && keyView->CanSelectAll(); }
  bool CanSelectNone() const { return keyView && keyView->CanSelectNone(); }

  // For layout tools.
  void RenumberViews();
  void ResetViews();
  void MarkView(FWDrawContext& context, FWView* view);
  void UnmarkView(FWDrawContext& context, FWView* view);
  void UnmarkAll(FWDrawContext& context);

  void AddToTabList(FWView* view);
  void Forget(FWView* view);  // which is being deleted

 private:
  FWView* FindFlagged(bool FWView::*flag) const;
  void GivePendingFocus();
  FWView* HandlePress(const FWEvent& event);
  FWView* HandleRelease(const FWEvent& event);
  FWView* HandleKey(FWEvent& event);
  void MoveKeyView(bool isBackwards);
  void TakeLayout(FWWindowLayout layout, GlobalSerialStream& stream);
  void FitWindow(bool isFirstTime);
  void DrawViews(FWDrawContext& context, FWView* tree, bool isDimmed);
  FWView* FindContainer(const FWRect& rect) const;

  const FWSharedImagesUser imagesUser;
  FWWindow* const window;  // which owns this
  std::vector<FWView*> tabList;
  int32_t idCounter = 0;
  FWView* root = nullptr;  // owned
  FWView* keyView = nullptr;
  int32_t layoutID = 0;
  bool handlesKeys = true;
  bool focusPending = true;  // the next drawing or event gives the key view its focus
};
