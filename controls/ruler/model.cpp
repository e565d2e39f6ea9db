// The formats on their way in and out, and where their marks lie.
#include "controls/ruler/model.h"

#include <cstring>
#include <span>
#include <utility>

namespace controls::ruler {
namespace {

constexpr int32_t kTabAtMiddle = 32766, kTabAtRight = 32767;

template <class Block>
bool Keep(const Block& block, Block* copy) {
  const bool differs = std::memcmp(&block, copy, sizeof block) != 0;
  *copy = block;
  return differs;
}

}  // namespace

int32_t Marks::OfTab(const Tab& tab) const {
  if (tab.position == kTabAtMiddle) return (left + right) / 2;
  return tab.position == kTabAtRight ? right : textLeft + tab.position;
}

bool Model::SetParaFormat(const tagTAVPARA& format) {
  const ParagraphFormat before = paragraph_;
  mixed_ = ~format.mask;
  if (format.mask & TAVPARA_FIRSTINDENT) paragraph_.firstLine = Bounded(format.firstIndent);
  if (format.mask & TAVPARA_LEFTINDENT) paragraph_.left = Bounded(format.leftIndent);
  if (format.mask & TAVPARA_RIGHTINDENT) paragraph_.right = Bounded(format.rightIndent);
  if (format.mask & TAVPARA_WIDTH) {
    paragraph_.followsWindow = format.width == 0;
    if (format.width != 0) paragraph_.width = Bounded(format.width);
  }
  if (format.mask & TAVPARA_TABS) {
    paragraph_.tabs.clear();
    for (const tagTAVTAB& tab : std::span(format.tabs, std::min<size_t>(format.tabCount, TAVPARA_MAX_TABS)))
      paragraph_.tabs.push_back({Bounded(tab.position), tab.kind});
  }
  return Keep(format, &givenParagraph_) || paragraph_ != before;
}

void Model::GetParaFormat(tagTAVPARA* format) {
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

bool Model::SetTableFormat(const tagTAVTABLE& format) {
  const TableFormat before = table_;
  if (format.mask & TAVTABLE_GAP) table_.gap = Bounded(format.gap);
  if (format.mask & TAVTABLE_LEFTINDENT) table_.left = Bounded(format.leftIndent);
  if (format.mask & TAVTABLE_RIGHTINDENT) table_.right = Bounded(format.rightIndent);
  if (format.mask & TAVTABLE_ALIGNMENT) table_.alignment = format.alignment;
  if (format.mask & TAVTABLE_COLUMNS) {
    table_.widths.assign(format.columnWidths,
                         format.columnWidths + std::min<size_t>(format.columnCount, TAVTABLE_MAX_COLUMNS));
  }
  return Keep(format, &givenTable_) || table_ != before;
}

void Model::GetTableFormat(tagTAVTABLE* format) {
  const uint32_t mask = format->mask = std::exchange(tableChanges_, 0);
  if (mask & TAVTABLE_LEFTINDENT) format->leftIndent = table_.left;
  if (mask & TAVTABLE_RIGHTINDENT) format->rightIndent = table_.right;
  if (mask & TAVTABLE_COLUMNS) {
    std::ranges::fill(format->columnWidths, 0);
    std::ranges::copy(table_.widths, format->columnWidths);
    format->columnCount = static_cast<uint32_t>(table_.widths.size());
  }
}

int32_t Model::TextWidth() const {
  const int32_t room = std::max(setting.width - 2 * kMargin, 0);
  return setting.mostTextWidth > 0 ? std::min(room, setting.scale.Pixels(setting.mostTextWidth)) : room;
}

// What is wider than the text takes first the free room at its right, then that at its left. A drag changes
// that only when it has ended.
int32_t Model::TextIndent() const {
  const int32_t width = TextWidth(), beside = std::max(setting.width - 2 * kMargin - width, 0) / 2;
  if (beside == 0) return 0;
  const Columns columns = drag_ ? drag_->formerColumns : ShownColumns();
  const ParagraphFormat& paragraph = drag_ ? drag_->formerParagraph : paragraph_;
  const int32_t right = columns.Count() > 0       ? columns.boundaries.back() - columns.gap
                        : paragraph.followsWindow ? 0
                                                  : setting.scale.Pixels(paragraph.width - paragraph.right);
  return beside - std::clamp(right - width - beside, 0, beside);
}

Columns Model::ShownColumns() const {
  if (drag_) return drag_->columns;
  return LayOutColumns(table_, setting.columnCount, TextWidth(), setting.scale);
}

Marks Model::MarksOf(const ParagraphFormat& paragraph) const {
  const Scale& scale = setting.scale;
  int32_t textLeft = 0;
  int32_t edge = paragraph.followsWindow ? scale.Twips(TextWidth()) : paragraph.width;
  if (const Columns columns = ShownColumns(); columns.Count() > 0) {
    const int32_t first = std::clamp(setting.caretColumn, 0, columns.Count() - 1);
    int32_t end = first + 1;
    while (end < columns.Count() && setting.merged[end]) ++end;
    textLeft = scale.Twips(columns.boundaries[first] + columns.gap);
    edge = scale.Twips(columns.boundaries[end] - columns.gap);
  }
  const int32_t left = textLeft + paragraph.left;
  return {textLeft, left + paragraph.firstLine, left, edge - paragraph.right, edge};
}

int32_t Model::HeadersEnd() const {
  const Columns columns = ShownColumns();
  if (setting.scrolled <= TextIndent() || setting.headerColumns <= 0 || columns.Count() == 0) return 0;
  const int32_t end = kMargin + columns.boundaries[std::min(setting.headerColumns, columns.Count())];
  // Headers as wide as the window scroll like the rest, or nothing else could be reached.
  return end < setting.width ? end : 0;
}

ZRECT Model::WidthButton() const {
  if (IsInTable()) return {};
  const int32_t textEnd = setting.width - kMargin;
  return {textEnd + 9, kBaseline - 13, textEnd + 21, kBaseline};
}

}  // namespace controls::ruler
