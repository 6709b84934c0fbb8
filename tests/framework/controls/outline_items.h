#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "framework/application/views/viewable_node.h"

namespace test_support {

// An item that can do everything, and owns what it contains. The roots lie in one too, which is not shown.
struct OutlineItem : FWViewableNode {
  explicit OutlineItem(std::string_view name) : name(name) {}

  OutlineItem& Add(std::string_view newName) {
    return Put(std::make_unique<OutlineItem>(newName), contents.size());
  }
  OutlineItem& Put(std::unique_ptr<OutlineItem> item, size_t place) {
    item->container = this;
    return **contents.insert(contents.begin() + int64_t(place), std::move(item));
  }
  size_t GetPlace() const {
    return size_t(std::ranges::find(container->contents, this, &std::unique_ptr<OutlineItem>::get) -
                  container->contents.begin());
  }
  OutlineItem* Get(size_t place) const { return place < contents.size() ? contents[place].get() : nullptr; }

  const FWString& GetName() const override { return name; }
  bool CanRename() const override { return true; }
  void SetName(const FWString& newName) override { name = newName; }
  OutlineItem* NextPeer() const override { return container->Get(GetPlace() + 1); }
  OutlineItem* PreviousPeer() const override { return container->Get(GetPlace() - 1); }
  OutlineItem* FirstChild() const override { return Get(0); }
  OutlineItem* Parent() const override { return container->container ? container : nullptr; }
  ImageBuffer* GetIcon() const override { return icon; }
  bool HasColumn1() const override { return true; }
  bool GetColumn1() const override { return column1; }
  bool CanChangeColumn1() const override { return !isDimmed; }
  void SetColumn1(bool state) override { column1 = state; }
  bool HasColumn2() const override { return true; }
  bool GetColumn2() const override { return column2; }
  void SetColumn2(bool state) override { column2 = state; }
  bool HasColumn3() const override { return true; }
  bool GetColumn3() const override { return column3; }
  void SetColumn3(bool state) override { column3 = state; }
  bool IsExpanded() const override { return isExpanded; }
  void SetExpanded(bool state) override { isExpanded = state; }
  bool IsSelected() const override { return isSelected; }
  void SetSelected(bool state) override { isSelected = state; }
  void Activate() override { activated = name.View(); }
  static std::string TakeActivated() { return std::exchange(activated, {}); }
  bool IsDimmed() const override { return isDimmed; }
  bool IsBold() const override { return !contents.empty(); }
  bool CanDrag() const override { return true; }
  bool CanAccept(FWViewableNode* /*item*/) const override { return accepts; }

  void Unlink() override {
    auto& place = container->contents[GetPlace()];
    self = std::move(place);
    std::erase(container->contents, nullptr);
  }
  void InsertAsFirstChildOf(FWViewableNode* item) override {
    static_cast<OutlineItem*>(item)->Put(std::move(self), 0);
  }
  void InsertAfter(FWViewableNode* item) override { InsertAt(item, 1); }
  void InsertBefore(FWViewableNode* item) override { InsertAt(item, 0); }
  void InsertAt(FWViewableNode* item, size_t distance) {
    const auto* const peer = static_cast<OutlineItem*>(item);
    peer->container->Put(std::move(self), peer->GetPlace() + distance);
  }

  FWDynamicString name;
  OutlineItem* container = nullptr;
  std::vector<std::unique_ptr<OutlineItem>> contents;
  std::unique_ptr<OutlineItem> self;  // between two containers
  ImageBuffer* icon = nullptr;
  bool isExpanded = true, isSelected = false, isDimmed = false, accepts = false;
  inline static std::string activated;
  bool column1 = false, column2 = true, column3 = false;
};

// From lines that are indented by a blank for each level.
inline void Fill(OutlineItem& forest, std::initializer_list<std::string_view> lines) {
  for (const std::string_view line : lines) {
    const size_t depth = line.find_first_not_of(' ');
    OutlineItem* container = &forest;
    for (size_t level = 0; level < depth; ++level) container = container->contents.back().get();
    container->Add(line.substr(depth));
  }
}

// The same lines, of what is shown.
inline std::string Lines(const OutlineItem& forest) {
  std::string lines;
  for (FWViewableIterator items(forest.FirstChild(), false, true); items.GetCurrent(); items.Next()) {
    lines.append(size_t(items.GetDepth()), ' ').append(items.GetCurrent()->GetName().View()).append("|");
  }
  return lines;
}

}  // namespace test_support
