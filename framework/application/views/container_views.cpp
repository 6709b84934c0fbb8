#include "framework/application/views/container_views.h"

#include <algorithm>

#include "framework/application/views/view_factory.h"
#include "framework/application/views/view_manager.h"
#include "framework/application/windows/window.h"

static SubClassFactory<FWView, ParentWindow> parentWindowFactory(ParentWindow::kClassName);
static SubClassFactory<FWView, BranchItem> branchItemFactory(BranchItem::kClassName);

// Outlines show these in place of the names of the classes.
const FWString& ParentWindow::GetName() const {
  static const FWStr<31> name("Window");
  return name;
}
const FWString& BranchItem::GetName() const {
  static const FWStr<31> name("Branch");
  return name;
}

// ---- Windows ----

void ParentWindow::SetBounds(const FWRect& rect) {
  FWView::SetBounds(rect);
  PreorderTraversal<FWView> views(this, false);
  for (FWView* view = views.First(); view; view = views.Next()) view->WindowBoundsChanged();
}

// ---- Pages ----

static FWView* FindChild(const FWView& parent, int32_t index) {
  FWView* child = index < 0 ? nullptr : parent.FirstChild();
  for (; child && index > 0; --index) child = child->NextPeer();
  return child;
}

void FWBranchingControl::SetVisible(bool flag) {
  FWView::SetVisible(flag);
  if (currentBranch.Get()) currentBranch->SetVisible(flag);
}

BranchItem* FWBranchingControl::GetBranch(int32_t index) const {
  auto branch = index < 0 ? nullptr : dynamic_cast<BranchItem*>(FirstChild());
  for (; branch && index > 0; --index) branch = dynamic_cast<BranchItem*>(branch->NextPeer());
  return branch;
}

void FWBranchingControl::SetBranchCount(int32_t count) {
  for (int32_t missing = count - branchCount; missing > 0; --missing) {
    BranchItem* const branch = new BranchItem;
    branch->SetWindow(GetWindow());
    AddLastChild(branch);
  }
  if (count < branchCount) {
    while (FWView* const child = FindChild(*this, std::max(count, 0))) child->DeleteTree();
  }
  currentBranch.Set(GetBranch(0));
  branchCount = std::max(count, 0);
  UpdateBranches();
}

void FWBranchingControl::SetCurrentBranch(int32_t index) {
  BranchItem* const branch = index == currentIndex ? nullptr : GetBranch(index);
  if (!branch) return;
  if (currentBranch.Get()) currentBranch->SetVisible(false);
  currentBranch.Set(branch);
  branch->SetVisible(true);
  currentIndex = index;
  if (GetWindow()) GetWindow()->ViewMngr().CheckKeyView();
}

void FWBranchingControl::RemoveBranch(int32_t index) {
  FWView* const child = FindChild(*this, index);
  if (!child) return;
  if (index == currentIndex) SetCurrentBranch(index == 0 ? 1 : 0);
  child->DeleteTree();
  --branchCount;
  UpdateBranches();
}

void FWBranchingControl::UpdateBranches() {
  currentIndex = -1;
  if (branchCount < 1) return;
  int32_t index = 0;
  for (auto branch = GetBranch(0); branch; branch = dynamic_cast<BranchItem*>(branch->NextPeer())) {
    const bool isCurrent = branch == currentBranch.Get();
    branch->SetBounds(GetBounds());
    branch->SetVisible(isCurrent);
    if (isCurrent) currentIndex = index;
    ++index;
  }
}

// Behind the view's own fields: number of pages (32 bits), reference to the current one. That has its own
// version (8 bits) in layouts of format 2.

void FWBranchingControl::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion("FWBranchingControl");
  FWView::Read(stream);
  if (version != 1) {
    FWReportAssertion("Unknown 'FWBranchingControl' version", "FWControl", 250);
    return;
  }
  branchCount = std::max(stream.ReadLong(), 0);
  if (stream.format == 2) stream.ReadClassVersion("DepReference");
  if (stream.format == 1 || stream.format == 2) storedBranch = stream.ReadObjectRef();
}

void FWBranchingControl::ResolveReferences(GlobalSerialStream& stream) {
  FWView::ResolveReferences(stream);
  const auto branch = dynamic_cast<BranchItem*>(stream.ResolveRef(storedBranch));
  if (branch && branch->Parent() == this) currentBranch.Set(branch);
  UpdateBranches();
}

void FWBranchingControl::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion("FWBranchingControl", 1);
  FWView::Write(stream);
  stream.WriteLong(branchCount);
  stream.WriteClassVersion("DepReference", 1);
  stream.WriteObjectRef(currentBranch.Get());
}
