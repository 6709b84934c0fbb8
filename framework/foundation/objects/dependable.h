#pragma once

#include "framework/foundation/objects/persistent_object.h"
#include "framework/foundation/objects/tree_node.h"
#include "framework/foundation/text/strings.h"

class Dependable;

// Says that an object depends on another one, under whose node it is a child. The children of such a node are
// the dependents of its target, so the tree below an object's own node is all that depends on it.
class DNode : public TreeNode<DNode> {
 public:
  explicit DNode(Dependable* target);
  ~DNode() override { SetTarget(nullptr); }

  // The target can be an id while objects are being read; such a node has no children.
  void SetTarget(Dependable* newTarget);
  Dependable* GetTarget() const { return target; }
  bool HasObject() const { return target && !PersistentObj::IsUnresolvedID(target); }

  DNode* FirstChild() const override;
  DNode* NextPeer() const override { return Present(nextPeer); }

 private:
  friend Dependable;
  struct Walk;
  static DNode* Present(DNode* node);

  void Discard();
  void DiscardChildren();

  Dependable* target = nullptr;
  DNode* nextOfTarget = nullptr;  // another node with this target
  const uint64_t number;          // in the order in which nodes were made
  bool isDiscarded = false;       // a walk may still stand on it; nobody else sees it
};

// A reference that an object holds to another one. It is told when its owner goes, and is empty once
// its target is gone.
class ReferenceLink {
 public:
  virtual ~ReferenceLink() { SetObject(nullptr); }
  virtual bool Notify(Dependable* sender, int32_t message) = 0;

 protected:
  void SetObject(Dependable* newObject);
  Dependable* GetObject() const { return object; }  // null once it is gone

 private:
  friend Dependable;
  ReferenceLink* next = nullptr;  // of the owner
  Dependable* object = nullptr;
  ReferenceLink* nextToObject = nullptr;
};

// An object that tells others, which depend on it, when it changes and when it goes.
class Dependable : public PersistentObj {
 public:
  enum Message : int32_t { Changed = 0, IsBeingDeleted = 1 };

  Dependable() = default;
  Dependable(const Dependable&) = delete;
  ~Dependable() override;

  // Overrides call this one first. To answer `Changed` with false keeps the message from one's dependents; to
  // answer `IsBeingDeleted` is to break the dependency.
  virtual bool HandleMessage(Dependable* sender, int32_t message);

  // Makes the receiver depend on this object. False when it does already, or in a circle.
  virtual bool EstablishDependancy(Dependable* receiver);
  static void BreakDependancy(Dependable* sender, Dependable* receiver);

  // In the object's own name. Whoever deletes an object sends it `IsBeingDeleted` before. Answers what the
  // object does; false for an id, and while the object handles this very message already.
  static bool SendMessage(Dependable* object, int32_t message);
  static void Delete(Dependable* object);  // says so first

  void AddReference(ReferenceLink* link);
  void RemoveReference(ReferenceLink* link);

  DNode& GetNode() { return node; }

 protected:
  FWStr<31> name = "Dependable";

 private:
  friend DNode;
  friend ReferenceLink;
  void TellDependents();
  void LetGo();

  DNode* nodesOfThis = nullptr;  // wherever this object is the target
  DNode node{this};
  ReferenceLink* references = nullptr;        // that this object holds
  ReferenceLink* referencesToThis = nullptr;  // that others hold
};
