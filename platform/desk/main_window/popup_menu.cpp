#include "platform/desk/main_window/popup_menu.h"

#include <QActionGroup>
#include <QApplication>
#include <QKeyEvent>
#include <QMenuBar>
#include <QPointer>

#include "platform/desk/dialogs/dialog_resource_format.h"
#include "platform/desk/loop.h"
#include "platform/desk/picture.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"

namespace desk {
namespace {

// The name of the property that contains the ID of an action's menu item.
constexpr char kIdProperty[] = "deskItem";

uint32_t GetItemId(const QAction* action) {
  return action ? action->property(kIdProperty).toUInt() : 0;
}

Menu ParseItems(const FormNode& node) {
  Menu items;
  for (const FormNode& child : node.children) {
    items.push_back({.kind = child.kind == "popup"  ? MenuItem::kPopup
                             : child.kind == "item" ? MenuItem::kCommand
                                                    : MenuItem::kSeparator,
                     .id = child.id == FormNode::kNoId ? 0 : static_cast<uint32_t>(child.id),
                     .text = child.text,
                     .enabled = !child.HasOption("disabled"),
                     .items = ParseItems(child)});
  }
  return items;
}

QAction* MakeCommand(QWidget* to, const MenuItem& item, const std::shared_ptr<const MenuContext>& context) {
  auto* action = new QAction(to);
  // The shortcut key is only displayed next to the command. A Qt shortcut would conflict with the program's
  // own key table.
  action->setText(DisplayedTextToQt(item.text) + (item.key.empty() ? QString() : '\t' + ToQt(item.key)));
  action->setCheckable(item.mark != MenuItem::kNoMark);
  action->setChecked(item.mark != MenuItem::kNoMark);
  if (item.mark == MenuItem::kRadio) (new QActionGroup(action))->addAction(action);
  // An item with a check mark has no picture, because most styles would display the picture instead of the
  // mark.
  if (context->hooks.getPicture && item.mark == MenuItem::kNoMark)
    action->setIcon(ToIcon(context->hooks.getPicture(item.id)));
  QObject::connect(action, &QAction::triggered, action, [context, id = item.id] { context->onChosen(id); });
  return action;
}

std::function<uint32_t(const Menu&)>& GetContextMenuObserver() {
  static auto* const observer = new std::function<uint32_t(const Menu&)>;
  return *observer;
}

}  // namespace

PopupMenu::PopupMenu(MenuItem popup, std::shared_ptr<const MenuContext> context, QWidget* parent)
    : QMenu(DisplayedTextToQt(popup.text), parent), popup_(std::move(popup)), context_(std::move(context)) {
  connect(this, &QMenu::aboutToShow, this, &PopupMenu::AddItems);
  connect(this, &QMenu::aboutToHide, this, &PopupMenu::OnHidden);
  connect(this, &QMenu::hovered, this, [this](QAction* action) {
    if (context_->hooks.onHighlighted && actions().contains(action))
      context_->hooks.onHighlighted(GetItemId(action));
  });
}

void PopupMenu::AddItems() {
  Menu items = popup_.items;
  if (context_->hooks.prepareItems) context_->hooks.prepareItems(&items);
  RemoveItems(this);
  for (const MenuItem& item : items) AddItem(this, item, context_);
  if (popup_.listsWindows && context_->addWindowList) context_->addWindowList(this);
}

void PopupMenu::OnHidden() {
  if (qobject_cast<QMenu*>(parentWidget()) || !context_->hooks.onClosed) return;
  context_->hooks.onClosed();
}

void PopupMenu::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Escape) {
    const QPointer<QMenuBar> bar = qobject_cast<QMenuBar*>(parentWidget());
    QMenu::keyPressEvent(event);
    // Escape has now closed the menu. But Qt keeps the menu bar active until Escape is pressed again, and
    // until then, typed letters would open menus and choose commands. So let the menu bar process this key
    // press too.
    if (bar) QApplication::sendEvent(bar, event);
    return;
  }
  if (event->key() != Qt::Key_F1 || !context_->hooks.onHelp) return QMenu::keyPressEvent(event);
  Loop_PostCallback([context = context_, id = GetItemId(activeAction())] { context->hooks.onHelp(id); });
  while (QWidget* open = QApplication::activePopupWidget()) open->close();
}

QAction* AddItem(QWidget* parent, const MenuItem& item, const std::shared_ptr<const MenuContext>& context) {
  QAction* action = item.kind == MenuItem::kPopup ? (new PopupMenu(item, context, parent))->menuAction()
                                                  : MakeCommand(parent, item, context);
  action->setSeparator(item.kind == MenuItem::kSeparator);
  action->setEnabled(item.enabled);
  action->setProperty(kIdProperty, item.kind == MenuItem::kCommand ? item.id : 0);
  parent->addAction(action);
  return action;
}

void RemoveItems(QWidget* parent) {
  // The actions are deleted later, because the user may be choosing one of them at this moment.
  for (QAction* action : parent->actions()) {
    parent->removeAction(action);
    (action->menu() ? static_cast<QObject*>(action->menu()) : action)->deleteLater();
  }
}

Menu PrepareMenu(Menu items, const MenuHooks& hooks) {
  if (hooks.prepareItems) hooks.prepareItems(&items);
  for (MenuItem& item : items) {
    if (item.kind == MenuItem::kPopup) item.items = PrepareMenu(std::move(item.items), hooks);
  }
  return items;
}

std::optional<Menu> Menu_Load(void* module, uint32_t number) {
  const std::optional<FormNode> form = LoadForm(module, FormTableName("menu", number));
  if (!form) return std::nullopt;
  return ParseItems(*form);
}

std::string Menu_EscapeText(std::string_view text) {
  std::string escaped;
  for (const char c : text) escaped.append(c == '&' ? 2 : 1, c == '\t' ? ' ' : c);
  return escaped;
}

uint32_t Menu_ShowContextMenu(ZWND owner, const Menu& menu, ZPOINT at, MenuHooks hooks) {
  if (GetContextMenuObserver()) return GetContextMenuObserver()(PrepareMenu(menu, hooks));
  if (!Wnd_Exists(owner)) return 0;
  const auto choice = std::make_shared<uint32_t>(0);
  const auto context =
      std::make_shared<MenuContext>(MenuContext{std::move(hooks), [choice](uint32_t id) { *choice = id; }});
  const QPointer<QMenu> popup =
      new PopupMenu({.kind = MenuItem::kPopup, .items = menu}, context, Wnd_Widget(owner));
  popup->popup(ToQt(at));
  // If the user opened the menu with the keyboard, select the first command, so that screen readers read it
  // out.
  const QList<QAction*> actions = popup->actions();
  const auto first = std::ranges::find_if(
      actions, [](const QAction* action) { return action->isEnabled() && !action->isSeparator(); });
  if (first != actions.end() && !Key_IsDown(VK_RBUTTON)) popup->setActiveAction(*first);
  Loop_RunUntil([&] { return !popup || !popup->isVisible() || !Wnd_Exists(owner); });
  if (popup) {
    popup->close();
    popup->deleteLater();
  }
  return *choice;
}

void Menu_SetContextMenuObserver(std::function<uint32_t(const Menu& items)> observer) {
  GetContextMenuObserver() = std::move(observer);
}

}  // namespace desk
