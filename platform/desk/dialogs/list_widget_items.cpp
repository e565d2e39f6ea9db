// Functions for all kinds of lists. They access the items through Qt's item models, which are almost the same
// for each kind.
#include <QCollator>
#include <QComboBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QStandardItemModel>
#include <QTabWidget>
#include <algorithm>

#include "platform/desk/dialogs/list_and_tree_widgets.h"
#include "platform/desk/picture.h"
#include "platform/desk/qt_interop.h"

namespace desk {
namespace {

// Gives the functions below one way to reach the rows of a combo box or of a tree widget. A tab
// widget, any other control or a missing one gives null, so every caller checks for that, and
// functions that also accept tabs handle them separately.
QAbstractItemModel* FindModel(ZWND dialog, int id) {
  QWidget* control = FindControl(dialog, id);
  if (auto* box = qobject_cast<QComboBox*>(control)) return box->model();
  auto* view = qobject_cast<QTreeWidget*>(control);
  return view ? view->model() : nullptr;
}

// A missing control or a row out of range gives an invalid QVariant, which callers convert to 0 or
// an empty text.
QVariant Get(ZWND dialog, int id, int index, int role, int column = 0) {
  const QAbstractItemModel* model = FindModel(dialog, id);
  return model ? model->index(index, column).data(role) : QVariant();
}

// Writing to a row or column that doesn't exist does nothing, so callers can pass on an index
// without checking it.
void Set(ZWND dialog, int id, int index, int role, const QVariant& value, int column = 0) {
  const NotificationBlocker quiet;
  QAbstractItemModel* model = FindModel(dialog, id);
  if (model && model->hasIndex(index, column)) model->setData(model->index(index, column), value, role);
}

QTreeWidgetItem* FindRowItem(ZWND dialog, int id, int index) {
  auto* view = FindControl<QTreeWidget>(dialog, id);
  return view ? view->topLevelItem(index) : nullptr;
}

// Restores the selection and the text of a combo box after an item was inserted or removed. Otherwise, Qt
// would select the first item, or another item in place of the removed one, and would change the text.
class KeepSelection {
 public:
  // The box may be null, so that callers can use this class for any kind of list.
  explicit KeepSelection(QComboBox* box) : box_(box) {
    if (!box) return;
    // A persistent index follows its item: if row 2 is selected and a row is inserted at 0, it
    // becomes 3. If the item itself is removed, the index becomes invalid and its row is -1, which
    // later clears the selection.
    selected_ = box->model()->index(box->currentIndex(), 0);
    text_ = box->currentText();
  }
  ~KeepSelection() {
    if (!box_) return;
    if (box_->currentIndex() != selected_.row()) box_->setCurrentIndex(selected_.row());
    // The text comes last because setCurrentIndex replaces what the user has typed with the text
    // of the item.
    if (box_->isEditable() && box_->currentText() != text_) box_->setEditText(text_);
  }

 private:
  QComboBox* box_;
  QPersistentModelIndex selected_;
  QString text_;
};

// Binary search for the first row whose text sorts after the new one, so an equal text goes behind
// those already there: for "b" in a, b, b, c the range 0-4 shrinks to 3-4, then to 3. The rows
// must already be in the order of this collator.
int FindSortedPosition(const QAbstractItemModel& model, const QString& text) {
  int low = 0, high = model.rowCount();
  while (low < high) {
    const int middle = (low + high) / 2;
    if (GetNameCollator().compare(model.index(middle, 0).data().toString(), text) <= 0) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return low;
}

// Returns the first top-level row that matches, or `kNoItem` if there is none or the control has
// no model.
template <class Matches>
int FindRow(ZWND dialog, int id, const Matches& matches) {
  const QAbstractItemModel* model = FindModel(dialog, id);
  for (int row = 0; model && row < model->rowCount(); ++row) {
    if (matches(model->index(row, 0))) return row;
  }
  return kNoItem;
}

}  // namespace

void List_Clear(ZWND dialog, int id) {
  const NotificationBlocker quiet;
  if (auto* box = FindControl<QComboBox>(dialog, id)) box->clear();
  if (auto* view = FindControl<QTreeWidget>(dialog, id)) view->clear();
}

// Returns the row where the item really is, which in a sorted list needn't be the last. The model
// is checked first because `Wnd_Widget(list)` is used without a check of its own.
int List_Add(ZWND dialog, int id, std::string_view text, intptr_t data) {
  const ZWND list = Dlg_GetControl(dialog, id);
  const QAbstractItemModel* model = FindModel(list, kSelf);
  if (!model) return kNoItem;
  const bool sorted = Wnd_Widget(list)->property(kSortedProperty).toBool();
  return List_Insert(list, kSelf, sorted ? FindSortedPosition(*model, DisplayedTextToQt(text)) : kNoItem,
                     text, data);
}

int List_Insert(ZWND dialog, int id, int index, std::string_view text, intptr_t data) {
  const ZWND list = Dlg_GetControl(dialog, id);
  QAbstractItemModel* model = FindModel(list, kSelf);
  if (!model) return kNoItem;
  // With 3 rows, -1 and 7 both become 3, which appends the item.
  if (index < 0 || index > model->rowCount()) index = model->rowCount();
  const NotificationBlocker quiet;
  // Declared after `quiet` and therefore destroyed before it, so the selection is restored while
  // the blocker still exists.
  const KeepSelection keep(Wnd_GetWidgetAs<QComboBox>(list));
  model->insertRow(index);
  List_SetText(list, kSelf, index, text);
  List_SetData(list, kSelf, index, data);
  // Qt draws a check box only for an item that has a check state, so a new row needs one even if
  // it is cleared.
  if (auto* view = Wnd_GetWidgetAs<ItemView>(list); view && view->HasChecks())
    List_SetChecked(list, kSelf, index, false);
  return index;
}

// Only the first column determines the position in a sorted list. The other texts must use the
// index that `List_Add` returns.
int List_AddRow(ZWND dialog, int id, const std::vector<std::string>& columns, intptr_t data) {
  const ZWND list = Dlg_GetControl(dialog, id);
  const int index = List_Add(list, kSelf, columns.empty() ? "" : columns[0], data);
  for (size_t i = 1; i < columns.size(); ++i)
    List_SetText(list, kSelf, index, columns[i], static_cast<int>(i));
  return index;
}

void List_Remove(ZWND dialog, int id, int index) {
  const NotificationBlocker quiet;
  const KeepSelection keep(FindControl<QComboBox>(dialog, id));
  // If the selected item is removed, clear the selection first. Otherwise, Qt would select a neighboring
  // item.
  if (auto* view = FindControl<QTreeWidget>(dialog, id); view && view->currentIndex().row() == index)
    view->selectionModel()->clearCurrentIndex();
  if (QAbstractItemModel* model = FindModel(dialog, id)) model->removeRow(index);
}

// Counts only the top level of a tree, not the items below it.
int List_Count(ZWND dialog, int id) {
  if (auto* tabs = FindControl<QTabWidget>(dialog, id)) return tabs->count();
  const QAbstractItemModel* model = FindModel(dialog, id);
  return model ? model->rowCount() : 0;
}

// Prefers the stored bytes to the displayed text, so that the program gets back exactly what it
// passed.
std::string List_Text(ZWND dialog, int id, int index, int column) {
  if (auto* tabs = FindControl<QTabWidget>(dialog, id)) return FromQt(tabs->tabText(index));
  const QVariant bytes = Get(dialog, id, index, kBytesRole, column);
  // Items that were added directly through Qt have no stored bytes, so return their displayed text.
  return bytes.isValid() ? bytes.toByteArray().toStdString()
                         : FromQt(Get(dialog, id, index, Qt::DisplayRole, column).toString());
}

// Both forms of the text must change together: `List_Text` reads the bytes, while searching and
// sorting use the displayed text.
void List_SetText(ZWND dialog, int id, int index, std::string_view text, int column) {
  Set(dialog, id, index, Qt::DisplayRole, DisplayedTextToQt(text), column);
  Set(dialog, id, index, kBytesRole, QByteArray(text.data(), text.size()), column);
  // Qt doesn't apply the alignment of a heading to the cells below it, so each cell gets a copy.
  // Columns must therefore be set before the rows are added.
  if (auto* view = FindControl<QTreeWidget>(dialog, id); view && !view->isHeaderHidden())
    Set(dialog, id, index, Qt::TextAlignmentRole, view->headerItem()->data(column, Qt::TextAlignmentRole),
        column);
}

// Returns 0 for a missing row too, which can't be told from a stored 0.
intptr_t List_Data(ZWND dialog, int id, int index) {
  return Get(dialog, id, index, kDataRole).toLongLong();
}

void List_SetData(ZWND dialog, int id, int index, intptr_t data) {
  Set(dialog, id, index, kDataRole, static_cast<qlonglong>(data));
}

void List_SetPicture(ZWND dialog, int id, int index, const Picture& picture) {
  Set(dialog, id, index, Qt::DecorationRole, ToIcon(picture));
}

void List_Enable(ZWND dialog, int id, int index, bool enabled) {
  const NotificationBlocker quiet;
  if (auto* tabs = FindControl<QTabWidget>(dialog, id)) tabs->setTabEnabled(index, enabled);
  if (QTreeWidgetItem* row = FindRowItem(dialog, id, index)) row->setDisabled(!enabled);
  // The cast succeeds for the standard model of a combo box and gives null for a tree widget,
  // whose row was handled above.
  auto* model = qobject_cast<QStandardItemModel*>(FindModel(dialog, id));
  if (model && model->item(index)) model->item(index)->setEnabled(enabled);
}

// A partially checked item counts as not checked.
bool List_IsChecked(ZWND dialog, int id, int index) {
  return Get(dialog, id, index, Qt::CheckStateRole).toInt() == Qt::Checked;
}

void List_SetChecked(ZWND dialog, int id, int index, bool checked) {
  Set(dialog, id, index, Qt::CheckStateRole, static_cast<int>(checked ? Qt::Checked : Qt::Unchecked));
}

int List_Find(ZWND dialog, int id, std::string_view text) {
  const QString wanted = DisplayedTextToQt(text);
  return FindRow(dialog, id, [&](const QModelIndex& item) {
    return item.data().toString().compare(wanted, Qt::CaseInsensitive) == 0;
  });
}

// An empty prefix matches the first row.
int List_FindPrefix(ZWND dialog, int id, std::string_view prefix) {
  const QString wanted = DisplayedTextToQt(prefix);
  return FindRow(dialog, id, [&](const QModelIndex& item) {
    return item.data().toString().startsWith(wanted, Qt::CaseInsensitive);
  });
}

// A row without data counts as 0, so a search for 0 can find it.
int List_FindData(ZWND dialog, int id, intptr_t data) {
  return FindRow(dialog, id,
                 [&](const QModelIndex& item) { return item.data(kDataRole).toLongLong() == data; });
}

int List_SelectedIndex(ZWND dialog, int id) {
  if (auto* tabs = FindControl<QTabWidget>(dialog, id)) return tabs->currentIndex();
  // In an editable box, the current index can remain while the user types. If item 2 is "Total"
  // and the field contains "Tot", nothing counts as selected.
  if (auto* box = FindControl<QComboBox>(dialog, id))
    return box->currentText() == box->itemText(box->currentIndex()) ? box->currentIndex() : kNoItem;
  const std::vector<int> selected = List_SelectedIndices(dialog, id);
  return selected.empty() ? kNoItem : selected.front();
}

// The optional distinguishes "nothing selected" from an item whose data is 0.
std::optional<intptr_t> List_SelectedData(ZWND dialog, int id) {
  const int index = List_SelectedIndex(dialog, id);
  if (index == kNoItem) return std::nullopt;
  return List_Data(dialog, id, index);
}

void List_Select(ZWND dialog, int id, int index) {
  const NotificationBlocker quiet;
  if (auto* tabs = FindControl<QTabWidget>(dialog, id)) tabs->setCurrentIndex(index);
  if (auto* box = FindControl<QComboBox>(dialog, id)) box->setCurrentIndex(index);
  if (auto* view = FindControl<QTreeWidget>(dialog, id)) {
    // Cleared first, so that an index without a row, such as `kNoItem`, leaves nothing selected.
    view->clearSelection();
    if (QTreeWidgetItem* row = view->topLevelItem(index)) {
      // Selects all columns, because `selectedRows` reports only rows that are selected
      // completely.
      view->setCurrentItem(row, 0, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
      view->scrollToItem(row);
    }
  }
}

// If no item has this data, the previous selection is lost as well.
bool List_SelectData(ZWND dialog, int id, intptr_t data) {
  const int index = List_FindData(dialog, id, data);
  List_Select(dialog, id, index);
  return index != kNoItem;
}

std::vector<int> List_SelectedIndices(ZWND dialog, int id) {
  std::vector<int> rows;
  if (auto* view = FindControl<QTreeWidget>(dialog, id)) {
    for (const QModelIndex& index : view->selectionModel()->selectedRows()) rows.push_back(index.row());
  }
  // Qt doesn't promise the order of the rows, but `List_SelectedIndex` takes the first as the
  // topmost.
  std::ranges::sort(rows);
  return rows;
}

int List_ColumnWidth(ZWND dialog, int id, int column) {
  auto* view = FindControl<QTreeWidget>(dialog, id);
  return view ? view->columnWidth(column) : 0;
}

void List_SetColumns(ZWND dialog, int id, const std::vector<ListColumn>& columns) {
  auto* view = FindControl<QTreeWidget>(dialog, id);
  if (!view || columns.empty()) return;
  view->setHeaderHidden(false);
  view->header()->setSectionsMovable(false);
  // The columns must exist before their headings and widths can be set.
  view->setColumnCount(static_cast<int>(columns.size()));
  int all = 0;
  for (int i = 0; i < view->columnCount(); ++i) {
    const ListColumn& column = columns[i];
    view->headerItem()->setText(i, ToQt(column.heading));
    view->headerItem()->setTextAlignment(
        i, (column.alignRight ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
    // A column is at least wide enough for its heading.
    const int width = std::max(column.width, view->header()->sectionSizeHint(i));
    view->setColumnWidth(i, width);
    all += width;
  }
  // Leaves room for the frame and a vertical scroll bar beside the columns. The minimum width only
  // grows, so narrower columns set later don't reduce it.
  view->setMinimumWidth(
      std::max(view->minimumWidth(),
               all + 2 * view->frameWidth() + view->style()->pixelMetric(QStyle::PM_ScrollBarExtent)));
}

}  // namespace desk
