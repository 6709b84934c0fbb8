#pragma once

#include "framework/application/documents/app.h"
#include "framework/application/documents/document.h"
#include "framework/application/views/viewable_node.h"

enum OutlineExtent : int32_t {
  kOutlineItem,
  kOutlineSubtree,  // with collapsed ones, as in the next one
  kOutlineForest,   // from the first root
  kOutlineRows,     // the same without what is in collapsed items
};

template <class Visit>
void VisitOutline(FWViewableNode* first, OutlineExtent extent, Visit visit) {
  if (extent == kOutlineItem) return visit(*first);
  FWViewableIterator items(first, extent != kOutlineRows, extent != kOutlineSubtree);
  for (; items.GetCurrent(); items.Next()) visit(*items.GetCurrent());
}

// What an outline shows is part of the document, when there is one. Its other windows hear of the change.
inline void FWMarkDocumentChanged(const FWWindow* window) {
  FWDocument* const document = FWApp::Exists() ? FWApp::Instance()->GetCurrentDocument() : nullptr;
  if (!document) return;
  document->SetDirty(true);
  document->NotifyWindows(window);
}
