// The toolkit's menu over a list of items.
#pragma once

#include <QMenu>
#include <memory>

#include "platform/desk/menu.h"

namespace desk {

// What a menu and all its submenus share.
struct MenuContext {
  MenuHooks hooks;
  std::function<void(uint32_t id)> onChosen;
  std::function<void(QMenu* menu)> listWindows;
};

class ListMenu : public QMenu {
 public:
  ListMenu(MenuItem popup, std::shared_ptr<const MenuContext> context, QWidget* parent);

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void Fill();
  void OnHidden();

  MenuItem popup_;
  std::shared_ptr<const MenuContext> context_;
};

// Adds the item to a menu or to the menu bar, which owns what is made for it.
QAction* AddItem(QWidget* parent, const MenuItem& item, const std::shared_ptr<const MenuContext>& context);
void RemoveItems(QWidget* parent);
// The items as they would show, with those of all submenus.
Menu PrepareMenu(Menu items, const MenuHooks& hooks);

}  // namespace desk
