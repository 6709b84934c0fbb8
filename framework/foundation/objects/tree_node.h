#pragma once

// The links of an object in a tree. They point at whole objects, and own none of them.
template <class T>
class TreeNode {
 public:
  TreeNode() = default;
  virtual ~TreeNode() = default;  // does not unlink
  TreeNode(const TreeNode&) = delete;

  virtual void AddFirstChild(T* child) {
    TreeNode& added = *child;
    added.parent = Self();
    added.previousPeer = nullptr;
    added.nextPeer = firstChild;
    if (firstChild) Links(firstChild).previousPeer = child;
    firstChild = child;
  }

  virtual void AddLastChild(T* child) {
    T* const last = TreeNode::LastChild();
    TreeNode& added = *child;
    added.parent = Self();
    added.previousPeer = last;
    added.nextPeer = nullptr;
    (last ? Links(last).nextPeer : firstChild) = child;
  }

  // From the parent and the peers. Children stay with the node.
  virtual void Remove() {
    if (nextPeer) Links(nextPeer).previousPeer = previousPeer;
    if (previousPeer) Links(previousPeer).nextPeer = nextPeer;
    if (parent && Links(parent).firstChild == Self()) Links(parent).firstChild = nextPeer;
    parent = previousPeer = nextPeer = nullptr;
  }

  virtual T* Parent() const { return parent; }
  virtual T* FirstChild() const { return firstChild; }
  virtual T* LastChild() const {
    T* last = firstChild;
    while (last && Links(last).nextPeer) last = Links(last).nextPeer;
    return last;
  }
  virtual T* NextPeer() const { return nextPeer; }
  virtual T* PreviousPeer() const { return previousPeer; }

 protected:
  T* parent = nullptr;
  T* firstChild = nullptr;
  T* previousPeer = nullptr;
  T* nextPeer = nullptr;

 private:
  T* Self() { return static_cast<T*>(this); }
  static TreeNode& Links(T* node) { return *node; }
};
