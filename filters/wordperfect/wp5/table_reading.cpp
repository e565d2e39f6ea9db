// The part of `DocumentParser` that processes tables.
#include <utility>

#include "filters/wordperfect/wp5/document_parser.h"

namespace wp::v5 {
namespace {

constexpr size_t kMaxLineWords = 40;
constexpr tagTAVBORDER kOuterLine{.space = 60, .width = 20}, kInnerLine{.space = 60, .width = 8};

// Reads a compressed list of 16-bit values. A value with the top bit set is the number of times that the next
// value occurs.
std::vector<uint16_t> ReadLines(ByteRange list) {
  constexpr uint16_t kRepeats = 0x8000;
  std::vector<uint16_t> lines;
  size_t count = 1;
  for (size_t at = 0; at + 2 <= list.Size(); at += 2) {
    const uint16_t word = list.U16(at);
    if (!(word & kRepeats)) lines.resize(std::min(lines.size() + count, kMaxLineWords), word);
    count = word & kRepeats ? word & ~kRepeats : 1;
  }
  return lines;
}

enum LineType { kSingleLine = 1, kDoubleLine, kDashedLine, kDottedLine, kThickLine };

tagTAVBORDER BorderOf(int32_t type) {
  constexpr int32_t kStep = 6;
  return {.space = kStep,
          .width = kStep * (type == kDoubleLine   ? kThickLine
                            : type == kDashedLine ? kSingleLine
                                                  : type)};
}

tagTAVCELL CellFormat(uint8_t flags, uint16_t lines) {
  const auto typeAt = [&](int bit) { return lines >> bit & 7; };
  auto cell = flt::NewRecord<tagTAVCELL>();
  cell.mask =
      TAVCELL_ALIGNMENT | TAVCELL_LEFTBORDER | TAVCELL_TOPBORDER | TAVCELL_RIGHTBORDER | TAVCELL_BOTTOMBORDER;
  cell.alignment = flags >> 2 & 3;
  cell.topBorder = BorderOf(typeAt(0));
  cell.leftBorder = BorderOf(typeAt(3) == kDottedLine ? kSingleLine : typeAt(3));
  cell.bottomBorder = BorderOf(typeAt(8));
  cell.rightBorder = BorderOf(typeAt(11));
  return cell;
}

}  // namespace

// The data begins with the description of the previous table, which has 5 bytes for each column of that
// table. The description of this table follows:
//
//   1 shading    2 u16 number of columns    8 u16 gap    12 u16 padding    14 number of header rows
//   24 u16 width of each column
void DocumentParser::DefineTable(ByteRange data) {
  constexpr size_t kWidthsAt = 24;
  const ByteRange description = data.SliceFrom(kWidthsAt + 5 * data.U16(2));
  auto table = flt::NewRecord<tagTAVTABLE>();
  table.mask = TAVTABLE_COLUMNS | TAVTABLE_ALIGNMENT | TAVTABLE_GAP | TAVTABLE_PADDING | TAVTABLE_LEFTBORDER |
               TAVTABLE_TOPBORDER | TAVTABLE_RIGHTBORDER | TAVTABLE_BOTTOMBORDER | TAVTABLE_ROWBORDER |
               TAVTABLE_COLUMNBORDER;
  table.columnCount = std::min<uint32_t>(description.U16(2), TAVTABLE_MAX_COLUMNS);
  for (size_t i = 0; i < table.columnCount; ++i)
    table.columnWidths[i] = ToTwips(description.U16(kWidthsAt + 2 * i));
  table.gap = description.U16(8);
  table.padding = description.U16(12);
  table.leftBorder = table.topBorder = table.rightBorder = table.bottomBorder = kOuterLine;
  table.rowBorder = table.columnBorder = kInnerLine;
  table.shade.reserved = description.U8(1) * 0x010101u;
  const uint8_t headerRows = description.U8(14);
  if (BeginTable(&table, table.columnCount)) storyState_.table = {.headerRows = headerRows};
}

void DocumentParser::ProcessTableCode(Code group, uint8_t subfunction, ByteRange data) {
  const bool isCell = group == kTableGroup && subfunction == kCell;
  const bool isRow = subfunction == kRow || (group == kTableAtPageEndGroup && subfunction == kRowAtHardPage);
  if (!out_.IsEnabled() || !(isCell || isRow || subfunction == kTableOff)) return;
  if (!story_.isInTable) {
    if (!isRow) EndParagraph();  // so that the texts of the cells don't run together
    return;
  }
  if (isRow) return BeginRow(data);
  if (isCell) return BeginCell(data);
  EndTable();
  BeginParagraph();
}

// The data contains two lists of the lines around cells. The first list is for the previous row and is
// skipped. Its size is at offset 3. The second list is for this row. Its size is at offset 7 plus the size of
// the first list, directly before the second list itself.
void DocumentParser::BeginRow(ByteRange data) {
  constexpr uint8_t kLengthBits = 0x7F;
  Table& table = storyState_.table;
  EndCell();
  out_.SendCode(TF_BEGIN_ROW, nullptr, ++table.rows <= table.headerRows ? FLTCELL_HEADER_ROW : 0u);
  table.column = 0;
  table.lines.clear();
  const ByteRange list = data.SliceAvailable(7 + (data.U8(3) & kLengthBits));
  if (list.Size() > 0) table.lines = ReadLines(list.SliceAvailable(1, list.U8(0) & kLengthBits));
}

// The data of a cell begins with:
//
//   0 flags    1 column    2 number of columns that it spans    3 number of rows that it spans
void DocumentParser::BeginCell(ByteRange data) {
  constexpr uint8_t kSpanBits = 0x3F;
  Table& table = storyState_.table;
  const uint8_t columns = data.U8(2), rows = data.U8(3);
  const size_t column = table.column;
  const int span = std::max(columns & kSpanBits, 1);
  table.column += !(columns & kCovered) && rows & kCovered ? 1 : span;
  if ((columns | rows) & kCovered) return;
  const tagTAVCELL cell = CellFormat(data.U8(0), column < table.lines.size() ? table.lines[column] : 0);
  const flt::CellAttributes word{.extraRows = static_cast<uint8_t>(std::max(rows - 1, 0)),
                                 .extraColumns = static_cast<uint8_t>(span - 1)};
  EndCell();
  out_.SendCode(TF_BEGIN_CELL, &cell, word.Pack());
  table.hasCell = true;
}

void DocumentParser::EndCell() {
  if (std::exchange(storyState_.table.hasCell, false)) SendChangedParagraphFormat();
  ResetCellFormat();
  BeginParagraph();
}

}  // namespace wp::v5
