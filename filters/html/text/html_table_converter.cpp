#include "filters/html/text/html_table_converter.h"

#include <algorithm>
#include <span>

#include "filters/html/syntax/character_classes.h"
#include "filters/html/text/attribute_values.h"

namespace html {
namespace {

enum TableAlignment : uint32_t { kTableLeft, kTableRight, kTableCentered };
enum CellAlignment : uint32_t { kTop, kBottom, kMiddle };

constexpr uint32_t kMaxCells = 31;
constexpr int32_t kPercent = -100, kAutomatic = 100 * kPercent;
// In twips. Columns without a width share this line width, because the width of the page isn't known yet.
constexpr int32_t kAssumedLineWidth = 9360, kCellPadding = 220;
constexpr int32_t kSolid = 1, kDefaultRuleWidth = 30;

constexpr uint32_t ToTableAlignment(uint32_t justification) {
  return justification == kCentered ? kTableCentered : justification == kRight ? kTableRight : kTableLeft;
}

void SetAlignment(uint32_t alignment, tagTAVTABLE* format) {
  format->alignment = alignment;
  format->mask |= TAVTABLE_ALIGNMENT;
}

void AddColumn(int32_t width, tagTAVTABLE* format) {
  format->columnWidths[format->columnCount++] = width;
  format->mask |= TAVTABLE_COLUMNS;
}

void SetBorders(int32_t width, tagTAVTABLE* format) {
  format->leftBorder = format->topBorder = format->rightBorder = format->bottomBorder = format->rowBorder =
      format->columnBorder = {.width = width, .color = TAVCOLOR_SPECIAL};
  format->mask |= TAVTABLE_LEFTBORDER | TAVTABLE_TOPBORDER | TAVTABLE_RIGHTBORDER | TAVTABLE_BOTTOMBORDER |
                  TAVTABLE_ROWBORDER | TAVTABLE_COLUMNBORDER;
}

template <typename Format>
void ReadShading(const Token& tag, uint32_t bit, Format* format) {
  const auto color = ReadColor(tag.SearchForAttr("bgcolor"));
  if (!color) return;
  format->shade = {.pattern = kSolid, .color = *color};
  format->mask |= bit;
}

tagTAVCELL ReadCellFormat(const Token& tag) {
  auto format = flt::NewRecord<tagTAVCELL>();
  if (const auto alignment = ReadKeyword(tag.SearchForAttr("valign"), {{"top", kTop},
                                                                       {"baseline", kTop},
                                                                       {"middle", kMiddle},
                                                                       {"center", kMiddle},
                                                                       {"bottom", kBottom}})) {
    format.alignment = *alignment;
    format.mask |= TAVCELL_ALIGNMENT;
  }
  ReadShading(tag, TAVCELL_SHADE, &format);
  return format;
}

tagTAVBORDER ReadRuleLine(const Token& tag) {
  const std::string color = tag.SearchForAttr("color").value_or("");
  const std::string digits = color.substr(color.starts_with('#'));
  const bool isNumber =
      digits.size() == 6 && std::ranges::all_of(digits, [](char c) { return HexValue(c) >= 0; });
  const auto size = tag.SearchForAttr("size");
  return {.width = size ? PixelsToTwips(ReadNumber(*size)) / 2 : kDefaultRuleWidth,
          .color = (isNumber ? MakeRGBFromString('#' + digits) : LookupColor(color)).value_or(kBlack)};
}

}  // namespace

void HtmlTableConverter::BeginTable(const Token& tag) {
  tagTABLE table;
  const flt::CFltPara& paragraph = flow_.PersistentParagraphFormat();
  if (paragraph.mask & TAVPARA_ALIGNMENT) SetAlignment(ToTableAlignment(paragraph.alignment), &table.format);
  if (const auto alignment = ReadKeyword(tag.SearchForAttr("align"), {{"left", kTableLeft},
                                                                      {"bleedleft", kTableLeft},
                                                                      {"center", kTableCentered},
                                                                      {"right", kTableRight},
                                                                      {"bleedright", kTableRight}})) {
    SetAlignment(*alignment, &table.format);
  }
  if (tag.HasAttr("border")) {
    const std::string pixels = tag.SearchForAttr("border").value_or("");
    SetBorders(PixelsToTwips(pixels.empty() ? 1 : ReadNumber(pixels)), &table.format);
  }
  ReadShading(tag, TAVTABLE_SHADE, &table.format);
  table.firstWidth = table.width = std::max(ReadColumnWidth(tag.SearchForAttr("width").value_or("")), 0);

  if (openTables_.empty()) {
    outerCharFormat_ = formats_.Get();
    outerParaFormat_ = paragraph;
  } else if (hasOpenPart_) {
    EndTablePart();
    const tagTAVTABLE& outer = openTables_.back().format;
    if (!table.width) table.firstWidth = outer.columnWidths[outer.columnCount - 1];
  }
  openTables_.push_back(table);
  flow_.SetInTable(true);
}

void HtmlTableConverter::EndTable() {
  if (openTables_.empty()) return;
  if (hasOpenPart_) EndTablePart();
  openTables_.pop_back();
  if (!openTables_.empty()) return;
  flow_.SetInTable(false);
  formats_.Set(outerCharFormat_);
  flow_.PersistentParagraphFormat() = outerParaFormat_;
}

// Updates the width that the column needs. Cells that span several columns are ignored, because it is unclear
// how much each column contributes.
void HtmlTableConverter::EndCell() {
  if (!std::exchange(isInCell_, false)) return;
  const int32_t width = flow_.TakeMaxLineWidth();
  if (!spansColumns_)
    neededWidths_[cellCount_ - 1] = std::max(neededWidths_[cellCount_ - 1], width + kCellPadding);
}

void HtmlTableConverter::EndTablePart() {
  EndRow();
  FixColumnWidths();
  hasOpenPart_ = false;
  flow_.EndTable(&openTables_.back().format);
}

void HtmlTableConverter::EndRow() {
  EndCell();
  if (std::exchange(hasRow_, false)) AddSpannedCells();
}

void HtmlTableConverter::EnsureCell() {
  if (IsBetweenCells()) BeginCell(Token());
}

void HtmlTableConverter::BeginCell(const Token& tag) {
  if (openTables_.empty()) return;
  EndCell();
  if (!BeginColumn()) return flow_.AddSpace();
  flow_.TakeMaxLineWidth();
  const int64_t lastRow = rowCount_ + ReadNumber(tag.SearchForAttr("rowspan").value_or("")) - 1;
  const int32_t columns = ReadNumber(tag.SearchForAttr("colspan").value_or(""));
  const bool isCaption = tag.element == Element::kCaption;
  spansColumns_ = columns > 1 || isCaption;
  if (isCaption && rowCount_ == firstRow_) ++firstRow_;
  // Many pages specify a COLSPAN that is larger than the number of columns. Therefore, only cells in the
  // first row create several columns.
  const uint32_t end =
      rowCount_ == firstRow_ ? kMaxCells : std::max(openTables_.back().format.columnCount, cellCount_ + 1);
  const uint32_t next = std::min(cellCount_ + std::max(columns, 1), end), first = cellCount_;
  for (; cellCount_ < next; ++cellCount_) {
    spannedUntil_[cellCount_] = lastRow;
    SetColumnWidth(spansColumns_ ? 0 : ReadColumnWidth(tag.SearchForAttr("width").value_or("")));
  }
  flow_.BeginCell(ReadCellFormat(tag), {.extraColumns = static_cast<uint8_t>(next - first - 1)});

  flt::CFltChar characters;
  if (common::EqualIgnoringAsciiCase(tag.name, "th")) characters.setBold(1);
  formats_.Set(characters);
  flow_.PersistentParagraphFormat() = {};
  const auto align = tag.SearchForAttr("align");
  if (const auto justification =
          ReadKeyword(align, {{"justify", kJustified}}) ? kJustified : ReadJustification(align))
    flow_.PersistentParagraphFormat().setAlign(*justification);
}

// Writes everything that must precede a cell: the beginning of the table and of the row, and empty cells
// below those that span several rows. Returns false if the row is full. In this case, the text is added to
// the last cell.
bool HtmlTableConverter::BeginColumn() {
  if (!std::exchange(hasOpenPart_, true)) {
    tagTAVTABLE& format = openTables_.back().format;
    format.columnCount = 0;
    std::ranges::fill(format.columnWidths, 0);
    std::ranges::fill(spannedUntil_, 0);
    std::ranges::fill(neededWidths_, 0);
    rowCount_ = 0;
    firstRow_ = 1;
    flow_.BeginTable(nullptr, 0);
  }
  if (!std::exchange(hasRow_, true)) {
    ++rowCount_;
    cellCount_ = 0;
    flow_.BeginRow();
  }
  isInCell_ = true;
  AddSpannedCells();
  return cellCount_ < kMaxCells;
}

void HtmlTableConverter::AddSpannedCells() {
  for (; cellCount_ < kMaxCells && spannedUntil_[cellCount_] >= rowCount_; ++cellCount_)
    flow_.BeginCell(flt::NewRecord<tagTAVCELL>());
}

// Sets the width of the current column. If its cells specify different widths, the largest one is used, but
// widths in twips take precedence over percentages.
void HtmlTableConverter::SetColumnWidth(int32_t width) {
  tagTABLE& table = openTables_.back();
  if (cellCount_ == table.format.columnCount) {
    const int32_t defaultWidth = cellCount_ == 0 && table.firstWidth ? table.firstWidth : kAutomatic;
    return AddColumn(width ? width : defaultWidth, &table.format);
  }
  int32_t& known = table.format.columnWidths[cellCount_];
  if (width == 0 || width == kAutomatic) return;
  known = known == kAutomatic      ? width
          : known < 0 && width < 0 ? std::min(known, width)
                                   : std::max(known, width);
}

// Columns without a width get equal widths. If text would be wrapped in some of these columns while others
// have space to spare, the others get only the width that they need, and the rest is left to the columns with
// more text.
void HtmlTableConverter::FixColumnWidths() {
  tagTABLE& table = openTables_.back();
  const std::span widths(table.format.columnWidths, table.format.columnCount);
  if (widths.size() > 1 && widths[0] == table.firstWidth) widths[0] = kAutomatic;
  int32_t left = 100, automatic = 0;
  for (const int32_t width : widths) {
    automatic += width == kAutomatic;
    if (width < 0 && width != kAutomatic) left -= width / kPercent;
  }
  const auto need = [&](size_t column) { return neededWidths_[column] * 100 / kAssumedLineWidth + 1; };
  for (bool isFair = false; automatic && !isFair;) {
    const int32_t share = std::max(left / automatic, 1);
    int32_t narrow = 0, saved = 0;
    for (size_t i = 0; i < widths.size(); ++i)
      if (widths[i] == kAutomatic && need(i) < share) ++narrow, saved += need(i);
    isFair = narrow == 0 || narrow == automatic;
    for (size_t i = 0; i < widths.size(); ++i)
      if (widths[i] == kAutomatic && (isFair || need(i) < share))
        widths[i] = (isFair ? share : need(i)) * kPercent;
    automatic -= narrow;
    left -= saved;
  }
}

// A horizontal rule consists of two empty paragraphs with a border between them. Outside a table, these are
// written in a table with a single cell, which sets the width and the alignment of the rule.
void HtmlTableConverter::HandleHorzRule(const Token& tag) {
  const auto justification = ReadJustification(tag.SearchForAttr("align"));
  const int32_t width = ReadColumnWidth(tag.SearchForAttr("width").value_or(""));
  flt::CFltPara above, below;
  if (openTables_.empty()) {
    auto format = flt::NewRecord<tagTAVTABLE>();
    format.mask = TAVTABLE_GAP | TAVTABLE_PADDING | TAVTABLE_SPACEBEFORE | TAVTABLE_SPACEAFTER;
    SetAlignment(ToTableAlignment(justification.value_or(kCentered)), &format);
    if (width) AddColumn(width, &format);
    flow_.BeginTable(&format, FLTTABLE_AUTOMATIC);
  } else {
    EnsureCell();
    if (justification) above.setAlign(*justification);
    if (width > 0) above.setLineWidth(width);
    below = above;
  }
  const tagTAVBORDER line = ReadRuleLine(tag);
  above.setBorderBottom(line);
  below.setBorderTop(line);
  flow_.AddEmptyParagraph(above);
  flow_.AddEmptyParagraph(below);
  if (openTables_.empty())
    flow_.EndTable(nullptr);
  else
    flow_.BreakParagraph();
}

}  // namespace html
