// The part of `DocumentParser` that processes tables.
#include <utility>

#include "filters/wordperfect/wordperfect.enu.h"
#include "filters/wordperfect/wp6/document_parser.h"

namespace wp::v6 {
namespace {

constexpr uint32_t kOuterBorders =
    TAVTABLE_LEFTBORDER | TAVTABLE_TOPBORDER | TAVTABLE_RIGHTBORDER | TAVTABLE_BOTTOMBORDER;
constexpr uint32_t kInnerBorders = TAVTABLE_ROWBORDER | TAVTABLE_COLUMNBORDER;

struct CellSide {
  uint32_t bit;
  tagTAVBORDER tagTAVCELL::*line;
};
constexpr CellSide kLeftSide{TAVCELL_LEFTBORDER, &tagTAVCELL::leftBorder},
    kTopSide{TAVCELL_TOPBORDER, &tagTAVCELL::topBorder},
    kRightSide{TAVCELL_RIGHTBORDER, &tagTAVCELL::rightBorder},
    kBottomSide{TAVCELL_BOTTOMBORDER, &tagTAVCELL::bottomBorder};

constexpr tagTAVBORDER kUsualLine{.space = 2, .width = 20};

// Returns the size of the record at the start, or 0 if its kind is unknown.
size_t RecordSize(ByteRange records) {
  constexpr uint8_t kSizes[] = {5, 0, 4, 4, 9, 4, 10, 6, 6, 11, 0, 3, 3, 1};  // from kRowRecord on
  const uint8_t kind = records.U8(0);
  if (kind == kFormulaRecord) return records.U16(1);
  return kind >= kRowRecord && kind < kRowRecord + std::size(kSizes) ? kSizes[kind - kRowRecord] : 0;
}

// Returns the shade for a fill that mixes two colors. `shade` is the shade that the same fill would have if
// it mixed black and white.
tagTAVSHADE Colored(uint32_t shade, uint32_t first, uint32_t second) {
  const int share = shade & 0xFF;
  uint32_t color = 0;
  for (int bit = 0; bit < 24; bit += 8) {
    const int from = first >> bit & 0xFF, to = second >> bit & 0xFF;
    color |= static_cast<uint32_t>(from + (to - from) * share / 0xFF) << bit;
  }
  return {1, color, second};
}

void SetPosition(ByteRange data, tagTAVTABLE& table) {
  const uint8_t position = data.U8(1);
  if (position == kTableFromPageEdge) {
    table.mask |= TAVTABLE_LEFTINDENT;
    table.leftIndent = ToTwips(std::max(data.U16(2) - kPageMargin, 0));
  } else if (position <= kTableFull) {
    table.mask |= TAVTABLE_ALIGNMENT;
    table.alignment = position == kTableFull ? 0 : position;
  }
}

}  // namespace

// The packets of the group are: the table's ID, its border, the line around its cells, its name, its fill.
// The data contains:
//
//   0 flags    1 position    2 u16 distance from the edge of the page    4 color of the lines
void DocumentParser::ParseTableDefinition(const Group& group) {
  const auto packet = [&](size_t index, PacketType type) {
    const Packet named = parser_.GetPacket(group.GetPacketNumber(index));
    if (named.type != type && named.type != kNoPacket) filter_.FltLogMessage(msg::kDamagedTable);
    return named.type == type ? std::optional(named) : std::nullopt;
  };
  tagTAVTABLE& table = storyState_.definedTable.emplace(flt::NewRecord<tagTAVTABLE>());
  const std::optional<Packet> border = packet(1, kBorderStylePacket), line = packet(2, kLineStylePacket);
  const std::optional<Packet> fill = packet(4, kFillStylePacket);
  tagTAVBORDER outer = border ? GetOwnLine(*border) : tagTAVBORDER{};
  tagTAVBORDER inner = line ? ProcessBorderLineStyle(*line, ColorOf::kFirstLine) : outer;
  if (line && !border) outer = inner;
  // If the table specifies neither a border nor a line, WordPerfect draws its default line around each cell.
  if (!line && !border && group.PacketCount() > 0) inner = kUsualLine;
  outer.color = inner.color = group.data.Color(4);
  storyState_.cellLine = inner;
  table.mask = kOuterBorders | kInnerBorders;
  table.leftBorder = table.topBorder = table.rightBorder = table.bottomBorder = outer.width ? outer : inner;
  if (fill) {
    table.mask |= TAVTABLE_SHADE;
    table.shade = ProcessBorderFillStyle(*fill);
  }
  SetPosition(group.data, table);
}

void DocumentParser::ParseTableColumnInfo(const Group& group) {
  if (!storyState_.definedTable || storyState_.definedTable->columnCount == TAVTABLE_MAX_COLUMNS) return;
  const int32_t width = ToTwips(group.data.U16(1));
  tagTAVTABLE& table = *storyState_.definedTable;
  table.mask |= TAVTABLE_COLUMNS;
  table.columnWidths[table.columnCount++] = width;
}

void DocumentParser::EndTableDefinition() {
  EndTable();
  const auto table =
      std::exchange(storyState_.definedTable, std::nullopt).value_or(flt::NewRecord<tagTAVTABLE>());
  BeginTable(table.mask ? &table : nullptr, table.columnCount);
  storyState_.row = storyState_.column = 0;
}

// Begins a row and its first cell, because a single code begins both.
void DocumentParser::BeginRow(const Group* group) {
  storyState_.column = 0;
  const Cell cell = ReadCell(group);
  ++storyState_.row;
  out_.SendCode(TF_BEGIN_ROW, nullptr, cell.attributes.flags);
  BeginCell(cell);
}

void DocumentParser::BeginCell(const Cell& cell) {
  storyState_.column += 1 + cell.attributes.extraColumns;
  if (cell.isCovered) return;
  out_.SendCode(TF_BEGIN_CELL, &cell.format, cell.attributes.Pack());
  story_.cellCharacters = cell.characters;
  story_.cellParagraph = cell.paragraph;
  storyState_.line = {};
  ResetCellFormat();
  SendChangedParagraphFormat();
  SendCharacterFormat();
}

// A line between two cells is defined by the right or lower cell. All other lines are defined by the table.
DocumentParser::Cell DocumentParser::ReadCell(const Group* group) {
  Cell cell{.format = flt::NewRecord<tagTAVCELL>()};
  tagTAVCELL& format = cell.format;
  format.leftBorder = format.topBorder = format.rightBorder = format.bottomBorder = storyState_.cellLine;
  if (storyState_.column > 0) format.mask |= kLeftSide.bit;
  if (storyState_.row > 0) format.mask |= kTopSide.bit;
  if (group) {
    ReadOrReportDamage(group->bytes, [&] {
      ReadCellLines(*group, format);
      GetCellEmbeddedInfo(*group, cell);
    });
  }
  return cell;
}

// Reads the packets to which the code of a cell refers: the lines that differ from the table's, and the fill.
void DocumentParser::ReadCellLines(const Group& group, tagTAVCELL& format) {
  constexpr CellSide kSides[] = {kTopSide, kLeftSide, kBottomSide, kRightSide};
  for (size_t i = 0; i < std::size(kSides); ++i) {
    const Packet line = parser_.GetPacket(group.GetPacketNumber(i));
    if (line.type != kLineStylePacket) continue;
    format.mask |= kSides[i].bit;
    format.*kSides[i].line = ProcessBorderLineStyle(line, ColorOf::kFirstLine);
  }
  const Packet fill = parser_.GetPacket(group.GetPacketNumber(std::size(kSides)));
  if (fill.type != kFillStylePacket) return;
  format.mask |= TAVCELL_SHADE;
  format.shade = ProcessBorderFillStyle(fill);
}

// Reads the records of a cell. They are preceded by a block, whose size is in its first 16-bit word.
void DocumentParser::GetCellEmbeddedInfo(const Group& group, Cell& cell) {
  const ByteRange data = group.GetPermanentData();
  if (data.Size() == 0) return;
  for (ByteRange records = data.SliceFrom(2 + data.U16(0)); records.Size() > 0 && RecordSize(records) > 0;) {
    const ByteRange record = records.Slice(0, RecordSize(records));
    records = records.SliceFrom(record.Size());
    tagTAVCELL& format = cell.format;
    switch (record.U8(0)) {
      case kRowRecord:
        if (record.U8(1) & kHeaderRow) cell.attributes.flags = FLTCELL_HEADER_ROW;
        break;
      case kAttributesRecord:
        ReadCellAttributes(record, cell);
        break;
      case kSpansRecord:
        cell.isCovered = (record.U8(1) | record.U8(2)) & kCovered;
        cell.attributes.extraColumns = static_cast<uint8_t>(std::max((record.U8(1) & ~kCovered) - 1, 0));
        cell.attributes.extraRows = static_cast<uint8_t>(std::max((record.U8(2) & ~kCovered) - 1, 0));
        break;
      case kFillRecord:
        format.shade =
            Colored(format.mask & TAVCELL_SHADE ? format.shade.color : 0, record.Color(1), record.Color(5));
        format.mask |= TAVCELL_SHADE;
        break;
      case kLineColorRecord:
        for (const auto& [bit, line] : {kLeftSide, kTopSide, kRightSide, kBottomSide}) {
          format.mask |= bit;
          (format.*line).color = record.Color(1);
        }
        break;
      case kMissingLinesRecord:
        for (size_t bit = 0; const auto& [mask, line] : {kLeftSide, kRightSide, kTopSide, kBottomSide}) {
          if (!(record.U8(1) >> bit++ & 1)) continue;
          format.mask |= mask;
          format.*line = {};
        }
    }
  }
}

// Reads the attributes and the alignment of a cell. The record contains:
//
//   1 flags    2 justification    3 vertical alignment    4 u32 with a bit for each attribute
void DocumentParser::ReadCellAttributes(ByteRange record, Cell& cell) {
  constexpr uint8_t kHasAttributes = 1, kHasAlignment = 2, kAllLinesJustified = 4, kDecimal = 5;
  constexpr uint32_t kRed = 0x0000FF;
  constexpr uint32_t kVerticalAlignments[] = {0, 2, 1, 2};
  if (record.U8(1) & kHasAttributes) {
    const auto has = [bits = record.U32(4)](int attribute) { return bits >> attribute & 1; };
    CharacterAttributes attributes(Version::k6, story_.attributes.GetFormat().fontSize);
    int size = kExtraLarge;
    while (size <= kFine && !has(size)) ++size;
    for (int attribute = 0; attribute < kAttributeCount; ++attribute) {
      if (has(attribute) && (attribute == size || attribute > kFine))
        attributes.Switch(attribute == kDoubleUnderline ? kUnderline : static_cast<Attribute>(attribute),
                          true);
    }
    if (has(kRedline)) attributes.SetTextColor(kRed);
    cell.characters = attributes.GetFormat();
  }
  if (record.U8(1) & kHasAlignment) {
    const uint8_t justification = record.U8(2) & 7;
    if (justification <= kAllLinesJustified)
      cell.paragraph.setAlign(kJustifications[justification % kAllLinesJustified]);
    if (justification == kDecimal) filter_.FltLogMessage(msg::kDecimalColumn);
    cell.format.mask |= TAVCELL_ALIGNMENT;
    cell.format.alignment = kVerticalAlignments[record.U8(3) & 3];
  }
}

}  // namespace wp::v6
