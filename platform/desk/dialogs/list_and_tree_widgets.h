// The widgets for lists, lists with columns, trees, drop-down lists and combo boxes.
#pragma once

#include <QTreeWidget>
#include <unordered_map>

#include "platform/desk/dialog.h"
#include "platform/desk/dialogs/control_lookup.h"
#include "platform/desk/dialogs/dialog_resource_format.h"

namespace desk {

// The data that an item contains in addition to the displayed text: the original bytes of the text, the
// program's own data, and the number of a tree item.
enum ItemRole : int { kBytesRole = Qt::UserRole + 100, kDataRole, kNumberRole };
// The name of a property that determines whether a list sorts its items.
constexpr char kSortedProperty[] = "deskSorted";
// In lists and trees, the height of each line exceeds the height of its text by this number of pixels.
constexpr int kItemMargins = 5;

class ItemView : public CompactWidget<QTreeWidget> {
 public:
  ItemView(const FormNode& node, QWidget* parent);

  bool HasChecks() const { return hasChecks_; }

  // These functions are only for trees. `GetItemByNumber` returns the invisible root for the number 0, and
  // null if the item no longer exists.
  QTreeWidgetItem* CreateItem();
  QTreeWidgetItem* GetItemByNumber(TreeItem itemNumber) const;
  static TreeItem GetItemNumber(const QTreeWidgetItem* item);
  void Remove(QTreeWidgetItem* item);
  void BeginRename(QTreeWidgetItem* item, int maxLength);

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  void commitData(QWidget* editor) override;
  bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;

 private:
  int GetNotifiedItem(QTreeWidgetItem* item) const;
  void RemoveItemNumbers(QTreeWidgetItem* item);

  bool isTree_;
  bool hasChecks_;
  bool renames_;
  int renameLimit_ = 0;
  TreeItem lastNumber_ = 0;
  std::unordered_map<TreeItem, QTreeWidgetItem*> items_;
};

QWidget* MakeItemView(const FormNode& node, QWidget* parent);
QWidget* MakeComboBox(const FormNode& node, QWidget* parent);

}  // namespace desk
