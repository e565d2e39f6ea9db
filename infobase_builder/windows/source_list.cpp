/*
 * Shows the sources of a project in a tree view whose model reads them straight from the document,
 * so a row number is also the index of a source. Sorting therefore reorders the sources in the
 * document itself instead of only their display. The view doesn't notice changes of the document:
 * ResetList has to tell it about them and set the selection again. The combo box for the import
 * filter belongs to the current row, so its choice is applied before a sort or a mouse click can
 * change that row. Column widths are read on construction and stored on destruction.
 */
#include "infobase_builder/windows/source_list.h"

#include <QCollator>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPainter>
#include <QStyledItemDelegate>
#include <numeric>

#include "app_framework/program_texts_and_help.h"
#include "infobase_builder/base/preferences.h"
#include "infobase_builder/dialogs/file_dialogs_and_filter_lists.h"
#include "infobase_builder/projects/unsafe_project_content_scan.h"
#include "infobase_builder/resources/windows.enu.h"
#include "platform/code_page.h"
#include "platform/desk/desktop.h"
#include "platform/desk/style.h"
#include "platform/path.h"

namespace infobase_builder {
namespace {

// The usual width of a column is the larger one of `width` and the width of `sample` in the
// current font. `storedName` is the name under which a width chosen by the user is kept.
struct ColumnKind {
  const char* storedName;
  uint32_t heading;
  int width;
  const char* sample;  // a typical text; the column is wide enough for it in any font
};
// The entries are accessed with the values of CSourceList::Column, so both must have the same
// order.
constexpr ColumnKind kColumnKinds[] = {
    {"Name", msg::kNameColumn, 150, "The name of a source file of some length"},
    {"Path", msg::kPathColumn, 200, ""},
    {"Size", msg::kSizeColumn, 50, " 10000KB    "},
    {"Type", msg::kTypeColumn, 125, "The name of an import filter (long)"},
    {"Modified", msg::kModifiedColumn, 125, " 28.12.2028 12:28 PM "}};

uikit::Key ColumnsKey() {
  return GetProgramKey().GetSubkey("Layout\\SourceListColumns");
}

// Returns the old index of the source for each new row. Descending order swaps the operands
// instead of reversing the result, so sources with equal keys keep their order in both directions.
// For example, the keys b, a, b give 1, 0, 2 in ascending and 0, 2, 1 in descending order.
template <class Key>
std::vector<size_t> SortedOrder(const std::vector<tagSOURCEFILENODE>& sources, bool descending, Key keyOf) {
  // The keys are calculated once for each source and not in each comparison. The expression in
  // decltype isn't evaluated, so an empty list is no problem here.
  std::vector<decltype(keyOf(sources[0]))> keys;
  keys.reserve(sources.size());
  for (const tagSOURCEFILENODE& source : sources) keys.push_back(keyOf(source));
  std::vector<size_t> order(sources.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(
      order, [&](size_t a, size_t b) { return descending ? keys[b] < keys[a] : keys[a] < keys[b]; });
  return order;
}

}  // namespace

class CSourceList::Model : public QAbstractTableModel {
 public:
  Model(QObject* parent, const tagATPROJECT& project) : QAbstractTableModel(parent), project_(project) {}

  // The row count is a copy that changes only between these two calls. Until then, the view keeps
  // working with the count it knows, even if the document already has more or fewer sources.
  void Reset() {
    beginResetModel();
    rows_ = static_cast<int>(project_.sources.size());
    endResetModel();
  }

  int rowCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : rows_; }
  int columnCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : kColumns; }

  // Without this flag, the view would refuse to open an editor in the "Type" column.
  Qt::ItemFlags flags(const QModelIndex& index) const override {
    return QAbstractTableModel::flags(index).setFlag(Qt::ItemIsEditable, index.column() == kType);
  }

  QVariant headerData(int column, Qt::Orientation, int role) const override {
    if (role == Qt::TextAlignmentRole) return GetAlignment(column);
    return role == Qt::DisplayRole ? Padded(Text(kColumnKinds[column].heading), column) : QVariant();
  }

  QVariant data(const QModelIndex& index, int role) const override {
    // Compares with the project and not with rows_, because the project can already have fewer
    // sources than the view shows until Reset is called.
    if (!index.isValid() || index.row() >= std::ssize(project_.sources)) return {};
    const tagSOURCEFILENODE& source = project_.sources[index.row()];
    if (role == Qt::DisplayRole)
      return Padded(desk::DisplayedTextToQt(CellText(source, index.column())), index.column());
    if (role == Qt::TextAlignmentRole) return GetAlignment(index.column());
    if (role == Qt::DecorationRole && index.column() == kName) return GetSourceIcon(source);
    // The remaining roles, for tooltips and screen readers, apply only to the name.
    if (index.column() != kName) return {};
    const std::string path = project_.GetPath(source);
    const bool isMissing = source.info.status == FileInfo::kMissing;
    const QString news = isMissing ? Text(msg::kFileNotFound, {path}) : desk::DisplayedTextToQt(path);
    if (role == Qt::ToolTipRole) return desk::EscapeTipText(news);
    return role == Qt::AccessibleTextRole && isMissing ? news : QVariant();
  }

 private:
  // Adds a space after right-aligned texts, because they would touch the next column otherwise.
  static QString Padded(const QString& text, int column) { return column == kSize ? text + u'\u2002' : text; }

  static int GetAlignment(int column) {
    return Qt::AlignVCenter | (column == kSize ? Qt::AlignRight : Qt::AlignLeft);
  }

  std::string CellText(const tagSOURCEFILENODE& source, int column) const {
    const FileInfo& info = source.info;
    switch (column) {
      case kName:
        return source.GetDisplayName();
      case kPath:
        return source.type == kUrl ? "" : platform::GetDir(project_.GetPath(source));
      case kSize:
        return info.status == FileInfo::kPresent ? FormatSize(info.size) : "";
      case kType:
        return ListCommands(source.options).empty()
                   ? source.description
                   : GetMessageText(msg::kWithTransform, {source.description});
      // This is kModified, the only column that is left.
      default:
        return info.modified
                   ? desk::Desk_FormatShortDate(*info.modified) + ' ' + desk::Desk_FormatTime(*info.modified)
                   : "";
    }
  }

  const tagATPROJECT& project_;
  int rows_ = 0;  // number of rows that the view currently shows
};

// Provides the combo box in the "Type" column. createEditor stores the filters that it offers, and
// setModelData uses the index of the selected entry to find the filter again, so filters_ mustn't
// change while the box is open.
class CSourceList::TypeDelegate : public QStyledItemDelegate {
 public:
  explicit TypeDelegate(CSourceList* list) : QStyledItemDelegate(list), list_(list) {}

  QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&,
                        const QModelIndex& index) const override {
    const tagSOURCEFILENODE& source = list_->document_.GetProject().sources[index.row()];
    filters_ = source.type == kUrl ? ListUrlFilters() : ListFileFilters();
    // Without an editor, the view stays as it is and no combo box appears.
    if (!CheckFilterList(filters_, FLTTYPE_FROM)) return nullptr;
    // If the source's current filter isn't in the list, add it. Otherwise, just opening the list would change
    // the filter.
    if (!platform::EqualNoCase(filters_[GetFltIndexByName(source.filter, filters_)].key, source.filter))
      filters_.insert(filters_.begin(), {source.filter, source.description});
    auto* choice = WithId(1202, new QComboBox(parent));
    // Selecting an entry with the mouse or Enter closes the list and finishes editing. Entries that the user
    // passes with the arrow keys aren't selected.
    desk::Wnd_OnListClosed(choice, [list = list_] { list->ClearTypeCombo(); });
    FillToolList(choice, filters_, source.filter);
    // The column can be narrower than the names of the filters, so the opened list gets a minimum
    // width of its own.
    choice->view()->setMinimumWidth(choice->sizeHint().width());
    return choice;
  }

  // Uses the whole cell. The base class would only use the part that the style reserves for the
  // text.
  void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                            const QModelIndex&) const override {
    editor->setGeometry(option.rect);
  }

  // Does nothing, because createEditor has already filled the box with the source's filter as the
  // current one.
  void setEditorData(QWidget*, const QModelIndex&) const override {}

  // Passes the filter to the document directly, without using setData of the model.
  void setModelData(QWidget* editor, QAbstractItemModel*, const QModelIndex& index) const override {
    list_->document_.SetSourceFilter(index.row(), filters_[static_cast<QComboBox*>(editor)->currentIndex()]);
  }

  // Makes the rows high enough for the combo box. With a font height of 16, a row has at least 24
  // pixels.
  QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    constexpr int kRoomForChoice = 8;
    return QStyledItemDelegate::sizeHint(option, index)
        .expandedTo({0, option.fontMetrics.height() + kRoomForChoice});
  }

 private:
  CSourceList* list_;
  mutable Tools filters_;  // the filters in the editor that is currently open
};

CSourceList::CSourceList(CAtelierDoc& document)
    : document_(document), model_(new Model(this, document.GetProject())) {
  // The model must be set before InitColumns, because the header has no columns to resize without
  // it.
  WithId(1100, this)->setModel(model_);
  setItemDelegate(new TypeDelegate(this));
  setRootIsDecorated(false);
  setItemsExpandable(false);
  setUniformRowHeights(true);
  setAllColumnsShowFocus(true);
  setSelectionMode(ExtendedSelection);
  // Only DisplayTypeCombo opens the editor, so that a double-click or a key doesn't do it.
  setEditTriggers(NoEditTriggers);
  setTextElideMode(Qt::ElideMiddle);
  InitColumns();
  ResetList({});
}

CSourceList::~CSourceList() {
  // The header still exists here, because the base classes delete the child widgets later.
  SaveColumnSizes();
}

void CSourceList::InitColumns() {
  header()->setSectionsMovable(false);
  header()->setSectionsClickable(true);
  connect(header(), &QHeaderView::sectionClicked, this, &CSourceList::Sort);
  for (int column = 0; column < kColumns; ++column) {
    constexpr int64_t kMaxWidth = 10000;
    const ColumnKind& kind = kColumnKinds[column];
    const int usual = std::max(kind.width, fontMetrics().horizontalAdvance(kind.sample));
    // A missing, zero or negative number leads to the usual width. Larger numbers are limited
    // before the conversion to int, so 20000 becomes 10000.
    const int64_t stored = ColumnsKey().ReadNumber(kind.storedName).value_or(0);
    setColumnWidth(column, stored > 0 ? static_cast<int>(std::min(stored, kMaxWidth)) : usual);
    // Reads the width back, because the header may have adjusted it. SaveColumnSizes would
    // otherwise mistake the difference for a change by the user.
    initialWidths_[column] = columnWidth(column);
  }
}

// Stores the widths of the columns that were resized in this window. The other stored widths don't change,
// because they may come from the window of another project. The last column fills the remaining space, so its
// width isn't stored.
void CSourceList::SaveColumnSizes() {
  uikit::KeyBatch batch;
  for (int column = 0; column < kColumns - 1; ++column) {
    // Qt reports the width 0 for a hidden column, which must not replace the stored width.
    if (const int width = columnWidth(column); !isColumnHidden(column) && width != initialWidths_[column])
      ColumnsKey().InBatch(batch).WriteNumber(kColumnKinds[column].storedName, width);
  }
  batch.Commit();  // if this fails, the columns return to their previous widths next time
}

// `selected` must be in ascending order and without duplicates, like the result of GetSelection.
// If it's empty, nothing is selected afterwards, because resetting the model clears the selection.
void CSourceList::ResetList(const Rows& selected) {
  model_->Reset();
  setColumnHidden(kPath, !Preferences::Read().showSourcePath);
  if (selected.empty()) return;
  QItemSelection ranges;
  // Combines neighboring rows into one range. For example, 2, 3, 4, 7 becomes the ranges 2 to 4
  // and 7 to 7.
  for (size_t first = 0, last = 0; first < selected.size(); first = ++last) {
    while (last + 1 < selected.size() && selected[last + 1] == selected[last] + 1) ++last;
    ranges.select(model_->index(static_cast<int>(selected[first]), 0),
                  model_->index(static_cast<int>(selected[last]), kColumns - 1));
  }
  // Sets the starting point for the arrow keys. NoUpdate leaves the selection to the next line,
  // which replaces it with all ranges.
  selectionModel()->setCurrentIndex(ranges.first().topLeft(), QItemSelectionModel::NoUpdate);
  selectionModel()->select(ranges, QItemSelectionModel::ClearAndSelect);
}

// Returns the rows in ascending order, each one once. The ranges of Qt can be in any order, so the
// ranges 5 to 6 and 2 to 2 give 2, 5, 6.
Rows CSourceList::GetSelection() const {
  Rows rows;
  for (const QItemSelectionRange& range : selectionModel()->selection()) {
    for (int row = range.top(), last = range.bottom(); row <= last; ++row) rows.push_back(row);
  }
  if (!std::ranges::is_sorted(rows)) std::ranges::sort(rows);
  rows.erase(std::unique(rows.begin(), rows.end()), rows.end());
  return rows;
}

void CSourceList::Sort(int column) {
  // The open combo box refers to a row number, so its filter must be applied before the sources
  // move.
  ClearTypeCombo();
  const tagATPROJECT& project = document_.GetProject();
  if (project.sources.empty()) return;
  const bool restoresOrder = sortedBy_ == column && isDescending_;
  if (restoresOrder) {
    EndSorting();
  } else {
    // The column was sorted in ascending order if it's the same as before, so this call makes it
    // descending. For another column, the order starts with ascending.
    isDescending_ = std::exchange(sortedBy_, column) == column;
    header()->setSortIndicatorShown(true);
    header()->setSortIndicator(column, isDescending_ ? Qt::DescendingOrder : Qt::AscendingOrder);
  }

  // When the original order is restored, EndSorting has already set isDescending_ to false, so the
  // positions are sorted in ascending order.
  const auto by = [&](auto keyOf) { return SortedOrder(project.sources, isDescending_, keyOf); };
  const auto textOf = [&](const tagSOURCEFILENODE& source) {
    return desk::GetNameCollator().sortKey(desk::DisplayedTextToQt(column == kName   ? source.GetDisplayName()
                                                                   : column == kPath ? project.GetPath(source)
                                                                                     : source.description));
  };
  // Sources without a stored position come last and keep their current order among themselves.
  const auto positionOf = [](const auto& source) { return source.unsortedPosition.value_or(SIZE_MAX); };
  const std::vector<size_t> order =
      restoresOrder         ? by(positionOf)
      : column == kSize     ? by([](const auto& source) { return source.info.size; })
      : column == kModified ? by([](const auto& source) { return source.info.modified; })
                            : by(textOf);
  // Translates the selection to the new rows. If row 0 was selected and the order is 2, 0, 1, row
  // 1 is selected afterwards. The new rows are found in ascending order, as ResetList requires.
  const Rows before = GetSelection();
  Rows selected;
  for (size_t row = 0; row < order.size(); ++row) {
    if (std::ranges::binary_search(before, order[row])) selected.push_back(row);
  }
  document_.ReorderSources(order);
  ResetList(selected);
}

// Only forgets the sort state; the sources stay where they are. kColumns stands for no column, so
// the next click on any heading sorts in ascending order.
void CSourceList::EndSorting() {
  sortedBy_ = kColumns;
  isDescending_ = false;
  header()->setSortIndicatorShown(false);
}

void CSourceList::DisplayTypeCombo(int row) {
  const QModelIndex cell = model_->index(row, kType);
  if (auto* open = qobject_cast<QComboBox*>(indexWidget(cell))) return open->showPopup();
  // This must happen before the current cell changes, because ClearTypeCombo looks for the combo
  // box in the current row.
  ClearTypeCombo();
  setFocus();
  selectionModel()->setCurrentIndex(cell, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
  scrollTo(cell);
  // AllEditTriggers opens the editor even though the constructor has switched off all triggers.
  edit(cell, AllEditTriggers, nullptr);
}

// Does nothing if there's no current row or no combo box in it.
void CSourceList::ClearTypeCombo() {
  QWidget* editor = indexWidget(currentIndex().siblingAtColumn(kType));
  if (!editor) return;
  // Makes the delegate call setModelData. This must come before closeEditor, which removes the
  // box.
  commitData(editor);
  closeEditor(editor, QAbstractItemDelegate::NoHint);
}

void CSourceList::paintEvent(QPaintEvent* event) {
  QTreeView::paintEvent(event);
  // The hint appears only while the list is empty. It's drawn on the viewport, because that is the
  // widget a scroll area paints its content on.
  if (model_->hasIndex(0, 0)) return;
  constexpr int kMargin = 6;
  QPainter painter(viewport());
  painter.setPen(desk::ToQColor(desk::Style_Color(desk::SystemColor::kDimText)));
  painter.drawText(viewport()->rect().marginsRemoved(QMargins() + kMargin), Qt::TextWordWrap,
                   Text(msg::kAddOrDropFiles));
}

// Searches in the column with the names, no matter which column was clicked.
void CSourceList::keyboardSearch(const QString& typed) {
  // Without a current cell, the column is -1 and nothing has to be moved. NoUpdate keeps the
  // selection.
  if (currentIndex().column() > kName)
    selectionModel()->setCurrentIndex(currentIndex().siblingAtColumn(kName), QItemSelectionModel::NoUpdate);
  QTreeView::keyboardSearch(typed);
}

void CSourceList::mousePressEvent(QMouseEvent* event) {
  const QModelIndex cell = indexAt(event->position().toPoint());
  // A plain click opens the combo box, and DisplayTypeCombo selects the row itself. Clicks with
  // Ctrl or Shift go to the base class, so that they can still extend the selection.
  if (cell.column() == kType && event->button() == Qt::LeftButton && event->modifiers() == Qt::NoModifier)
    return DisplayTypeCombo(cell.row());
  ClearTypeCombo();
  QTreeView::mousePressEvent(event);
}

void CSourceList::focusInEvent(QFocusEvent* event) {
  QTreeView::focusInEvent(event);
  // A user who arrives with the Tab key gets a selected first row to start from. A mouse click
  // chooses its own row, and a closed popup, such as the list of the combo box, shouldn't select
  // anything.
  const bool byPointer = event->reason() == Qt::MouseFocusReason || event->reason() == Qt::PopupFocusReason;
  if (!byPointer && !selectionModel()->hasSelection() && model_->hasIndex(0, 0))
    setCurrentIndex(model_->index(0, 0));
}

}  // namespace infobase_builder
