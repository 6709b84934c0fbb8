#pragma once

#include <QMenuBar>
#include <memory>

#include "framework/desktop/native_side.h"

namespace desktop {

// What the menu bar of the frame holds.
class Menus {
 public:
  Menus(QMenuBar& bar, NativeSide::Put put) : bar(bar), put(std::move(put)) {}

  void Set(std::vector<MenuEntry> entries, NativeSide::BeforeOpening newBeforeOpening);
  bool IsOpening() const { return isOpening; }
  void Build();  // unless what was set last is there already

 private:
  void Fill(QMenu& menu, const MenuEntry& entry);
  void Open(QMenu& menu, MenuEntry& entry);  // which keeps the changes

  QMenuBar& bar;
  const NativeSide::Put put;
  std::vector<MenuEntry> wanted;
  NativeSide::BeforeOpening beforeOpening;
  bool isBuilt = true;  // menus of before know nodes that are gone
  bool isOpening = false;
  std::vector<std::unique_ptr<QMenu>> menus;
};

}  // namespace desktop
