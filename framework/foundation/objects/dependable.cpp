#include "framework/foundation/objects/dependable.h"

#include "framework/foundation/objects/preorder_traversal.h"
#include "framework/foundation/text/exceptions.h"

namespace {
struct SendingLink;
}

static struct {
  uint64_t nodes = 0;  // made so far
  int32_t walks = 0;
  DNode* discarded = nullptr;             // chained by their `nextOfTarget`
  const Dependable* beingTold = nullptr;  // by the innermost walk
  SendingLink* sending = nullptr;         // the innermost one
} dependancies;

namespace {
// An object that handles a message sent to it, which it may not survive.
struct SendingLink {
  const Dependable* object;
  const int32_t message;
  SendingLink* const outer = dependancies.sending;

  SendingLink(const Dependable* object, int32_t message) : object(object), message(message) {
    dependancies.sending = this;
  }
  ~SendingLink() { dependancies.sending = outer; }
  SendingLink(const SendingLink&) = delete;

  static bool Exists(const Dependable* object, int32_t message) {
    const SendingLink* link = dependancies.sending;
    while (link && !(link->object == object && link->message == message)) link = link->outer;
    return link;
  }
  static void Forget(const Dependable* object) {
    for (SendingLink* link = dependancies.sending; link; link = link->outer) {
      if (link->object == object) link->object = nullptr;
    }
  }
};
}  // namespace

static void ReportFailure(const char* message, int line) { FWReportAssertion(message, "Dependancy", line); }

// ---- Nodes ----

// Who links to whom, when b depends on a, and c on both. Every box is a node, with the letter of its target:
//
//   objects           a                b        c
//   their own nodes  [a]              [b]      [c]
//                     |                |
//   dependents       [b] --- [c]      [c]
//
// All boxes of a letter are chained, from `nodesOfThis` of the object by `nextOfTarget`: when c goes, its
// three go with it. Below a dependent's box FirstChild() finds the dependents of its own node, so a walk from
// a comes to b, c and c.

// While there is one, nodes that are discarded stay where they are, for whoever stands on them.
struct DNode::Walk {
  const Dependable* const toldBefore = dependancies.beingTold;

  Walk() { ++dependancies.walks; }
  ~Walk() {
    dependancies.beingTold = toldBefore;
    if (--dependancies.walks > 0) return;
    while (DNode* const node = dependancies.discarded) {
      dependancies.discarded = node->nextOfTarget;
      node->Remove();
      delete node;
    }
  }
  Walk(const Walk&) = delete;
};

DNode::DNode(Dependable* target) : number(dependancies.nodes++) { SetTarget(target); }

void DNode::SetTarget(Dependable* newTarget) {
  if (HasObject()) {
    DNode** link = &target->nodesOfThis;
    while (*link != this) link = &(*link)->nextOfTarget;
    *link = nextOfTarget;
  }
  target = newTarget;
  if (HasObject()) {
    nextOfTarget = target->nodesOfThis;
    target->nodesOfThis = this;
  }
}

DNode* DNode::Present(DNode* node) {
  while (node && node->isDiscarded) node = node->nextPeer;
  return node;
}

DNode* DNode::FirstChild() const { return HasObject() ? Present(target->node.firstChild) : nullptr; }

void DNode::Discard() {
  SetTarget(nullptr);
  if (dependancies.walks > 0) {
    isDiscarded = true;
    nextOfTarget = dependancies.discarded;
    dependancies.discarded = this;
  } else {
    Remove();
    delete this;
  }
}

void DNode::DiscardChildren() {
  while (DNode* const child = firstChild) {
    firstChild = child->nextPeer;
    child->parent = nullptr;
    if (!child->isDiscarded) child->Discard();
  }
}

// ---- References ----

void ReferenceLink::SetObject(Dependable* newObject) {
  if (object) {
    ReferenceLink** link = &object->referencesToThis;
    while (*link != this) link = &(*link)->nextToObject;
    *link = nextToObject;
  }
  object = newObject;
  if (object) {
    nextToObject = object->referencesToThis;
    object->referencesToThis = this;
  }
}

// ---- Dependencies ----

Dependable::~Dependable() {
  if (node.FirstChild()) {
    ReportFailure("Must send 'IsBeingDeleted' message before deleting a dependable.", 38);
  }
  node.DiscardChildren();
  node.SetTarget(nullptr);
  while (nodesOfThis) nodesOfThis->Discard();
  while (referencesToThis) referencesToThis->SetObject(nullptr);
  SendingLink::Forget(this);
}

bool Dependable::EstablishDependancy(Dependable* receiver) {
  if (!receiver) {
    ReportFailure("Tried to 'EstablishDependancy' with a NULL receiver object", 172);
    return false;
  }
  PreorderTraversal<DNode> dependents(&receiver->node, false);
  for (const DNode* each = dependents.First(); each; each = dependents.Next()) {
    if (each->target != this) continue;
    ReportFailure("Tried to establish a cyclic dependancy.", 177);
    return false;
  }
  for (const DNode* each = node.FirstChild(); each; each = each->NextPeer()) {
    if (each->target != receiver) continue;
    ReportFailure("Tried to establish a dependancy twice.", 183);
    return false;
  }
  node.AddLastChild(new DNode(receiver));
  return true;
}

void Dependable::BreakDependancy(Dependable* sender, Dependable* receiver) {
  if (IsUnresolvedID(sender) || IsUnresolvedID(receiver)) return;
  // Found from the receiver's side, this is safe even when the sender has gone without a word.
  DNode* found = receiver->nodesOfThis;
  while (found && !(found->parent && found->parent->target == sender)) found = found->nextOfTarget;
  if (found) found->Discard();
}

void Dependable::AddReference(ReferenceLink* link) {
  ReferenceLink** end = &references;
  while (*end) end = &(*end)->next;
  *end = link;
}

void Dependable::RemoveReference(ReferenceLink* link) {
  ReferenceLink** place = &references;
  while (*place && *place != link) place = &(*place)->next;
  if (*place) *place = link->next;
}

// ---- Messages ----

bool Dependable::SendMessage(Dependable* object, int32_t message) {
  if (IsUnresolvedID(object) || SendingLink::Exists(object, message)) return false;
  const SendingLink sending(object, message);
  return object->HandleMessage(object, message);
}

void Dependable::Delete(Dependable* object) {
  if (!object) return;
  SendMessage(object, IsBeingDeleted);
  delete object;
}

bool Dependable::HandleMessage(Dependable* sender, int32_t message) {
  // The walk that tells this object of a change goes on to its dependents by itself.
  const bool isPassedOn = sender != this && dependancies.beingTold == this;
  if (message == Changed && !isPassedOn) TellDependents();
  if (message == IsBeingDeleted && sender == this) LetGo();
  return true;
}

// Each dependent hears it from the object it depends on. Handlers may change the graph, and even delete this
// object: who joins meanwhile is told of the next change.
void Dependable::TellDependents() {
  if (!node.FirstChild()) return;
  const DNode::Walk walk;
  const uint64_t end = dependancies.nodes;
  PreorderTraversal<DNode> dependents(&node, false);
  dependents.First();
  while (DNode* const each = dependents.Next()) {
    if (!each->HasObject()) continue;
    bool goesOn = each->number < end;
    if (goesOn) {
      dependancies.beingTold = each->target;
      goesOn = each->target->HandleMessage(each->parent->target, Changed);
    }
    if (!goesOn) dependents.Pop();
  }
}

void Dependable::LetGo() {
  for (ReferenceLink* link = references; link; link = link->next) link->Notify(this, IsBeingDeleted);

  const DNode::Walk walk;
  while (DNode* const first = node.FirstChild()) {
    if (first->HasObject()) first->target->HandleMessage(this, IsBeingDeleted);
    if (first->isDiscarded) continue;
    ReportFailure(
        "Dependable should have responded to 'IsBeingDeleted' message and broken it's reference to sender",
        81);
    first->Discard();
  }
}
