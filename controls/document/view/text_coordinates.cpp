/*
 * Maps positions in the text to pixels in the window, and points in the window back to positions.
 * Layouts measure from the left edge of the text area and the top of the record; window
 * coordinates add `TextLeft()` and the record's top. `GetShownLine` makes this conversion and also
 * applies the shift of frozen table headers, and the functions that return rectangles build on it.
 * `GetPointInfo` goes the other way and undoes the header shift before it looks up the character
 * and its zone.
 */
#include "controls/document/view/text_coordinates.h"

#include <cmath>

#include "controls/document/painting/text_line_painter.h"

namespace document {
namespace {

constexpr int32_t kCaretWidth = 1;

// A line at its position in the window, and the part of the window that isn't covered by frozen headers.
struct ShownLine {
  LineBox box;
  Box visibleArea;
};

ShownLine GetShownLine(DocumentViewModel& view, LineBox box, int64_t recordTop) {
  const Viewport& viewport = view.GetViewport();
  ShownLine shown{box, {0, 0, viewport.Size().width, viewport.Size().height}};
  shown.box.left += viewport.TextLeft();
  shown.box.top += recordTop;
  if (!box.table) return shown;
  const HeaderShift frozen = box.table->GetFrozenShift(viewport.GetViewInRecord(recordTop + box.tableTop));
  const HeaderShift own = box.table->GetCellShift(*box.cell, frozen);
  // The area that the frozen headers cover in the window. If the header box ends 20 pixels below
  // the top of a table that starts at -50, a shift of 50 puts the lower edge of the band at 20.
  const Box band =
      box.table->HeaderBox().MovedBy(viewport.TextLeft() + frozen.x, recordTop + box.tableTop + frozen.y);
  shown.box.left += own.x;
  shown.box.top += own.y;
  // A cell that doesn't move along with the headers can be covered by them, so its visible area
  // starts where the band ends. Header cells have the same shift as the band and keep the whole
  // area.
  if (frozen.x != own.x) shown.visibleArea.left = std::max<int64_t>(band.right, 0);
  if (frozen.y != own.y) shown.visibleArea.top = std::max<int64_t>(band.bottom, 0);
  return shown;
}

// Returns the top of a record in the window, or nothing if the record is out of view. Also returns the top of
// a record directly above the view. If that record ends with a table, the empty line after the table is
// displayed over the next record, and can therefore be in view.
std::optional<int64_t> FindRecordTop(DocumentViewModel& view, uint32_t record) {
  Viewport& viewport = view.GetViewport();
  if (record + 1 != viewport.TopRecord()) return viewport.FindTopOfRecord(record);
  RecordLayout& above = view.Records().GetLayout(record);
  // The record above ends where the top record starts. If the view begins 30 pixels into the top
  // record and the record above is 100 high, its top is at -130. This needs the full height, so an
  // incomplete layout gives no result.
  return above.IsComplete() ? std::optional(-viewport.DistanceIntoTopRecord() - above.Height())
                            : std::nullopt;
}

// Returns the line at a position in the text, or nothing if the position is out of view. Text that isn't laid
// out yet can't be in view.
std::optional<ShownLine> FindShownLine(DocumentViewModel& view, Position position) {
  const std::optional<int64_t> top = FindRecordTop(view, position.record);
  if (!top) return std::nullopt;
  RecordLayout& layout = view.Records().GetLayout(position.record);
  if (position.offset >= layout.LaidOutLength()) return std::nullopt;
  return GetShownLine(view, layout.FindLine(position.offset), *top);
}

Zone FindZoneInLine(const LineBox& line, const std::vector<PlacedCharacter>& characters, int64_t x, int64_t y,
                    int32_t margin, uint32_t& offset) {
  const bool isInLine = y >= line.top && y < line.Bottom();
  // The note zone reaches from the margin to the start of the line, including any indentation.
  // With a margin of 20 and a line that starts at 40, it covers -20 to 39. `offset` is only
  // changed for notes and for characters that are hit; otherwise the caller's value remains.
  if (isInLine && x < line.left && x >= std::min<int64_t>(line.left, 0) - margin && line.passage->Note()) {
    offset = line.passageStart;
    return Zone::kNote;
  }
  // Finds the first character whose right edge is beyond `x`. With right edges at 10 and 20, an
  // `x` of 10 gives the second character.
  const auto under =
      std::ranges::upper_bound(characters, static_cast<double>(x), {}, &PlacedCharacter::Right);
  const bool isAfterLine = under == characters.end();
  const bool isOnEnd = !isAfterLine && (under->character == kEndMark || under->character == kLineBreak);
  if (!isInLine) return line.table && (isAfterLine || isOnEnd) ? Zone::kAfterLine : Zone::kBlank;
  if (isAfterLine) return Zone::kAfterLine;
  // The pixel covers `x` to `x + 1`. If a character starts at 12.5, pixel 11 is still blank, but
  // pixel 12 touches the character.
  if (static_cast<double>(x + 1) <= under->x) return Zone::kBlank;
  offset = under->offset;
  // Checked before the link, so that the end of a line never counts as a link, even if its run has
  // one.
  if (isOnEnd) return Zone::kText;
  return under->run->link ? Zone::kLink : under->character == kObject ? Zone::kObject : Zone::kText;
}

}  // namespace

Position FindNearestPosition(DocumentViewModel& view, uint32_t record, const LineBox& line, int64_t x) {
  return {
      record,
      FindNearestCharacter(line.GetPlacedCharacters(view.GetTypesetter()), static_cast<double>(x)).offset};
}

PointInfo GetPointInfo(DocumentViewModel& view, int64_t windowX, int64_t windowY) {
  Viewport& viewport = view.GetViewport();
  const ZSIZE size = viewport.Size();
  // Limits the point to the window. The lower limit is applied last, so a window without height
  // gives 0 instead of -1.
  const int64_t insideY = std::max<int64_t>(std::min<int64_t>(windowY, size.height - 1), 0);
  const Viewport::Visible record = viewport.FindRecordAt(insideY);
  int64_t x = std::max<int64_t>(std::min<int64_t>(windowX, size.width - 1), 0) - viewport.TextLeft();
  int64_t y = insideY - record.top;

  RecordLayout& layout = view.Records().GetLayout(record.index);
  LineBox line = layout.FindLineAt(x, y);
  std::optional<Zone> band;
  int64_t textTop = 0;
  // The first lookup only serves to find the table. Where frozen headers cover the point, the
  // shift is subtracted to get the place of the headers in the layout, and the line is looked up
  // again. If the shift is 50 and the headers end at 70, a `y` of 60 becomes 10. Where both kinds
  // of headers overlap, the rows determine the zone.
  if (line.table) {
    const HeaderShift shift =
        line.table->GetFrozenShift(viewport.GetViewInRecord(record.top + line.tableTop));
    const Box headers = line.table->HeaderBox().MovedBy(shift.x, line.tableTop + shift.y);
    if (shift.x && x < headers.right) x -= shift.x, band = Zone::kFrozenColumns;
    if (shift.y && y < headers.bottom) {
      y -= shift.y;
      band = Zone::kFrozenRows;
      textTop = record.top + headers.bottom;
    }
    line = layout.FindLineAt(x, y);
  }
  const std::vector<PlacedCharacter> characters = line.GetPlacedCharacters(view.GetTypesetter());
  const Position nearest{record.index, FindNearestCharacter(characters, static_cast<double>(x)).offset};
  PointInfo info{.nearest = nearest, .character = nearest, .textTop = textTop};
  info.zone = band ? *band : FindZoneInLine(line, characters, x, y, viewport.Margin(), info.character.offset);
  // These tests use the original point, because the limited one is inside the window. Later tests
  // take precedence, so a point above and to the left of the window is reported as left of it.
  if (windowY >= size.height) info.zone = Zone::kBelowView;
  if (windowX >= size.width) info.zone = Zone::kRightOfView;
  if (windowY < 0) info.zone = Zone::kAboveView;
  if (windowX < 0) info.zone = Zone::kLeftOfView;
  return info;
}

std::optional<ZRECT> GetCaretRect(DocumentViewModel& view, Position position) {
  const std::optional<ShownLine> shown = FindShownLine(view, position);
  if (!shown) return std::nullopt;
  const LineBox& box = shown->box;
  int64_t x = std::llround(GetCaretX(box.GetPlacedCharacters(view.GetTypesetter()), position.offset));
  // Keeps the caret inside the cell if the text extends beyond it. With a left edge of 104, a gap
  // of 4 and a cell width of 100, the caret is at 199 at most.
  if (box.table) x = std::min(x, box.left - box.table->gap + box.CellBox().Width() - kCaretWidth);
  // A caret exactly at the right edge would be just out of view, so it is moved inside by its
  // width.
  if (x == shown->visibleArea.right) x -= kCaretWidth;
  const Box caret{x, box.top + box.line->above, x + kCaretWidth, box.Bottom() - box.line->below};
  const ZRECT rect = caret.ToRect().Intersected(shown->visibleArea.ToRect());
  return rect.IsEmpty() ? std::nullopt : std::optional(rect);
}

ZRECT GetRangeBounds(DocumentViewModel& view, Position from, Position to) {
  LoadedRecords& records = view.Records();
  const std::vector<Viewport::Visible> visible = view.GetViewport().VisibleRecords();
  const Position first{visible.front().index},
      last = records.ClampPosition({visible.back().index, DOCUMENT_END});
  if (to < from) std::swap(from, to);
  // Limits both ends to the visible records. This also keeps the index into `visible` below within
  // range, which relies on these records being consecutive.
  to = records.ClampPosition(std::clamp(to, first, last));
  Position at = records.ClampPosition(std::clamp(from, first, last));
  std::optional<Box> bounds;
  // Runs at least once, so `bounds` is set even if both positions are equal.
  do {
    RecordLayout& layout = records.GetLayout(at.record);
    const LineBox line =
        GetShownLine(view, layout.FindLine(at.offset), visible[at.record - first.record].top).box;
    const std::vector<PlacedCharacter> characters = line.GetPlacedCharacters(view.GetTypesetter());
    const bool endsHere = to <= Position{at.record, line.End()};
    const double right = endsHere ? GetCaretX(characters, to.offset) : characters.back().Right();
    const bool endsInMark =
        characters.back().character == kEndMark || characters.back().character == kLineBreak;
    // Leaves out the end mark or line break, so that the rectangle ends at the text itself.
    const Box box{std::llround(GetCaretX(characters, at.offset)), line.top,
                  std::llround(endsInMark ? std::min(right, characters.back().x) : right), line.Bottom()};
    bounds = !bounds ? box
                     : Box{std::min(bounds->left, box.left), std::min(bounds->top, box.top),
                           std::max(bounds->right, box.right), std::max(bounds->bottom, box.bottom)};
    // Continues with the next line or, after the last line, at the start of the next record.
    at = line.End() < layout.Text().Length() ? Position{at.record, line.End()} : Position{at.record + 1};
  } while (at < to);
  return Box{bounds->left, std::max<int64_t>(bounds->top, 0), bounds->right,
             std::max<int64_t>(bounds->bottom, 0)}
      .ToRect();
}

std::optional<ObjectRects> GetObjectRects(DocumentViewModel& view, Position position) {
  const std::optional<ShownLine> shown = FindShownLine(view, position);
  if (!shown) return std::nullopt;
  Typesetter& typesetter = view.GetTypesetter();
  for (const PlacedCharacter& placed : shown->box.GetPlacedCharacters(typesetter)) {
    // The line can contain several objects, so the offset must match too. If the position holds an
    // ordinary character, the loop ends without a result.
    if (placed.offset != position.offset || placed.character != kObject) continue;
    const ZRECT frame = GetObjectFrame(typesetter, shown->box, placed).ToRect();
    const ObjectBox box = typesetter.GetObjectBox(placed.run->object, shown->box.passage->MaxPictureSize());
    return ObjectRects{frame, box.picture.Moved(frame.left, frame.top), box.twips};
  }
  return std::nullopt;
}

}  // namespace document
