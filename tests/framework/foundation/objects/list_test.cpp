#include "framework/foundation/objects/list.h"

#include <gtest/gtest.h>

#include <string>

namespace {

struct Item : ListNode<Item> {
  explicit Item(char letter) : letter(letter) {}
  const char letter;
};

std::string Letters(FWList<Item>& list) {
  std::string letters;
  for (const Item* item = list.First(); item; item = list.Next()) letters += item->letter;
  return letters;
}

}  // namespace

TEST(FWList, LinksEveryNodeOnce) {
  FWList<Item> list;
  Item a('a'), b('b'), c('c'), d('d');
  list.Remove(&a);
  list.AddLast(&b, &b);
  list.AddLast(&d, &d);
  list.AddFirst(&a, &a);
  list.InsertBefore(&d, &c, &c);
  list.InsertAfter(&a, &c, &c);  // is in the list
  EXPECT_EQ(Letters(list), "abcd");
  EXPECT_EQ(list.GetCount(), 4);
  for (Item* item : {&a, &d, &c, &b}) list.Remove(item);
  EXPECT_EQ(Letters(list), "");
}

TEST(FWList, GoesOnWhenAnItemLeavesOnTheWay) {
  FWList<Item> list;
  Item items[] = {Item('a'), Item('b'), Item('c'), Item('d')};
  for (Item& item : items) list.AddLast(&item, &item);
  std::string letters;
  for (Item* item = list.First(); item; item = list.Next()) {
    letters += item->letter;
    if (item->letter != 'c') list.Remove(item);
  }
  EXPECT_EQ(letters, "abcd");
  EXPECT_EQ(Letters(list), "c");
}

TEST(FWList, WrapsWhenItIsToldTo) {
  FWList<Item> list(true);
  EXPECT_EQ(list.First(), nullptr);
  Item a('a'), b('b');
  list.AddLast(&a, &a);
  list.AddLast(&b, &b);
  ListTraversal<Item>& cursor = list.GetTraversal();
  cursor.SetCurrent(&a);
  EXPECT_EQ(cursor.Previous(), &b);
  EXPECT_EQ(cursor.Next(), &a);
  EXPECT_EQ(cursor.Next(), &b);
}
