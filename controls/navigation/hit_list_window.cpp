/*
 * Shows search hits as a scrolling list below a row of column titles. The base class handles
 * scrolling, selection and repainting, and calls PaintLine and Describe for the visible lines;
 * this class adds columns, sorting and the relevance display. The columns and sort keys live in
 * Table(), and header_ only mirrors them, so a change to them has to be followed by UpdateHeader.
 * A click on a title travels from header_ through OnTitleClicked to Sort, which sorts the table
 * before it updates the display.
 */
#include "controls/navigation/hit_list_window.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "controls/navigation/strings.enu.h"
#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"

namespace controls {

using namespace desk;

namespace {

constexpr ListWindowBase::Traits kTraits = {
    HITLIST_EVENT_VPOSITION, HITLIST_EVENT_KEYDOWN, HITLIST_EVENT_CHAR, HITLIST_EVENT_KEYUP,
    kHitListWallpaper,       AccessRole::kList,     msg::kHitListName,  msg::kEmptyHitList};
// In pixels before zooming. At a zoom of 150 percent, ApplyZoom makes it (24 * 150 + 50) / 100 =
// 36.
constexpr int32_t kContextIndent = 24;
constexpr uint32_t kMaxWeight = 100;
constexpr uint8_t kTrackOpacity = 56;  // opacity of the empty part of a relevance bar
constexpr ZCOLOR kBarOnPaper = Rgb(255, 0, 0);

// Shortens a path of headings to this width. As in file paths, the middle is replaced with dots, because the
// last heading is the most informative one. If that isn't enough, the first heading is left out as well, and
// finally only the last one remains.
std::string ShortenPath(const Font& font, const std::string& path, double width) {
  constexpr std::string_view kSeparator = " \\ ";
  const size_t first = path.find(kSeparator);
  // A single heading can't be shortened here and is returned even if it is too wide. Draw_Label
  // then cuts it off with an ellipsis.
  if (first == path.npos || font.Width(path) <= width) return path;
  for (const std::string& start : {path.substr(0, first + kSeparator.size()), std::string()}) {
    for (size_t end = path.find(kSeparator, start.size()); end != path.npos;
         end = path.find(kSeparator, end + 1)) {
      const std::string shorter = start + std::string(kDots) + path.substr(end);
      if (font.Width(shorter) <= width) return shorter;
    }
  }
  // rfind can't fail, because a path without a separator has already been returned above.
  return path.substr(path.rfind(kSeparator) + kSeparator.size());
}

}  // namespace

// The callbacks of the header capture the window handle rather than `this`, and reach the list
// through CallControl, as the exported functions do.
HitListWindow::HitListWindow(ZWND window)
    : ListWindowBase(window, kTraits, std::make_unique<SearchHitRows>()),
      header_(window, {[window](size_t column) {
                         CallControl<HitListWindow>(
                             window, [&](HitListWindow& list) { list.OnTitleClicked(column); });
                       },
                       [window](size_t column, int32_t width) {
                         CallControl<HitListWindow>(
                             window, [&](HitListWindow& list) { list.OnColumnSized(column, width); });
                       }}) {}

intptr_t HitListWindow::HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  if (message == WM_LBUTTONDOWN) {
    // The line is selected first, so that GetCurrentRecord already gives the clicked record.
    // Nothing is reported for a click outside the lines, or if the host removed the page during
    // the selection.
    if (SelectLineAt(GetPointParam(lparam))) Notify(kClickEvent, GetCurrentRecord(), wparam);
  } else if (message == WM_LBUTTONDBLCLK) {
    // The first press of the double click has already selected the line, so it is enough to check
    // that the mouse is on one.
    if (FindLineAt(GetPointParam(lparam))) Notify(kActivateEvent, GetCurrentRecord(), wparam);
  } else {
    return ListWindowBase::HandleMessage(message, wparam, lparam);
  }
  return 0;
}

bool HitListWindow::OnKey(uint32_t key, uint32_t modifiers) {
  // Left and right act as up and down, because the base class has no moves for them.
  return ListWindowBase::OnKey(key == VK_LEFT ? VK_UP : key == VK_RIGHT ? VK_DOWN : key, modifiers);
}

// The base class only checks for an empty view, so the index is checked here. With 10 records, 9
// is the highest index accepted.
int32_t HitListWindow::SetCurrentRecord(uint32_t record) {
  return View().IsEmpty() || record >= Rows().Count() ? ZRCTRL_NO_DATA
                                                      : ListWindowBase::SetCurrentRecord(record);
}

uint32_t HitListWindow::GetCurrentHit() {
  const std::optional<VisibleLine> line = View().Current();
  return line ? GetFirstHitNumber(*line->row, line->position.line) : 0;
}

void HitListWindow::SetContextWords(uint32_t wordCount) {
  Table().SetContextWords(wordCount);
  UpdateDisplay();
}

void HitListWindow::SetRankDisplay(int32_t mode) {
  rankDisplay_ = mode;
  // The mode doesn't change the lines, so UpdateDisplay would find no difference and repaint
  // nothing.
  Wnd_Invalidate(Window());
}

// ---- Columns and sorting ----

void HitListWindow::SetColumns(std::span<const tagHITLISTCOLUMN> columns) {
  const std::vector<tagHITLISTCOLUMN> before = Table().Columns();
  Table().SetColumns(columns);
  // Widths are left out of the comparison, so the sort arrow stays on the clicked column when only
  // they change. With other columns, the stored index could point to the wrong title.
  const auto isSame = [](const tagHITLISTCOLUMN& a, const tagHITLISTCOLUMN& b) {
    return a.kind == b.kind && a.field == b.field;
  };
  if (!std::ranges::equal(before, Table().Columns(), isSame)) clickedColumn_.reset();
  OnMeasuresChanged();
}

void HitListWindow::SetColumnWidths(const int32_t* widths) {
  for (size_t column = 0; column < Table().Columns().size(); ++column)
    Table().SetColumnWidth(column, widths[column]);
  UpdateHeader();
  Wnd_Invalidate(Window());
}

void HitListWindow::OnColumnSized(size_t column, int32_t width) {
  Table().SetColumnWidth(column, width);
  // The last column takes up what the others leave. When the user drags the last column itself,
  // fitting it would undo the drag.
  if (column + 1 < Table().Columns().size()) Table().FitLastColumn(ListArea().Width());
  UpdateHeader();
  Wnd_Invalidate(Window());
}

void HitListWindow::Sort(int32_t maxRecords, std::vector<tagHITLISTSORTKEY> keys,
                         std::optional<size_t> clickedColumn) {
  // Without sort keys, there is no progress to report, because sorting by relevance takes no time.
  RecordRowCache::ProgressCallback progress;
  // Sorting goes on as long as the host answers 0 to the event; another answer cancels it.
  if (!keys.empty()) progress = [this] { return Notify(HITLIST_EVENT_WORK, 1) == 0; };
  // Guarded turns a failure into a code, so that the host is told that the work has ended before
  // the code is checked.
  const int32_t code = Guarded([&] { Table().SetSorting(maxRecords, std::move(keys), progress); });
  if (progress) Notify(HITLIST_EVENT_WORK, 0);
  CheckLibraryCode(code);
  clickedColumn_ = clickedColumn;
  UpdateDisplay();
  Notify(HITLIST_EVENT_SORTED, reinterpret_cast<uintptr_t>(Table().Keys().data()), keys.size());
}

void HitListWindow::OnTitleClicked(size_t column) {
  const WaitCursor cursor;
  // When the user clicks a title, Qt moves the sort arrow immediately. Move it back, because sorting can
  // still fail or be canceled.
  UpdateHeader();
  constexpr int32_t kAllHits = std::numeric_limits<int32_t>::max();
  Sort(kAllHits, Table().GetKeysAfterClick(column), column);
}

// The arrow belongs to the clicked column if there is one, otherwise to the first column that
// shows the field of the first sort key. With columns for relevance, field 3 and field 7, and a
// descending key on field 7, it points down in the third title. Without keys, it counts as
// ascending.
void HitListWindow::UpdateHeader() {
  const std::vector<tagHITLISTSORTKEY>& keys = Table().Keys();
  std::vector<ColumnHeader::Column> titles;
  std::optional<ColumnHeader::Arrow> arrow;
  for (const tagHITLISTCOLUMN& column : Table().Columns()) {
    const size_t index = titles.size();
    titles.push_back({Table().GetColumnTitle(index), column.width});
    const bool sorts = clickedColumn_ ? clickedColumn_ == index
                                      : column.kind == HITLIST_COLUMN_FIELD && !keys.empty() &&
                                            keys[0].field == column.field;
    if (sorts && !arrow) arrow = {index, keys.empty() || keys[0].ascending};
  }
  header_.Set(titles, arrow);
}

bool HitListWindow::SetShowHeader(bool on) {
  const bool before = std::exchange(showsHeader_, on);
  OnMeasuresChanged();
  return before;
}

ZRECT HitListWindow::ListArea() const {
  ZRECT area = ListWindowBase::ListArea();
  // If the window is lower than the header, the list area becomes empty instead of getting a
  // negative height. A header of 24 pixels in a window of 10 gives a top of 10.
  area.top = std::min(header_.Height(), area.bottom);
  return area;
}

void HitListWindow::OnMeasuresChanged() {
  Table().FitLastColumn(ListArea().Width());
  UpdateHeader();
  // This must come before the call of the base class, which divides the height of ListArea into
  // lines, and that area begins below the header.
  header_.SetVisible(showsHeader_);
  Wnd_Invalidate(Window());
  ListWindowBase::OnMeasuresChanged();
}

// ---- Painting ----

void HitListWindow::PaintRelevance(const HeadingAndHitPainter& painter, const ZRECT& cell,
                                   uint32_t weight) const {
  if (weight == 0) return;
  if (rankDisplay_ == HITLIST_RANK_NUMBER) {
    return Draw_Label(painter.surface, painter.measures.font, cell, std::to_string(weight), painter.textColor,
                      kEllipsis);
  }
  // On a highlighted line, a bar in the highlight color would vanish into the background, so it
  // takes the text color.
  const ZCOLOR color = painter.isOnPaper         ? kBarOnPaper
                       : painter.IsOnHighlight() ? painter.textColor
                                                 : Style_Color(SystemColor::kHighlight);
  // A third of the height is taken off above and below, so a cell 18 pixels high gets a bar of 6.
  RectF bar = cell.Inflated(0, -cell.Height() / 3);
  Draw_Fill(painter.surface, bar, WithOpacity(color, kTrackOpacity));
  // In a bar 80 pixels wide, a weight of 25 fills 20. Weights above kMaxWeight fill the bar and
  // don't run out of the cell.
  bar.right = bar.left + bar.Width() * std::min(weight, kMaxWeight) / kMaxWeight;
  Draw_Fill(painter.surface, bar, color);
}

void HitListWindow::PaintLine(const HeadingAndHitPainter& painter, const ContentsOrHitLine& line) const {
  const int32_t margin = painter.measures.margin;
  if (line.isContext) {
    const int32_t left = painter.rect.left + painter.measures.ApplyZoom(kContextIndent);
    const int32_t right = painter.rect.right - margin;
    const Font& font = painter.measures.font;
    // Room for the dots on both sides is subtracted, so that the first hit isn't pushed out by
    // them. With 376 pixels and dots 12 wide, 352 remain for the words up to the end of the hit.
    painter.PaintContext(left, TrimBeforeHit(line.marked, font, right - left - 2 * font.Width(kDots)), right);
    return;
  }
  const std::vector<tagHITLISTCOLUMN>& columns = Table().Columns();
  const size_t count = std::min(columns.size(), line.cells.size());
  ZRECT cell = painter.rect;
  for (size_t i = 0; i < count && cell.left < painter.rect.right; ++i, cell.left = cell.right) {
    // The last column reaches to the right edge whatever its width is. On a line from 0 to 400
    // with widths of 100, 150 and 80, the cells end at 100, 250 and 400.
    cell.right =
        i + 1 < count ? std::min(cell.left + columns[i].width, painter.rect.right) : painter.rect.right;
    const ZRECT inner = cell.Inflated(-margin, 0);
    // The margins can use up a narrow column. The loop still moves on to the next cell.
    if (inner.IsEmpty()) continue;
    if (columns[i].kind == HITLIST_COLUMN_RELEVANCE) {
      PaintRelevance(painter, inner, line.weight);
    } else if (!line.cells[i].empty()) {
      const Font& font = painter.measures.font;
      const bool isPath = columns[i].kind == HITLIST_COLUMN_HEADING;
      Draw_Label(painter.surface, font, inner,
                 isPath ? ShortenPath(font, line.cells[i], inner.Width()) : line.cells[i], painter.textColor,
                 kEllipsis);
    }
  }
}

// Joins the texts with commas, for example "Guide, 87%". The relevance is given as a number even
// if it is painted as a bar, and empty cells add no comma.
AccessItem HitListWindow::Describe(const ContentsOrHitLine& line) const {
  AccessItem item = {line.marked.text};
  for (size_t i = 0; i < line.cells.size() && i < Table().Columns().size(); ++i) {
    const bool isWeight = Table().Columns()[i].kind == HITLIST_COLUMN_RELEVANCE && line.weight > 0;
    const std::string text = isWeight ? std::to_string(line.weight) + "%" : line.cells[i];
    if (!text.empty()) item.name += (item.name.empty() ? "" : ", ") + text;
  }
  return item;
}

}  // namespace controls
