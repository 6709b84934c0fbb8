#include "framework/application/views/viewable_node.h"

static constexpr int32_t kGapBeforeName = 2;

void FWViewableNode::DrawName(FWDrawContext& context, const FWPoint& baseline) const {
  context.MoveTo(baseline.h + kGapBeforeName, baseline.v);
  context.DrawString(GetName());
}

int32_t FWViewableNode::GetNameWidth(const FWDrawContext& context) const {
  return context.GetFont().MeasureText(GetName()) + kGapBeforeName;
}

void FWViewableIterator::Reset(FWViewableNode* newRoot) {
  if (newRoot) root = newRoot;
  current = root;
  stop = nullptr;
  depth = 0;
}

FWViewableNode* FWViewableIterator::Next() {
  if (!current) return nullptr;
  const bool isOpen = (allNodes || current->IsExpanded()) && current != stop;
  if (FWViewableNode* const child = isOpen ? current->FirstChild() : nullptr) {
    ++depth;
    return current = child;
  }
  current = NextUpwards();
  if (!current && pastRoot && root->NextPeer()) current = root = root->NextPeer();
  return current;
}

FWViewableNode* FWViewableIterator::NextUpwards() {
  for (FWViewableNode* node = current; depth > 0; --depth) {
    if (FWViewableNode* const peer = node->NextPeer()) return peer;
    node = node->Parent();
  }
  return nullptr;
}
