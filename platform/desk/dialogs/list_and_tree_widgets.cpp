#include "platform/desk/dialogs/list_and_tree_widgets.h"

#include <QComboBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QStyledItemDelegate>

namespace desk {
namespace {

class ComboBox : public QComboBox {
 public:
  using QComboBox::QComboBox;

  void showPopup() override {
    Dlg_NotifyDialog(this, kDroppingDown);
    QComboBox::showPopup();
  }
};

// Makes each line a little taller than its text. Also reports when the user selects or clears an item's check
// box. The check boxes of the item's parents and children may change too, but only the item itself is
// reported.
class ItemDelegate : public QStyledItemDelegate {
 public:
  ItemDelegate(QObject* parent, std::function<void(const QModelIndex&)> report)
      : QStyledItemDelegate(parent), report_(std::move(report)) {}

  QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    return QStyledItemDelegate::sizeHint(option, index)
        .expandedTo({0, option.fontMetrics.lineSpacing() + kItemMargins});
  }

  bool editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                   const QModelIndex& index) override {
    const QVariant before = index.data(Qt::CheckStateRole);
    const bool handled = QStyledItemDelegate::editorEvent(event, model, option, index);
    if (index.data(Qt::CheckStateRole) != before) report_(index);
    return handled;
  }

 private:
  std::function<void(const QModelIndex&)> report_;
};

void AddEntries(const FormNode& node, QWidget* list) {
  for (const FormNode& entry : node.children)
    List_Add(Wnd_FromWidget(list), kSelf, entry.text, entry.GetOptionNumber("value"));
}

}  // namespace

ItemView::ItemView(const FormNode& node, QWidget* parent)
    : CompactWidget(parent),
      isTree_(node.kind == "tree"),
      hasChecks_(node.HasOption("checks")),
      renames_(node.HasOption("rename")) {
  setHeaderHidden(true);
  // The last column fills the list, but Qt never makes it narrower than the default width. So the default
  // width is made as small as possible.
  header()->setDefaultSectionSize(header()->minimumSectionSize());
  // Qt would make the only column of a narrow list wider than the list, and display a scroll bar.
  if (node.kind == "list") setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
  setRootIsDecorated(isTree_);
  setUniformRowHeights(true);
  setAllColumnsShowFocus(true);
  setEditTriggers(renames_ ? EditKeyPressed | SelectedClicked : NoEditTriggers);
  if (node.HasOption("multi")) setSelectionMode(ExtendedSelection);
  setItemDelegate(new ItemDelegate(this, [this](const QModelIndex& index) {
    // The user has selected or cleared an item's check box. This may also change the check boxes of the items
    // below it, and Qt doesn't repaint all of them.
    viewport()->update();
    NotifyDialogAboutItem(this, kItemChecked, GetNotifiedItem(itemFromIndex(index)));
  }));
  connect(this, &QTreeWidget::itemSelectionChanged, this,
          [this] { Dlg_NotifyDialog(this, kSelectionChanged); });
  connect(this, &QTreeWidget::itemDoubleClicked, this, [this](QTreeWidgetItem* item) {
    NotifyDialogAboutItem(this, kDoubleClicked, GetNotifiedItem(item));
  });
  connect(this, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* item) {
    NotifyDialogAboutItem(this, kItemExpanding, GetNotifiedItem(item));
  });
}

QTreeWidgetItem* ItemView::CreateItem() {
  auto* item = new QTreeWidgetItem;
  item->setData(0, kNumberRole, ++lastNumber_);
  if (renames_) item->setFlags(item->flags() | Qt::ItemIsEditable);
  if (hasChecks_) {
    item->setFlags(item->flags() | Qt::ItemIsAutoTristate);
    item->setCheckState(0, Qt::Unchecked);
  }
  return items_[lastNumber_] = item;
}

QTreeWidgetItem* ItemView::GetItemByNumber(TreeItem itemNumber) const {
  if (itemNumber == 0) return invisibleRootItem();
  const auto found = items_.find(itemNumber);
  return found == items_.end() ? nullptr : found->second;
}

TreeItem ItemView::GetItemNumber(const QTreeWidgetItem* item) {
  return item ? item->data(0, kNumberRole).toInt() : 0;
}

void ItemView::Remove(QTreeWidgetItem* item) {
  RemoveItemNumbers(item);
  if (item == invisibleRootItem()) return clear();
  delete item;
}

void ItemView::RemoveItemNumbers(QTreeWidgetItem* item) {
  items_.erase(GetItemNumber(item));
  for (int i = 0; i < item->childCount(); ++i) RemoveItemNumbers(item->child(i));
}

void ItemView::BeginRename(QTreeWidgetItem* item, int maxLength) {
  renameLimit_ = maxLength;
  item->setFlags(item->flags() | Qt::ItemIsEditable);
  setCurrentItem(item);
  editItem(item);
}

bool ItemView::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) {
  const bool wasEditing = state() == EditingState;
  const bool edits = QTreeWidget::edit(index, trigger, event);
  auto* field = qobject_cast<QLineEdit*>(indexWidget(index));
  if (field && !wasEditing) {
    Wnd_RestrictToCodePage(field);
    if (renameLimit_ > 0) field->setMaxLength(renameLimit_);
    field->selectAll();
  }
  return edits;
}

void ItemView::commitData(QWidget* editor) {
  QTreeWidgetItem* item = currentItem();
  const QString before = item ? item->text(0) : QString();
  QTreeWidget::commitData(editor);
  if (!item || item->text(0) == before) return;
  item->setData(0, kBytesRole, QByteArray::fromStdString(FromQt(item->text(0))));
  NotifyDialogAboutItem(this, kItemRenamed, GetNotifiedItem(item));
}

void ItemView::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Delete) return Dlg_NotifyDialog(this, kDeletePressed);
  QTreeWidget::keyPressEvent(event);
}

int ItemView::GetNotifiedItem(QTreeWidgetItem* item) const {
  return isTree_ ? GetItemNumber(item) : indexOfTopLevelItem(item);
}

QWidget* MakeItemView(const FormNode& node, QWidget* parent) {
  auto* view = new ItemView(node, parent);
  view->setProperty(kSortedProperty, node.HasOption("sorted"));
  if (node.kind != "columns") {
    AddEntries(node, view);
    return view;
  }
  std::vector<ListColumn> columns;
  const int character = view->fontMetrics().horizontalAdvance('0');
  for (const FormNode& entry : node.children)
    columns.push_back({entry.text, entry.GetOptionNumber("value") * character, entry.HasOption("right")});
  List_SetColumns(Wnd_FromWidget(view), kSelf, columns);
  return view;
}

QWidget* MakeComboBox(const FormNode& node, QWidget* parent) {
  auto* box = new ComboBox(parent);
  box->setProperty(kSortedProperty, node.HasOption("sorted"));
  box->setMaxVisibleItems(16);
  // Items that are added later come from files and infobases, and may be very long. They must not determine
  // the width of the dialog.
  if (node.children.empty()) box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
  if (node.kind == "combo") {
    box->setEditable(true);
    box->setInsertPolicy(QComboBox::NoInsert);
    box->setCompleter(nullptr);
    Wnd_RestrictToCodePage(box);
    QObject::connect(box->lineEdit(), &QLineEdit::textEdited, box,
                     [box] { Dlg_NotifyDialog(box, kChanged); });
  }
  AddEntries(node, box);
  QObject::connect(box, &QComboBox::activated, box, [box] { Dlg_NotifyDialog(box, kSelectionChanged); });
  return box;
}

}  // namespace desk
