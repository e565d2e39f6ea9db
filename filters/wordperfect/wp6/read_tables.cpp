// The part of Document that takes tables.
#include "filters/wordperfect/wp6/document.h"

namespace wp::v6 {
namespace {

constexpr uint32_t kOuterBorders =
    TAVTABLE_LEFTBORDER | TAVTABLE_TOPBORDER | TAVTABLE_RIGHTBORDER | TAVTABLE_BOTTOMBORDER;
constexpr uint32_t kInnerBorders = TAVTABLE_ROWBORDER | TAVTABLE_COLUMNBORDER;
constexpr uint32_t kCellBorders =
    TAVCELL_LEFTBORDER | TAVCELL_TOPBORDER | TAVCELL_RIGHTBORDER | TAVCELL_BOTTOMBORDER;

constexpr tagTAVBORDER kUsualLine{.space = 2, .width = 20};
// This is bit 2 of the record of missing lines, which is also the index of the top border in
// `sides`.
constexpr uint8_t kNoTopLine = 0x04;

enum CellRecord : uint8_t {
  kRowRecord = 0x80,
  kFormulaRecord = 0x81,
  kAttributesRecord = 0x84,
  kFillRecord = 0x86,
  kLineColorRecord = 0x87,
  kMissingLinesRecord = 0x8B,
};

// 0 for a record that is not known.
size_t RecordSize(Stretch records) {
  constexpr uint8_t kSizes[] = {5, 0, 4, 4, 9, 4, 10, 6, 6, 11, 0, 3, 3, 1};  // from kRowRecord on
  const uint8_t kind = records.U8(0);
  // This record stores its own size after the type byte, so its 0 in the table isn't used. For the
  // others the type selects the entry: 0x84 is the fifth one, 9 bytes.
  if (kind == kFormulaRecord) return records.U16(1);
  return kind >= kRowRecord && kind < kRowRecord + std::size(kSizes) ? kSizes[kind - kRowRecord] : 0;
}

void SetPosition(Stretch data, tagTAVTABLE& table) {
  enum { kAtLeft = 0, kInMiddle = 2, kFull = 3, kFromLeftEdge = 4 };
  const uint8_t position = data.U8(1);
  // The distance from the edge is read only for this position. The others set an alignment
  // instead, where 0 and 2 are kept and 3 becomes 1.
  if (position == kFromLeftEdge) {
    table.mask |= TAVTABLE_LEFTINDENT;
    table.leftIndent = data.U16(2);
  } else if (position == kAtLeft || position == kInMiddle || position == kFull) {
    table.mask |= TAVTABLE_ALIGNMENT;
    table.alignment = position == kFull ? 1 : position;
  }
}

}  // namespace

// Its packets: the table's ID, its border, the line of its cells, its name, its fill.
//   0 flags    1 position    2 u16 distance from the edge    4 colour of the lines
void Document::ParseTableDefinition(const Group& group) {
  // A number without a packet is silently treated as "not specified". A packet of another type is
  // treated the same way, but a message is logged.
  const auto packet = [&](size_t index, PacketType type) {
    const Packet named = parser_.GetPacket(group.PacketNumber(index));
    if (named.type != type && named.type != kNoPacket) filter_.FltLogMessage(2059);
    return named.type == type ? std::optional(named) : std::nullopt;
  };
  // The definition is collected here, apart from `own_.table`, until `EndTableDefinition` moves it
  // there. A definition that was begun earlier and not ended is replaced.
  tagTAVTABLE& table = own_.definedTable.emplace(flt::NewRecord<tagTAVTABLE>());
  const std::optional<Packet> border = packet(1, kBorderStylePacket), line = packet(2, kLineStylePacket);
  // The result isn't used. The call only logs a message if the packet has an unexpected type.
  packet(4, kFillStylePacket);
  tagTAVBORDER outer = border ? PlainLineOf(*border) : tagTAVBORDER{};
  // If only one of the two styles exists, it serves for both the outer and the inner lines.
  tagTAVBORDER inner = line ? ProcessBorderLineStyle(*line, ColorOf::kFirstLine) : outer;
  if (line && !border) outer = inner;
  // WordPerfect names neither where it draws its usual line around each cell.
  if (!line && !border && group.PacketCount() > 0) inner = kUsualLine;
  // The colour in the group replaces the colours that came from the styles.
  outer.color = inner.color = group.data.Color(4);
  // The mask is assigned here, so `SetPosition`, which adds its own bits, has to come later.
  table.mask = kOuterBorders | kInnerBorders;
  table.leftBorder = table.topBorder = table.rightBorder = table.bottomBorder = outer;
  table.rowBorder = table.columnBorder = inner;
  SetPosition(group.data, table);
}

void Document::ParseTableColumnInfo(const Group& group) {
  // Columns outside a definition are ignored, and so are those beyond the maximum, because
  // `columnCount` is also the index of the next width to be stored.
  if (!own_.definedTable || own_.definedTable->columnCount == TAVTABLE_MAX_COLUMNS) return;
  const int32_t width = ToTwips(group.data.U16(1));
  tagTAVTABLE& table = *own_.definedTable;
  table.mask |= TAVTABLE_COLUMNS;
  table.columnWidths[table.columnCount++] = width;
}

void Document::EndTableDefinition() {
  // The previous table is ended before `own_.table` is overwritten with the new one.
  EndTable();
  // The exchange also clears the definition, so it can't be used for a second table. `own_.table`
  // has to remain afterwards, because `ReadCell` takes the default borders from it. A defined
  // table has border bits in its mask, so a mask of 0 means that there is no definition to pass
  // on.
  own_.table = std::exchange(own_.definedTable, std::nullopt).value_or(flt::NewRecord<tagTAVTABLE>());
  BeginTable(own_.table.mask ? &own_.table : nullptr, own_.table.columnCount);
}

// The code is that of its first cell as well.
void Document::BeginRow(const Group* group) {
  // The cell is read before the row is sent, because the flag for a header row is found among the
  // records of the cell.
  const Cell cell = ReadCell(group);
  out_.Send(TF_BEGIN_ROW, nullptr, cell.word.flags);
  BeginCell(cell);
}

void Document::BeginCell(const Cell& cell) {
  // A covered cell sends nothing and leaves the state of the story and the line unchanged.
  if (cell.isCovered) return;
  out_.Send(TF_BEGIN_CELL, &cell.format, cell.word.Pack());
  story_.cellCharacters = cell.characters;
  story_.cellParagraph = cell.paragraph;
  own_.line = {};
  ForgetParagraph();
  UpdateParagraph();
  SendCharacters();
}

Document::Cell Document::ReadCell(const Group* group) {
  Cell cell{.format = flt::NewRecord<tagTAVCELL>()};
  // The cell starts with the inner lines of the table, and its records then recolour or remove
  // them. Without a group, these defaults are the result.
  cell.format.mask = kCellBorders;
  cell.format.leftBorder = cell.format.rightBorder = own_.table.columnBorder;
  cell.format.topBorder = cell.format.bottomBorder = own_.table.rowBorder;
  if (group) Attempt(group->bytes, [&] { GetCellEmbeddedInfo(*group, cell); });
  return cell;
}

// The records follow a block that is counted by its first word.
void Document::GetCellEmbeddedInfo(const Group& group, Cell& cell) {
  constexpr uint8_t kHeaderRow = 0x04;
  const Stretch data = group.LastingData();
  if (data.Size() == 0) return;
  // The first word doesn't count itself, so with a value of 6 the records begin at offset 8. The
  // loop ends at an unknown record, because without its size the next one can't be found. A size
  // of 0 in a formula record ends it too, which prevents an endless loop.
  for (Stretch records = data.From(2 + data.U16(0)); records.Size() > 0 && RecordSize(records) > 0;) {
    const Stretch record = records.Part(0, RecordSize(records));
    records = records.From(record.Size());
    tagTAVCELL& format = cell.format;
    switch (record.U8(0)) {
      case kRowRecord:
        if (record.U8(1) & kHeaderRow) cell.word.flags = FLTCELL_HEADER_ROW;
        break;
      case kAttributesRecord:
        ReadCellAttributes(record, cell);
        break;
      case kSpansRecord:
        cell.isCovered = (record.U8(1) | record.U8(2)) & kCovered;
        // The output counts only the additional columns and rows: a span of 3 becomes 2, while 0
        // and 1 both become 0.
        cell.word.furtherColumns = static_cast<uint8_t>(std::max(record.U8(1) - 1, 0));
        cell.word.furtherRows = static_cast<uint8_t>(std::max(record.U8(2) - 1, 0));
        break;
      case kFillRecord:
        format.mask |= TAVCELL_SHADE;
        format.shade = {1, record.Color(1), record.Color(5)};
        break;
      case kLineColorRecord:
        for (tagTAVBORDER* side :
             {&format.leftBorder, &format.topBorder, &format.rightBorder, &format.bottomBorder})
          side->color = record.Color(1);
        break;
      case kMissingLinesRecord: {
        // The order follows the bits of the record and differs from the order used for the colours
        // above. With 0x05, the left and top lines are removed, and the test after the loop
        // removes the bottom line as well.
        tagTAVBORDER* const sides[] = {&format.leftBorder, &format.rightBorder, &format.topBorder,
                                       &format.bottomBorder};
        for (size_t bit = 0; bit < std::size(sides); ++bit)
          if (record.U8(1) >> bit & 1) *sides[bit] = {};
        // The line between two rows is the upper side of the lower one. Rows without lines leave out only
        // that.
        if (record.U8(1) & kNoTopLine) format.bottomBorder = {};
      }
    }
  }
}

//   1 flags    2 justification    3 vertical alignment    4 u32 a bit for each attribute
void Document::ReadCellAttributes(Stretch record, Cell& cell) {
  constexpr uint8_t kHasAttributes = 1, kHasAlignment = 2, kAllLinesJustified = 4, kDecimal = 5;
  constexpr uint32_t kRed = 0x0000FF;
  // Indexed by the low two bits of the record: 1 becomes 2, 2 becomes 1, and 3 is treated like 1.
  constexpr uint32_t kVerticalAlignments[] = {0, 2, 1, 2};
  if (record.U8(1) & kHasAttributes) {
    const auto has = [bits = record.U32(4)](int attribute) { return bits >> attribute & 1; };
    Attributes attributes(Version::k6, story_.attributes.Format().fontSize);
    // Finds the first size attribute that is set, so that the loop below switches on at most one
    // of them. If none is set, `size` ends just after `kFine`, and only the attributes beyond the
    // sizes are considered.
    int size = kExtraLarge;
    while (size <= kFine && !has(size)) ++size;
    for (int attribute = 0; attribute < kAttributeCount; ++attribute) {
      if (has(attribute) && (attribute == size || attribute > kFine))
        attributes.Switch(attribute == kDoubleUnderline ? kUnderline : static_cast<Attribute>(attribute),
                          true);
    }
    if (has(kRedline)) attributes.SetColor(kRed);
    cell.characters = attributes.Format();
  }
  if (record.U8(1) & kHasAlignment) {
    const uint8_t justification = record.U8(2) & 7;
    // Higher values leave the paragraph alignment unset, and the decimal one also logs a message.
    // The vertical alignment is applied in either case.
    if (justification <= kAllLinesJustified)
      cell.paragraph.setAlign(kJustifications[justification % kAllLinesJustified]);
    if (justification == kDecimal) filter_.FltLogMessage(2060);
    cell.format.mask |= TAVCELL_ALIGNMENT;
    cell.format.alignment = kVerticalAlignments[record.U8(3) & 3];
  }
}

}  // namespace wp::v6
