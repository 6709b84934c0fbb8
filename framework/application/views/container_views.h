#pragma once

#include "framework/application/views/named_view.h"
#include "framework/foundation/objects/dep_reference.h"

// Holds other views.
class FWGroupControl : public FWView {
 public:
  bool IsContainer() const override { return true; }
};

// The root of a window's views.
class ParentWindow : public FWNamedView<ParentWindow, FWGroupControl> {
 public:
  static constexpr const char* kClassName = "ParentWindow";
  static constexpr int32_t kClassIcon = 2014;

  ParentWindow() { SetVisible(false); }
  const FWString& GetName() const override;
  void SetBounds(const FWRect& rect) override;  // tells all views
};

// A page of a branching control.
class BranchItem : public FWNamedView<BranchItem, FWGroupControl> {
 public:
  static constexpr const char* kClassName = "BranchItem";
  static constexpr int32_t kClassIcon = 2015;

  const FWString& GetName() const override;
  bool AcceptsHits() const override { return false; }  // but its views do
};

// Shows one of its pages at a time. Pages are counted from 0, and are its children up to the first that is
// none.
class FWBranchingControl : public FWView {
 public:
  ~FWBranchingControl() override { currentBranch.Set(nullptr); }
  bool IsContainer() const override { return true; }
  void SetVisible(bool flag) override;

  int32_t GetBranchCount() const { return branchCount; }
  int32_t GetCurrentIndex() const { return currentIndex; }  // -1 for none
  BranchItem* GetCurrentBranch() const { return currentBranch.Get(); }
  BranchItem* GetBranch(int32_t index) const;
  void SetBranchCount(int32_t count);
  void SetCurrentBranch(int32_t index);  // without drawing
  void RemoveBranch(int32_t index);
  void UpdateBranches();

  void Read(GlobalSerialStream& stream) override;
  void ResolveReferences(GlobalSerialStream& stream) override;
  void Write(GlobalSerialStream& stream) override;

 private:
  int32_t branchCount = 0;
  int32_t currentIndex = -1;
  DepReference<BranchItem> currentBranch{this, false};
  int32_t storedBranch = 0;  // a reference, until it is resolved
};
