#pragma once

#include <cstddef>
#include <vector>

template <class T>
class FWStack {
 public:
  explicit FWStack(size_t room) { items.reserve(room); }

  void Push(T item) { items.push_back(item); }
  T Pop() {  // T() when there is none
    if (items.empty()) return T();
    const T top = items.back();
    items.pop_back();
    return top;
  }
  void Clear() { items.clear(); }
  bool IsEmpty() const { return items.empty(); }

 private:
  std::vector<T> items;
};

// Walks the nodes of a tree, each before its children. The next node is chosen before the current one is
// handed out.
template <class T>
class PreorderTraversal {
 public:
  // With `pastRoot`, the peers that follow the root are visited too.
  PreorderTraversal(T* root, bool pastRoot) : pastRoot(pastRoot), root(root) {}

  T* First() {
    path.Clear();
    return root ? Enter(root) : nullptr;
  }

  T* Next() {  // null at the end
    while (!current) {
      if (path.IsEmpty()) return nullptr;
      T* const left = path.Pop();
      current = left == root && !pastRoot ? nullptr : left->NextPeer();
    }
    return Enter(current);
  }

  // Leaves out the children of the node that Next() has just answered.
  void Pop() {
    T* const left = path.Pop();
    current = left ? left->NextPeer() : nullptr;
  }

 private:
  T* Enter(T* node) {
    path.Push(node);
    current = node->FirstChild();
    return node;
  }

  const bool pastRoot;
  T* const root;
  T* current = nullptr;
  FWStack<T*> path{30};
};
