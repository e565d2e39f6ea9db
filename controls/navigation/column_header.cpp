/*
 * Places a Qt header with titles, column widths and a sort arrow along the top of a parent window.
 * Set passes the columns down to the view, and the view reports clicks and drags back through the
 * two handlers. The view is looked up from its window handle on each call, and nothing happens if
 * it no longer exists.
 */
#include "controls/navigation/column_header.h"

#include <QHeaderView>
#include <QScopedValueRollback>
#include <QStandardItemModel>

#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"

namespace controls {
namespace {

constexpr int32_t kHeaderId = 100;

class HeaderView final : public QHeaderView {
 public:
  HeaderView(QWidget* parent, const ColumnHeader::Handlers& handlers) : QHeaderView(Qt::Horizontal, parent) {
    setModel(titles_);
    setSectionsClickable(true);
    setSortIndicatorShown(true);
    // Lets a column shrink to nothing instead of stopping at the minimum width of the style.
    setMinimumSectionSize(0);
    setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    setTextElideMode(Qt::ElideRight);
    // A click on the header leaves the keyboard focus where it was.
    setFocusPolicy(Qt::NoFocus);
    connect(this, &QHeaderView::sectionClicked, this, handlers.clicked);
    // In a header 300 pixels wide, a column that starts at 250 and is dragged to 90 is reported as
    // 50. Only the reported width is limited; the section itself changes when the owner calls Set
    // with it.
    connect(this, &QHeaderView::sectionResized, this,
            [this, resized = handlers.resized](int column, int, int newWidth) {
              // Limits the width so that the divider can't be dragged beyond the right edge of the window.
              if (!isUpdating_)
                resized(column, std::min(newWidth, std::max(width() - sectionPosition(column), 0)));
            });
  }

  void Set(const std::vector<ColumnHeader::Column>& columns, std::optional<ColumnHeader::Arrow> arrow) {
    // Resizing sections emits the same signal as dragging. The guard keeps these changes from
    // being reported to the owner as if the user had made them.
    const QScopedValueRollback guard(isUpdating_, true);
    titles_->setColumnCount(static_cast<int>(columns.size()));
    for (int i = 0; i < titles_->columnCount(); ++i) {
      titles_->setHeaderData(i, Qt::Horizontal, desk::ToQt(columns[i].title));
      resizeSection(i, columns[i].width);
    }
    // Section -1 hides the arrow, and the order then doesn't matter.
    setSortIndicator(arrow ? static_cast<int>(arrow->column) : -1,
                     arrow && !arrow->ascending ? Qt::DescendingOrder : Qt::AscendingOrder);
  }

  // Returns the height that the header needs. Qt's size hint is empty while there are no columns, so the
  // height of a single section is calculated instead.
  int32_t GetRequiredHeight() {
    if (count() > 0) return sizeHint().height();
    QStyleOptionHeader option;
    initStyleOption(&option);
    return style()->sizeFromContents(QStyle::CT_HeaderSection, &option, {}, this).height();
  }

 private:
  // The view is the parent of the model and deletes it.
  QStandardItemModel* titles_ = new QStandardItemModel(this);
  bool isUpdating_ = false;
};

}  // namespace

// The Qt parent owns the view. The connections hold their own copies of the handlers, so the
// argument may end with the constructor.
ColumnHeader::ColumnHeader(ZWND parent, Handlers handlers)
    : parent_(parent),
      window_(desk::Wnd_FromWidget(new HeaderView(desk::Wnd_ClientWidget(parent), handlers))) {
  desk::Wnd_SetId(window_, kHeaderId);
}

void ColumnHeader::Set(const std::vector<Column>& columns, std::optional<Arrow> arrow) {
  if (auto* view = desk::Wnd_GetWidgetAs<HeaderView>(window_)) view->Set(columns, arrow);
}

// The height depends on the columns, and the width is that of the parent at the time of the call.
// A hidden header has the height 0.
void ColumnHeader::SetVisible(bool isVisible) {
  auto* view = desk::Wnd_GetWidgetAs<HeaderView>(window_);
  if (!view) return;
  height_ = isVisible ? view->GetRequiredHeight() : 0;
  view->setGeometry(0, 0, desk::Wnd_GetClientRect(parent_).Width(), height_);
  view->setVisible(isVisible);
}

}  // namespace controls
