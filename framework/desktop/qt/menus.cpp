#include "framework/desktop/qt/menus.h"

#include "framework/desktop/qt/texts.h"

namespace desktop {

static void Show(const MenuEntry& entry, QAction& action) {
  action.setText(ForQt(entry.text));
  action.setEnabled(!entry.isGrey);
  action.setCheckable(entry.isChecked);
  action.setChecked(entry.isChecked);
}

void Menus::Set(std::vector<MenuEntry> entries, NativeSide::BeforeOpening newBeforeOpening) {
  wanted = std::move(entries);
  beforeOpening = std::move(newBeforeOpening);
  isBuilt = false;
  if (!isOpening) Build();
}

void Menus::Build() {
  if (isBuilt) return;
  menus.clear();
  for (const MenuEntry& entry : wanted) {
    menus.push_back(std::make_unique<QMenu>());
    QAction& title = *menus.back()->menuAction();
    Show(entry, title);
    if (!title.text().contains('&'))
      title.setText('&' + title.text());  // opens with Alt and its first letter
    Fill(*menus.back(), entry);
    bar.addMenu(menus.back().get());
  }
  isBuilt = true;
}

void Menus::Fill(QMenu& menu, const MenuEntry& entry) {
  menu.setSeparatorsCollapsible(false);
  for (const MenuEntry& item : entry.entries) {
    if (item.isSeparator) {
      menu.addSeparator();
    } else if (item.isMenu) {
      QMenu* submenu = menu.addMenu("");
      Show(item, *submenu->menuAction());
      Fill(*submenu, item);
    } else {
      Show(item, *menu.addAction("", [this, number = item.command] {
        if (isBuilt) put({.kind = Message::Kind::menuCommand, .number = number});
      }));
    }
  }
  QObject::connect(&menu, &QMenu::aboutToShow, [this, &menu, own = entry]() mutable { Open(menu, own); });
}

void Menus::Open(QMenu& menu, MenuEntry& entry) {
  if (!isBuilt || !beforeOpening) return;
  isOpening = true;
  beforeOpening(entry.node, entry.entries);
  isOpening = false;
  const QList<QAction*> actions = menu.actions();
  const size_t count = std::min(size_t(actions.size()), entry.entries.size());
  for (size_t i = 0; i < count; ++i) {
    if (!entry.entries[i].isSeparator) Show(entry.entries[i], *actions[qsizetype(i)]);
  }
}

}  // namespace desktop
