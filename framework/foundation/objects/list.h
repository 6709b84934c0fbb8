#pragma once

#include <cstdint>

template <class T>
class FWList;

// A place in a list. Whoever owns it takes it out of its list before it goes.
template <class T>
class ListNode {
 public:
  T* GetItem() const { return item; }  // null while the node is in no list
  ListNode* GetNext() const { return next; }
  ListNode* GetPrevious() const { return previous; }

 private:
  friend FWList<T>;
  T* item = nullptr;
  ListNode* previous = nullptr;
  ListNode* next = nullptr;
};

// A cursor, which stands on a node or before the first one. In a list that wraps, its ends meet.
template <class T>
class ListTraversal {
 public:
  explicit ListTraversal(const FWList<T>& list) : list(list) {}

  T* First() {
    current = nullptr;
    return Next();
  }
  T* Next() {  // null at the end
    ListNode<T>* const next = current ? current->GetNext() : list.GetFirst();
    return GoTo(next || !list.Wraps() ? next : list.GetFirst());
  }
  T* Previous() {
    ListNode<T>* const previous = current ? current->GetPrevious() : nullptr;
    return GoTo(previous || !list.Wraps() ? previous : list.GetLast());
  }
  void SetCurrent(ListNode<T>* node) { current = node; }
  ListNode<T>* GetCurrent() const { return current; }

 private:
  T* GoTo(ListNode<T>* node) {
    if (!node) return nullptr;
    current = node;
    return node->GetItem();
  }

  const FWList<T>& list;
  ListNode<T>* current = nullptr;
};

// Items linked through nodes that they or others own. A node that is in a list is not put into one again.
template <class T>
class FWList {
 public:
  explicit FWList(bool wraps = false) : wraps(wraps) {}
  FWList(const FWList&) = delete;

  int32_t GetCount() const { return count; }
  bool Wraps() const { return wraps; }
  ListNode<T>* GetFirst() const { return first; }
  ListNode<T>* GetLast() const { return last; }

  void AddFirst(ListNode<T>* node, T* item) { Link(node, item, nullptr, first); }
  void AddLast(ListNode<T>* node, T* item) { Link(node, item, last, nullptr); }
  void InsertAfter(ListNode<T>* place, ListNode<T>* node, T* item) { Link(node, item, place, place->next); }
  void InsertBefore(ListNode<T>* place, ListNode<T>* node, T* item) {
    Link(node, item, place->previous, place);
  }

  void Remove(ListNode<T>* node) {
    if (!node->item) return;
    // An item may leave while the list is walked: the walk goes on with the one behind it.
    if (traversal.GetCurrent() == node) traversal.SetCurrent(node->previous);
    (node->previous ? node->previous->next : first) = node->next;
    (node->next ? node->next->previous : last) = node->previous;
    *node = {};
    --count;
  }

  // The list's own cursor.
  T* First() { return traversal.First(); }
  T* Next() { return traversal.Next(); }
  ListTraversal<T>& GetTraversal() { return traversal; }

 private:
  void Link(ListNode<T>* node, T* item, ListNode<T>* previous, ListNode<T>* next) {
    if (node->item) return;
    node->item = item;
    node->previous = previous;
    node->next = next;
    (previous ? previous->next : first) = node;
    (next ? next->previous : last) = node;
    ++count;
  }

  int32_t count = 0;
  ListNode<T>* first = nullptr;
  ListNode<T>* last = nullptr;
  const bool wraps;
  ListTraversal<T> traversal{*this};
};
