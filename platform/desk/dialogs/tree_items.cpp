/*
 * Reads and changes the items of a tree control, which callers address by number instead of by
 * pointer. The number 0 means the invisible root where a parent or a whole subtree is expected,
 * and no item elsewhere. Each item stores its text twice, as displayed text and as the original
 * bytes. Functions that change the tree hold a `NotificationBlocker` while they do so.
 */
#include "platform/desk/dialogs/list_and_tree_widgets.h"

namespace desk {
namespace {

// Returns null if the control isn't an `ItemView`.
QTreeWidgetItem* ItemOrRoot(ZWND dialog, int id, TreeItem item) {
  auto* view = FindControl<ItemView>(dialog, id);
  return view ? view->GetItemByNumber(item) : nullptr;
}

// Filters out 0, so that the root's own data is never read or changed by accident.
QTreeWidgetItem* FindItem(ZWND dialog, int id, TreeItem item) {
  return item ? ItemOrRoot(dialog, id, item) : nullptr;
}

QVariant Get(ZWND dialog, int id, TreeItem item, int role) {
  const QTreeWidgetItem* found = FindItem(dialog, id, item);
  // An invalid `QVariant` converts to an empty text or 0, which the callers return for an unknown
  // item.
  return found ? found->data(0, role) : QVariant();
}

void Set(ZWND dialog, int id, TreeItem item, int role, const QVariant& value) {
  const NotificationBlocker quiet;
  if (QTreeWidgetItem* found = FindItem(dialog, id, item)) found->setData(0, role, value);
}

}  // namespace

void Tree_Clear(ZWND dialog, int id) {
  Tree_Remove(dialog, id, 0);
}

TreeItem Tree_Add(ZWND dialog, int id, TreeItem parent, std::string_view text, intptr_t data,
                  TreeItem before) {
  const ZWND tree = Dlg_GetControl(dialog, id);
  // A result other than null also proves that `tree` is an `ItemView`, so the cast below can't
  // fail.
  QTreeWidgetItem* above = ItemOrRoot(tree, kSelf, parent);
  if (!above) return 0;
  const NotificationBlocker quiet;
  QTreeWidgetItem* item = Wnd_GetWidgetAs<ItemView>(tree)->CreateItem();
  const TreeItem number = ItemView::GetItemNumber(item);
  // The item isn't in the tree yet, but `Tree_SetText` must already find it by its number.
  Tree_SetText(tree, kSelf, number, text);
  item->setData(0, kDataRole, static_cast<qlonglong>(data));
  // With children A, B and C, `before` = B gives place 1. If `before` is 0 or isn't a direct child
  // of `above`, the place is -1 and the item is appended at 3.
  const int place = before ? above->indexOfChild(FindItem(tree, kSelf, before)) : -1;
  above->insertChild(place < 0 ? above->childCount() : place, item);
  return number;
}

void Tree_Remove(ZWND dialog, int id, TreeItem item) {
  const NotificationBlocker quiet;
  if (QTreeWidgetItem* found = ItemOrRoot(dialog, id, item)) FindControl<ItemView>(dialog, id)->Remove(found);
}

TreeItem Tree_Parent(ZWND dialog, int id, TreeItem item) {
  const QTreeWidgetItem* found = FindItem(dialog, id, item);
  // For a top-level item, Qt returns null as the parent, not the invisible root.
  return found ? ItemView::GetItemNumber(found->parent()) : 0;
}

// Lists direct children only. With 0, these are the top-level items.
std::vector<TreeItem> Tree_Children(ZWND dialog, int id, TreeItem item) {
  std::vector<TreeItem> children;
  const QTreeWidgetItem* found = ItemOrRoot(dialog, id, item);
  for (int i = 0; found && i < found->childCount(); ++i)
    children.push_back(ItemView::GetItemNumber(found->child(i)));
  return children;
}

std::string Tree_Text(ZWND dialog, int id, TreeItem item) {
  // Returns the stored bytes, because the displayed text may differ from them.
  return Get(dialog, id, item, kBytesRole).toByteArray().toStdString();
}

// Both roles must change together, or `Tree_Text` would return something other than what is
// displayed.
void Tree_SetText(ZWND dialog, int id, TreeItem item, std::string_view text) {
  Set(dialog, id, item, Qt::DisplayRole, DisplayedTextToQt(text));
  Set(dialog, id, item, kBytesRole, QByteArray(text.data(), text.size()));
}

intptr_t Tree_Data(ZWND dialog, int id, TreeItem item) {
  // An unknown item also gives 0, so callers can't tell it from a stored 0.
  return Get(dialog, id, item, kDataRole).toLongLong();
}

Check Tree_CheckState(ZWND dialog, int id, TreeItem item) {
  // An item that never got a check state gives 0, which is `Qt::Unchecked`.
  const int state = Get(dialog, id, item, Qt::CheckStateRole).toInt();
  return state == Qt::Checked ? Check::kOn : state == Qt::PartiallyChecked ? Check::kPartly : Check::kOff;
}

void Tree_SetChecked(ZWND dialog, int id, TreeItem item, bool checked) {
  Set(dialog, id, item, Qt::CheckStateRole, static_cast<int>(checked ? Qt::Checked : Qt::Unchecked));
}

TreeItem Tree_SelectedItem(ZWND dialog, int id) {
  auto* view = FindControl<ItemView>(dialog, id);
  // `value(0)` returns null instead of failing when nothing is selected.
  return view ? ItemView::GetItemNumber(view->selectedItems().value(0)) : 0;
}

void Tree_Select(ZWND dialog, int id, TreeItem item) {
  auto* view = FindControl<ItemView>(dialog, id);
  if (!view) return;
  const NotificationBlocker quiet;
  // Clearing first means that 0 or an unknown number leaves nothing selected.
  view->clearSelection();
  if (QTreeWidgetItem* found = FindItem(dialog, id, item)) {
    view->setCurrentItem(found, 0, QItemSelectionModel::ClearAndSelect);
    view->scrollToItem(found);
  }
}

void Tree_Expand(ZWND dialog, int id, TreeItem item, bool expanded) {
  const NotificationBlocker quiet;
  if (QTreeWidgetItem* found = FindItem(dialog, id, item)) found->setExpanded(expanded);
}

void Tree_BeginRename(ZWND dialog, int id, TreeItem item, int limit) {
  const NotificationBlocker quiet;
  if (QTreeWidgetItem* found = FindItem(dialog, id, item))
    FindControl<ItemView>(dialog, id)->BeginRename(found, limit);
}

}  // namespace desk
