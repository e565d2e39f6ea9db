// Displays a list of menu items as a Qt menu.
#pragma once

#include <QMenu>
#include <memory>

#include "platform/desk/menu.h"

namespace desk {

// The data that a menu shares with all its submenus.
struct MenuContext {
  MenuHooks hooks;
  std::function<void(uint32_t id)> onChosen;
  std::function<void(QMenu* menu)> addWindowList;
};

class PopupMenu : public QMenu {
 public:
  PopupMenu(MenuItem popup, std::shared_ptr<const MenuContext> context, QWidget* parent);

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void AddItems();
  void OnHidden();

  MenuItem popup_;
  std::shared_ptr<const MenuContext> context_;
};

// Adds an item to a menu or to the menu bar, which then owns the new action.
QAction* AddItem(QWidget* parent, const MenuItem& item, const std::shared_ptr<const MenuContext>& context);
void RemoveItems(QWidget* parent);
// Returns the items as the user would see them, including those of all submenus.
Menu PrepareMenu(Menu items, const MenuHooks& hooks);

}  // namespace desk
