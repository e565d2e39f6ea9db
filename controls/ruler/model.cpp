// Copies formats between the host and the ruler, and calculates the positions of the marks that represent
// them.
#include "controls/ruler/model.h"

#include <cstring>
#include <span>
#include <utility>

namespace controls::ruler {
namespace {

constexpr int32_t kTabAtMiddle = 32766, kTabAtRight = 32767;

template <class Block>
bool StoreAndCompare(const Block& block, Block* copy) {
  const bool differs = std::memcmp(&block, copy, sizeof block) != 0;
  *copy = block;
  return differs;
}

}  // namespace

int32_t Marks::GetTabPosition(const Tab& tab) const {
  if (tab.position == kTabAtMiddle) return (left + right) / 2;
  return tab.position == kTabAtRight ? right : textLeft + tab.position;
}

bool RulerModel::SetParaFormat(const tagTAVPARA& format) {
  const ParagraphFormat before = paragraph_;
  mixed_ = ~format.mask;
  if (format.mask & TAVPARA_FIRSTINDENT) paragraph_.firstLine = ClampLength(format.firstIndent);
  if (format.mask & TAVPARA_LEFTINDENT) paragraph_.left = ClampLength(format.leftIndent);
  if (format.mask & TAVPARA_RIGHTINDENT) paragraph_.right = ClampLength(format.rightIndent);
  if (format.mask & TAVPARA_WIDTH) {
    paragraph_.followsWindow = format.width == 0;
    if (format.width != 0) paragraph_.width = ClampLength(format.width);
  }
  if (format.mask & TAVPARA_TABS) {
    paragraph_.tabs.clear();
    for (const tagTAVTAB& tab : std::span(format.tabs, std::min<size_t>(format.tabCount, TAVPARA_MAX_TABS)))
      paragraph_.tabs.push_back({ClampLength(tab.position), tab.kind});
  }
  return StoreAndCompare(format, &hostParagraph_) || paragraph_ != before;
}

void RulerModel::GetParaFormat(tagTAVPARA* format) {
  const uint32_t mask = format->mask = std::exchange(paragraphChanges_, 0);
  if (mask & TAVPARA_FIRSTINDENT) format->firstIndent = paragraph_.firstLine;
  if (mask & TAVPARA_LEFTINDENT) format->leftIndent = paragraph_.left;
  if (mask & TAVPARA_RIGHTINDENT) format->rightIndent = paragraph_.right;
  if (mask & TAVPARA_WIDTH) format->width = paragraph_.followsWindow ? 0 : paragraph_.width;
  if (mask & TAVPARA_TABS) {
    std::ranges::fill(format->tabs, tagTAVTAB{});
    format->tabCount = 0;
    for (const Tab& tab : paragraph_.tabs) format->tabs[format->tabCount++] = {tab.position, tab.kind, {}};
  }
}

bool RulerModel::SetTableFormat(const tagTAVTABLE& format) {
  const TableFormat before = table_;
  if (format.mask & TAVTABLE_GAP) table_.gap = ClampLength(format.gap);
  // A table never begins to the left of the text.
  if (format.mask & TAVTABLE_LEFTINDENT) table_.left = std::max(ClampLength(format.leftIndent), 0);
  if (format.mask & TAVTABLE_RIGHTINDENT) table_.right = ClampLength(format.rightIndent);
  if (format.mask & TAVTABLE_ALIGNMENT) table_.alignment = format.alignment;
  if (format.mask & TAVTABLE_COLUMNS) {
    table_.widths.assign(format.columnWidths,
                         format.columnWidths + std::min<size_t>(format.columnCount, TAVTABLE_MAX_COLUMNS));
  }
  return StoreAndCompare(format, &hostTable_) || table_ != before;
}

void RulerModel::GetTableFormat(tagTAVTABLE* format) {
  const uint32_t mask = format->mask = std::exchange(tableChanges_, 0);
  if (mask & TAVTABLE_LEFTINDENT) format->leftIndent = table_.left;
  if (mask & TAVTABLE_RIGHTINDENT) format->rightIndent = table_.right;
  if (mask & TAVTABLE_COLUMNS) {
    std::ranges::fill(format->columnWidths, 0);
    std::ranges::copy(table_.widths, format->columnWidths);
    format->columnCount = static_cast<uint32_t>(table_.widths.size());
  }
}

int32_t RulerModel::TextWidth() const {
  const int32_t availableWidth = std::max(settings.width - 2 * kMargin, 0);
  return settings.maxTextWidth > 0 ? std::min(availableWidth, settings.scale.ToPixels(settings.maxTextWidth))
                                   : availableWidth;
}

// The text area is centered if it is narrower than the window. If a table or paragraph is wider than the text
// area, it first extends into the free space on the right. If this isn't enough, the text area moves to the
// left. During a drag, its position is calculated from the original formats, so that the text doesn't move
// before the drag ends.
int32_t RulerModel::TextIndent() const {
  const int32_t width = TextWidth(), sideSpace = std::max(settings.width - 2 * kMargin - width, 0) / 2;
  if (sideSpace == 0) return 0;
  const TableColumns columns = drag_ ? drag_->originalColumns : GetVisibleColumns();
  const ParagraphFormat& paragraph = drag_ ? drag_->originalParagraph : paragraph_;
  const int32_t right = columns.Count() > 0 ? columns.boundaries.back() - columns.gap
                        : paragraph.followsWindow
                            ? 0
                            : settings.scale.ToPixels(paragraph.width - paragraph.right);
  return sideSpace - std::clamp(right - width - sideSpace, 0, sideSpace);
}

TableColumns RulerModel::GetVisibleColumns() const {
  if (drag_) return drag_->columns;
  return LayOutColumns(table_, settings.columnCount, TextWidth(), settings.scale);
}

Marks RulerModel::GetMarks(const ParagraphFormat& paragraph) const {
  const Scale& scale = settings.scale;
  int32_t textLeft = 0;
  int32_t edge = paragraph.followsWindow ? scale.ToTwips(TextWidth()) : paragraph.width;
  if (const TableColumns columns = GetVisibleColumns(); columns.Count() > 0) {
    const int32_t first = std::clamp(settings.caretColumn, 0, columns.Count() - 1);
    int32_t end = first + 1;
    while (end < columns.Count() && settings.merged[end]) ++end;
    textLeft = scale.ToTwips(columns.boundaries[first] + columns.gap);
    edge = scale.ToTwips(columns.boundaries[end] - columns.gap);
  }
  const int32_t left = textLeft + paragraph.left;
  return {textLeft, left + paragraph.firstLine, left, edge - paragraph.right, edge};
}

int32_t RulerModel::HeadersEnd() const {
  const TableColumns columns = GetVisibleColumns();
  if (settings.scrolled <= TextIndent() || settings.headerColumns <= 0 || columns.Count() == 0) return 0;
  const int32_t end = kMargin + columns.boundaries[std::min(settings.headerColumns, columns.Count())];
  // If the header columns are as wide as the window, they scroll like all others. Otherwise, the user
  // couldn't scroll to the other columns.
  return end < settings.width ? end : 0;
}

ZRECT RulerModel::WidthButton() const {
  if (IsInTable()) return {};
  const int32_t textEnd = settings.width - kMargin;
  return {textEnd + 9, kBaseline - 13, textEnd + 21, kBaseline};
}

}  // namespace controls::ruler
