// The part of `DocumentEncoder6` that writes borders, tables and boxes. Most of the bytes are the same in
// every document.
#include "filters/wordperfect/wp6/document_encoder.h"

namespace wp::v6 {
namespace {

// Writes each format in two halves: packets, which hold styles, names and picture data, and codes
// in the text, which refer to the packets by number. WriteTable first has BeginTable write the
// definition and the columns, then writes one code for each place of the grid, with data from
// MakeCellData, and the content of the cell after it. DefinePicture must have stored a picture in
// graphics_ before PlacePicture can use its name. A packet number of 0 in a list stands for no
// packet.
constexpr uint8_t kFullShade = 100;  // fourth byte of a color
constexpr int32_t kThinLine = 19;    // in twips
constexpr int32_t kDefaultCellMargin = 72;

// The width, converted from twips, is the only variable part and is written twice.
ByteWriter LinePacket(int32_t width) {
  ByteWriter packet;
  packet.U8s({0x00, 0x00, 0x19, 0x00, 0x04, 0x00, 0x00, 0x01, 0x00, 0x00, 0x11, 0x00, 0x00})
      .Length(ToUnits(width));
  return packet.U8s({0x01, 0x0B, 0x00, 0x00}).Length(ToUnits(width)).Zeros(5).U8(kFullShade).Zeros(2);
}

ByteWriter BorderPacket() {
  ByteWriter packet;
  packet.U8s({0x00, 0x00, 0x4F, 0x00, 0x2C, 0x00, 0x00, 0x00, 0x12, 0x00}).Append(EncodeAsWords("QX Border"));
  // ZerosUpTo pads to a fixed offset, so the fields after the name keep their places as long as
  // the name ends before offset 50.
  return packet.ZerosUpTo(50)
      .U8s({0x1F, 0x00, 0x00, 0x03})
      .ZerosUpTo(75)
      .U8(kFullShade)
      .ZerosUpTo(82)
      .U8(kFullShade);
}

ByteWriter FillPacket() {
  return ByteWriter().U8s({0x00, 0x00, 0x16, 0x00, 0x04, 0x00, 0x00, 0x00, 0xF7, 0xFF, 0x0E, 0x00, 0x00,
                           0x00, 0x00, 0x00, 0x64, 0xFF, 0xFF, 0xFF, 0x64, 0x00, 0x02, 0x00, 0x00, 0x00});
}

ByteWriter BoxPacket() {
  ByteWriter packet;
  packet.U8s({0x00, 0x00, 0x87, 0x00, 0x12, 0x00, 0x00, 0x00, 0x0C, 0x00}).Append(EncodeAsWords("QX Box"));
  packet.U8s({0x01, 0x00, 0x00, 0x10, 0x00, 0x00, 0x02, 0x00, 0x00, 0x00, 0x01, 0x02, 0x0D, 0x00,
              0x00, 0x01, 0x3C, 0x0F, 0x01, 0x3C, 0x0F, 0x3D, 0x00, 0x00, 0x03, 0x0A, 0x38});
  packet.Zeros(9).U8s({0x01, 0x00, 0x00, 0x00, 0x01, 0x00}).Zeros(12).U8(0x7F).Zeros(9);
  for (int i = 0; i < 5; ++i) packet.U8s({0x00, 0x00, 0xFF, 0xFF});
  return packet.U8s({0x07, 0x00, 0x00, 0x43, 0x02, 0xFF, 0xFF, 0x00, 0x00, 0x05, 0x00,
                     0x00, 0x02, 0x00, 0x00, 0x00, 0x05, 0x00, 0x00, 0x02, 0x00, 0x00,
                     0x00, 0x02, 0x00, 0x00, 0x00, 0x02, 0x00, 0x00, 0x00});
}

// Returns the data of a cell: an empty block, followed by records that mark a header row and contain the
// cell's spans, its fill and its missing lines.
ByteWriter CellRecords(const Grid& grid, const Grid::GridCell& place) {
  constexpr uint32_t kWhite = 0xFFFFFF;
  ByteWriter records;
  // The mark is written once for each row, at the place in its first column, and only if a cell
  // begins there.
  if (place.column == 0 && place.cell && place.cell->spans.flags & FLTCELL_HEADER_ROW)
    records.U8s({kRowRecord, kHeaderRow, 0, 0, kRowRecord});
  // A plain cell of one column and one row gets no spans record. Like the other records, this one
  // ends with the byte that it begins with.
  if (place.isCovered || place.columns > 1 || place.rows > 1)
    records.U8(kSpansRecord)
        .U8(place.columns | (place.isCovered ? kCovered : 0))
        .U8(place.rows)
        .U8(kSpansRecord);
  if (!place.isCovered) {
    if (const tagTAVSHADE* const shade = grid.GetShade(place))
      records.U8(kFillRecord)
          .Color(ToPlainColor(shade->color))
          .U8(kFullShade)
          .Color(kWhite)
          .U8(kFullShade)
          .U8(kFillRecord);
    const auto& [left, top, right, bottom] = place.lines;
    // The bits are left 1, right 2, top 4 and bottom 8, so a cell with lines only above and below
    // it gives 3. A cell with all four lines needs no record.
    if (const int missing = (left == 0) | (right == 0) << 1 | (top == 0) << 2 | (bottom == 0) << 3)
      records.U8(kMissingLinesRecord).U8(missing).U8(kMissingLinesRecord);
  }
  // The size counts itself but not the records' closing zero field separately: it is 2 without
  // records and 7 with records of 5 bytes.
  return ByteWriter().U16(2 + records.Size()).U16(0).Append(records);
}

// Returns the position of a table: at the left margin, unless the format specifies another position.
ByteWriter GetPosition(const std::optional<tagTAVTABLE>& format) {
  const uint32_t mask = format ? format->mask : 0;
  // An alignment from 1 to kTableInMiddle wins over an indent. Alignment 0 falls through, so that
  // an indent can still apply.
  if (mask & TAVTABLE_ALIGNMENT && format->alignment <= kTableInMiddle && format->alignment > 0)
    return ByteWriter().U8(format->alignment).U16(0);
  // This kind of position counts from the edge of the page, so the page margin is added to the
  // indent.
  if (mask & TAVTABLE_LEFTINDENT && format->leftIndent > 0)
    return ByteWriter().U8(kTableFromPageEdge).Length(ToUnits(format->leftIndent) + kPageMargin);
  return ByteWriter().Zeros(3);
}

}  // namespace

uint16_t DocumentEncoder6::BorderLinePID(int32_t width) {
  if (width <= 0) return 0;
  // The width serves as the name of the packet, so lines are told apart by their width alone.
  return GetPID(kLineStylePacket, kHasChildren, std::to_string(width), [&] { return LinePacket(width); });
}

void DocumentEncoder6::Border(ByteWriter& out, const tagTAVPARA& format) {
  constexpr uint32_t kWhite = 0xFFFFFF;
  const uint16_t style = GetPID(kBorderStylePacket, kHasChildren, "QX Border", BorderPacket);
  GetPID(kFillStylePacket, kHasChildren, "Fill", FillPacket);
  // The order left, right, top, bottom holds for the packet list and for the widths below.
  // MakeCellData uses another order.
  const int32_t widths[] = {format.leftBorder.width, format.rightBorder.width, format.topBorder.width,
                            format.bottomBorder.width};
  ByteWriter data = MakePacketList(0, {style, 0, BorderLinePID(widths[0]), BorderLinePID(widths[1]),
                                       BorderLinePID(widths[2]), BorderLinePID(widths[3])});
  data.U16(0x30).Zeros(14).U8s({0x20, 0x00, 0x00, 0xC0, 0x10, 0x00, 0x00, 0x92, 0x0F, 0x0F});
  for (const int32_t width : widths) data.Length(ToUnits(width));
  // The color of the left border is the only one written, whatever the other sides have.
  data.Color(ToPlainColor(format.leftBorder.color)).U8(kFullShade).U8s({0x0A, 0x00, 0x00, 0x80});
  data.Color(format.shade.pattern ? format.shade.color : kWhite).U8(kFullShade).Color(kWhite).U8(kFullShade);
  WriteWPCode(out, kParagraphGroup, kParagraphBorder, data);
}

void DocumentEncoder6::WriteTable(ByteWriter& out, const Grid& grid) {
  BeginTable(out, grid);
  for (const std::vector<Grid::GridCell>& row : grid.rows) {
    for (const Grid::GridCell& place : row) {
      // The code for a row also begins its first cell, so a row of three places gives kRow, kCell,
      // kCell. Covered places get a code too, but no content.
      WriteWPCode(out, kLineEndGroup, place.column == 0 ? kRow : kCell, MakeCellData(grid, place));
      if (place.cell) out.Append(place.cell->content);
    }
  }
  WriteWPCode(out, kLineEndGroup, kTableOff, ByteWriter().U8(0).U16(2).U16(0));
}

void DocumentEncoder6::BeginTable(ByteWriter& out, const Grid& grid) {
  // The packet contains its own number, so the number must be reserved before the content can be
  // written.
  const uint16_t id = ReservePacket(kTableIdPacket, 0);
  packets_.WritePacket(id, ByteWriter().U16(id));
  const auto hasLine = [](const Grid::GridCell& place) {
    return place.lines.left || place.lines.top || place.lines.right || place.lines.bottom;
  };
  // If no cell has a line on any side, the outer border gets no lines either.
  const bool hasLines =
      std::ranges::any_of(grid.rows, [&](const auto& row) { return std::ranges::any_of(row, hasLine); });
  ByteWriter border;
  border.U16(4);
  for (int side = 0; side < 4; ++side) border.U16(BorderLinePID(hasLines ? kThinLine : 0));
  border.U8s({0x29, 0x00, 0x04, 0x00, 0x00, 0x01, 0xFF, 0xFF, 0x21, 0x00, 0x0F}).Zeros(22);
  border.U8s({0x64, 0x00, 0x13, 0x00, 0x00, 0x00, 0x00, 0x64});
  // In the packet, the size before the name includes the two u16 fields in front of it: a name of
  // 16 bytes gives 20.
  const ByteWriter name = EncodeAsWords("Table  " + std::to_string(++tableCount_));
  ByteWriter definition = MakePacketList(
      kPaired, {id, AddPacket(kBorderStylePacket, 0, border), BorderLinePID(kThinLine),
                AddPacket(kTableNamePacket, 0, ByteWriter().U16(4 + name.Size()).U16(0).Append(name))});
  WriteWPCode(out, kCharacterGroup, kTableDefinition,
              definition.U16(0x10).U8(0).Append(GetPosition(grid.format)).Zeros(3).U8(kFullShade).Zeros(8));

  const bool hasGap = grid.format && grid.format->mask & TAVTABLE_GAP && grid.format->gap >= kThinLine;
  // The gap is in twips and is converted, while the default is already in units. A gap below 19
  // twips counts as none.
  const int32_t margin = hasGap ? ToUnits(grid.format->gap) : kDefaultCellMargin;
  for (const int32_t width : grid.widths)
    WriteWPCode(out, kCharacterGroup, kTableColumn,
                ByteWriter().U8(0).U16(0x11).U8(0).Length(width).Length(margin).Length(margin).Zeros(10));
  WriteWPCode(out, kCharacterGroup, kTableDefinitionEnd, ByteWriter().U8(kPaired).U16(0));
}

ByteWriter DocumentEncoder6::MakeCellData(const Grid& grid, const Grid::GridCell& cell) {
  if (cell.isCovered) return ByteWriter().U8(0).Append(CellRecords(grid, cell));
  const auto& [left, top, right, bottom] = cell.lines;
  const bool hasFill = grid.GetShade(cell);
  ByteWriter data;
  // The count must match the numbers that follow: four lines, and the fill if there is one. The
  // color of the fill is in the records of the cell.
  data.U8(kNamesPackets).U8(hasFill ? 5 : 4);
  for (const int32_t width : {top, left, bottom, right}) data.U16(BorderLinePID(width));
  if (hasFill) data.U16(GetPID(kFillStylePacket, kHasChildren, "Fill", FillPacket));
  return data.Append(CellRecords(grid, cell));
}

bool DocumentEncoder6::DefinePicture(const std::string& name, const Picture& picture) {
  // A name that is already known keeps its first picture, and no second packet is added.
  if (!graphics_.contains(name))
    graphics_[name] = {AddPacket(kGraphicDataPacket, 0, picture.bytes), picture.width, picture.height};
  return true;
}

void DocumentEncoder6::PlacePicture(ByteWriter& out, const std::string& name, const tagTAVXPICTURE& frame) {
  constexpr uint8_t kBoxStyleFlags = 9;
  const auto found = graphics_.find(name);
  if (found == graphics_.end()) return;
  const Graphic& graphic = found->second;
  const uint16_t style = GetPID(kBoxStylePacket, kBoxStyleFlags, "QX Box", BoxPacket);
  // The name is the number of the data packet, which ties this packet to one picture however often
  // it is placed.
  const uint16_t file = GetPID(kGraphicFilePacket, kHasChildren, std::to_string(graphic.packet), [&] {
    return ByteWriter().U16(1).U16(graphic.packet).U16(1).Append(EncodeAsWords(name));
  });
  ByteWriter data = MakePacketList(0, {style, file});
  data.U16(0x2F).Zeros(14).U8s({0x1F, 0x00, 0x1B, 0x00, 0x00, 0x60, 0x08, 0x00, 0x00, 0x0C});
  // A frame size of 0 means the picture's own size. Width and height are chosen separately, so
  // giving one doesn't scale the other.
  data.U8(0).Length(ToUnits(frame.width ? frame.width : graphic.width));
  data.U8(0).Length(ToUnits(frame.height ? frame.height : graphic.height));
  data.U8s(
      {0x0D, 0x00, 0x00, 0x60, 0x03, 0x08, 0x00, 0x00, 0xC0, 0x01, 0x01, 0xC8, 0x23, 0xD2, 0x2F, 0x00, 0x00});
  WriteWPCode(out, kBoxGroup, kCharacterBox, data);
}

}  // namespace wp::v6
