#include "framework/foundation/text/regex_nodes.h"

// What can begin at `next` can follow each of the ends.
static void Connect(REFollowPos& followPos, const REPositionSet& ends, const REPositionSet& next) {
  ends.ForEach([&](size_t position) { followPos[position] |= next; });
}

// ---- One child ----

void REOneChildNode::ComputePositions() {
  child->ComputePositions();
  firstPos = child->firstPos;
  lastPos = child->lastPos;
}

void REOneChildNode::AddLastPos(REPositionSet& set) const {
  set |= lastPos;
  child->AddLastPos(set);
}

void REPlusNode::ComputeFollowPos(REFollowPos& followPos) const {
  Connect(followPos, lastPos, firstPos);
  child->ComputeFollowPos(followPos);
}

void REPoundNode::ComputePositions() {
  REOneChildNode::ComputePositions();
  child->AddLastPos(lastPos);
}

// ---- Two children ----

void RETwoChildNode::ComputePositions() {
  left->ComputePositions();
  right->ComputePositions();
}

void RETwoChildNode::ComputeFollowPos(REFollowPos& followPos) const {
  left->ComputeFollowPos(followPos);
  right->ComputeFollowPos(followPos);
}

void RETwoChildNode::AddLastPos(REPositionSet& set) const {
  set |= lastPos;
  left->AddLastPos(set);
  right->AddLastPos(set);
}

void REOrNode::ComputePositions() {
  RETwoChildNode::ComputePositions();
  firstPos = left->firstPos;
  firstPos |= right->firstPos;
  lastPos = left->lastPos;
  lastPos |= right->lastPos;
}

void REConcatNode::ComputePositions() {
  RETwoChildNode::ComputePositions();
  firstPos = left->firstPos;
  if (left->nullable) firstPos |= right->firstPos;
  lastPos = right->lastPos;
  if (right->nullable) lastPos |= left->lastPos;
}

void REConcatNode::ComputeFollowPos(REFollowPos& followPos) const {
  Connect(followPos, left->lastPos, right->firstPos);
  RETwoChildNode::ComputeFollowPos(followPos);
}
