/*
 * Paints the blocks of a record, and marks in the margin on the screen. Lines of text aren't
 * painted at once but collected, so that the backgrounds of all of them come before the text, and
 * the selection comes last. A table interrupts this: the lines before it are painted first, and
 * then the table region by region, each with its own clipping. Positions in the layout become
 * positions on the surface by adding the placement, and in tables also the shift of frozen
 * headers.
 */
#include "controls/document/painting/record_painter.h"

#include "controls/document/painting/formatting_marks.h"
#include "controls/document/painting/text_line_painter.h"
#include "platform/desk/drawing.h"

namespace document {
namespace {

// Accents and double underlines can extend beyond their lines by up to this number of device units.
constexpr int64_t kOverhang = 4;
constexpr int64_t kTagBarWidth = 3;
constexpr ZCOLOR kTagBarColor = desk::Rgb(255, 0, 0);
constexpr ZCOLOR kGridColor = desk::Rgb(0x80, 0x80, 0x80);

// Keeps references to the arguments of `PaintRecord` or `PaintBlock`, so it must not outlive the
// call. Only `lines_` changes while it paints.
class RecordPainter {
 public:
  RecordPainter(const PaintOptions& options, RecordLayout& record, const RecordPlacement& placement,
                const SelectedPart& selected)
      : options_(options), record_(record), placement_(placement), selected_(selected) {}

  void Paint(std::span<const LayoutBlock> blocks) {
    for (const LayoutBlock& block : blocks) {
      if (block.table) {
        // `PaintTable` collects the lines of its cells in the same list and paints them with the
        // clipping of a region. Lines that were still waiting here would be cut off by it.
        PaintLines();
        if (!block.table->isHidden) PaintTable(block);
      } else {
        AddLines({.passage = block.passage.get(),
                  .passageStart = block.start,
                  .left = placement_.left + block.left,
                  .top = placement_.top + block.top});
      }
      // Also runs for hidden tables, which therefore keep their marks in the margin.
      if (options_.isOnScreen) PaintMargin(block);
    }
    PaintLines();
  }

 private:
  // The outer borders of a table are painted last, so that the inner borders don't cut into them.
  enum class BorderPosition { kInner, kOuter };

  // Rows and columns of a table that move together when the user scrolls.
  struct Region {
    CellRange cells;
    // Differs from the normal position of the table only in the direction in which the region is
    // frozen.
    int64_t dx, dy;  // offset from the coordinates of the table to those of the surface
    Box clip;
  };

  // Adds the lines of a passage that must be painted. `box.top` is the top of the passage.
  void AddLines(LineBox box) {
    // Saved here because the loop overwrites `box.top` with the top of each line.
    const int64_t top = box.top;
    const Line* const end = box.passage->lines.data() + box.passage->lines.size();
    for (box.line = &box.passage->FindLineAt(options_.area.top - kOverhang - top); box.line != end;
         ++box.line) {
      box.top = top + box.line->top;
      // Lines are ordered from top to bottom, so all further lines are below the area too.
      if (box.top >= options_.area.bottom + kOverhang) break;
      if (options_.shouldPaintLine && !options_.shouldPaintLine(box)) continue;
      if (box.Bottom() > options_.area.top - kOverhang)
        lines_.emplace_back(options_, record_, box, selected_.hit);
    }
  }

  // Paints the collected lines in separate passes and empties the list. If each line were
  // completed in turn, its background could cover the parts of the previous line's characters that
  // extend beyond that line.
  void PaintLines() {
    for (const TextLinePainter& line : lines_) line.PaintBackground();
    for (const TextLinePainter& line : lines_) line.PaintText();
    // Selected cells are highlighted as whole boxes in `PaintRegion` instead.
    if (!selected_.cells && selected_.from < selected_.to) {
      for (const TextLinePainter& line : lines_) line.PaintSelection(selected_.from, selected_.to);
    }
    lines_.clear();
  }

  // Frozen headers divide a table into four regions. The body is painted first, and then the headers on top
  // of it.
  void PaintTable(const LayoutBlock& block) {
    const TableLayout& layout = *block.table;
    const Table& table = *layout.table;
    const HeaderShift shift = layout.GetFrozenShift(placement_.view.MovedBy(0, -block.top));
    // Headers that aren't shifted are at their normal place and are painted as part of the body.
    // If 2 of 10 rows are headers and only `shift.y` isn't 0, the body has rows 2 to 9, the header
    // region has rows 0 and 1, and both have all columns.
    const uint32_t rows = shift.y ? table.HeaderRows() : 0, columns = shift.x ? table.HeaderColumns() : 0;
    const int64_t left = placement_.left, top = placement_.top + block.top;
    const Box band = layout.HeaderBox().MovedBy(left + shift.x, top + shift.y);
    const ZRECT& area = options_.area;
    // The order is body, header columns, header rows, and finally the corner that belongs to both.
    for (const bool inRows : {false, true}) {
      for (const bool inColumns : {false, true}) {
        if ((inRows && !rows) || (inColumns && !columns)) continue;
        const CellRange cells{inRows ? 0 : rows, inColumns ? 0 : columns, inRows ? rows : table.Rows(),
                              inColumns ? columns : table.Columns()};
        // The body begins where the frozen band ends. Without this, text that was scrolled under a
        // header without shading would show through it.
        const Box clip{columns && !inColumns ? band.right : area.left,
                       rows && !inRows ? band.bottom : area.top, inColumns ? band.right : area.right,
                       inRows ? band.bottom : area.bottom};
        // Frozen rows still scroll horizontally with the body, and frozen columns vertically, so
        // each direction gets its shift separately.
        PaintRegion(block, {cells, left + (inColumns ? shift.x : 0), top + (inRows ? shift.y : 0), clip});
      }
    }
  }

  // Returns the cells of a region that are in view. Also includes their neighbors, because the neighbors'
  // borders can extend into the view.
  std::vector<size_t> GetCellsInView(const TableLayout& layout, const Region& region) const {
    const Box view = region.clip.MovedBy(-region.dx, -region.dy);
    // A border is at most twice as wide as the gap or padding and is centered on the edge, so it
    // reaches about that far into the neighboring cell.
    const int64_t reachX = layout.gap + kOverhang, reachY = layout.padding + kOverhang;
    const CellRange range{std::max(region.cells.row, layout.RowAt(view.top - reachY)),
                          std::max(region.cells.column, layout.ColumnAt(view.left - reachX)),
                          std::min(region.cells.endRow, layout.RowAt(view.bottom + reachY) + 1),
                          std::min(region.cells.endColumn, layout.ColumnAt(view.right + reachX) + 1)};
    std::vector<size_t> cells;
    for (uint32_t row = range.row; row < range.endRow; ++row) {
      for (uint32_t column = range.column; column < range.endColumn;) {
        const Cell& cell = layout.table->CellAt(row, column);
        // Adds a merged cell only once, in its first row within the range. A cell in rows 2 to 4
        // is added at row 3 if the range starts there, and is skipped at row 4. Within a row, the
        // loop jumps to the end of the cell.
        if (row == std::max(cell.row, range.row)) cells.push_back(layout.table->CellIndexAt(row, column));
        column = cell.EndColumn();
      }
    }
    return cells;
  }

  // Paints in layers across all cells in view: shading, text, inner borders, outer borders, and
  // then notes and the selection. Finishing one cell after the other would let the shading of a
  // cell cover half of the border that it shares with the previous one.
  void PaintRegion(const LayoutBlock& block, const Region& region) {
    if (!region.clip.ToRect().Intersects(options_.area)) return;
    const desk::SavedState saved(options_.surface);
    desk::Draw_Clip(options_.surface, region.clip.ToRect());
    const TableLayout& layout = *block.table;
    const std::vector<size_t> inView = GetCellsInView(layout, region);
    for (const size_t index : inView) {
      const Cell& cell = layout.table->Cells()[index];
      const Box box = layout.GetCellBox(cell).MovedBy(region.dx, region.dy);
      FillBox(options_, box, GetBackgroundColor(layout.table->GetEffectiveFormat(cell).shade));
      for (const CellPassage& within : layout.cells[index]) {
        // The line is still null here; `AddLines` sets it for each line of the passage.
        AddLines({&within.passage, nullptr, block.start + within.start, box.left + layout.gap,
                  region.dy + within.top, &layout, &cell, region.dy});
      }
    }
    // Must happen before `saved` is destroyed, because these lines need the clipping of this
    // region.
    PaintLines();
    for (const BorderPosition position : {BorderPosition::kInner, BorderPosition::kOuter}) {
      for (const size_t index : inView) PaintBorders(layout, layout.table->Cells()[index], region, position);
    }
    // The selected cells are only row and column numbers. The position of `from` tells which table
    // they belong to.
    const bool hasSelection = selected_.cells && selected_.from >= block.start && selected_.from < block.end;
    for (const size_t index : inView) {
      const Cell& cell = layout.table->Cells()[index];
      const Box box = layout.GetCellBox(cell).MovedBy(region.dx, region.dy);
      if (options_.isOnScreen) PaintCellNotes(layout.cells[index], box.left + layout.gap / 2, region.dy);
      if (hasSelection && selected_.cells->Contains(cell)) FillBox(options_, box, GetSelectionColor());
    }
  }

  // Paints the borders of a cell. Each border is centered on the edge of the cell. At the end of frozen
  // headers, however, the border is completely inside the cell.
  void PaintBorders(const TableLayout& layout, const Cell& cell, const Region& region,
                    BorderPosition position) const {
    const Table& table = *layout.table;
    const Box box = layout.GetCellBox(cell).MovedBy(region.dx, region.dy);
    const tagTAVCELL format = table.GetEffectiveFormat(cell);
    // Limits a border to twice the padding, so that its inner half stays out of the text. With a
    // gap of 4 units, a border of 10 units is painted with 8. A border without width stays at 0,
    // and without any padding 1 unit is still allowed.
    const auto width = [this](const tagTAVBORDER& border, int64_t padding) {
      return std::min(record_.GetTypesetter().ToNonNegativeDeviceUnits(border.width),
                      std::max<int64_t>(2 * padding, 1));
    };
    const int64_t left = width(format.leftBorder, layout.gap), right = width(format.rightBorder, layout.gap);
    const int64_t top = width(format.topBorder, layout.padding),
                  bottom = width(format.bottomBorder, layout.padding);
    // True at the edge between frozen headers and the body. The clipping of the header region ends
    // there, so the outer half of the border would be cut off.
    const bool endsColumns = cell.EndColumn() == region.cells.endColumn && cell.EndColumn() < table.Columns();
    const bool endsRows = cell.EndRow() == region.cells.endRow && cell.EndRow() < table.Rows();
    // The halves are rounded so that both cells at an edge paint the same units. For an edge at
    // 100 and a width of 3, the right border of one cell and the left border of the next both
    // cover 98 to 101.
    const Box outer{box.left - (left + 1) / 2, box.top - (top + 1) / 2,
                    box.right + (endsColumns ? 0 : right / 2), box.bottom + (endsRows ? 0 : bottom / 2)};
    const auto paint = [&](bool isOuter, const Box& bar, const tagTAVBORDER& border) {
      if (isOuter == (position == BorderPosition::kOuter)) FillBox(options_, bar, GetTextColor(border.color));
    };
    // In the first column of a region that doesn't start the table, the border is left to the
    // header cell on the other side, which paints it inside its own box. The same applies to the
    // top border below.
    if (cell.column == 0 || cell.column != region.cells.column)
      paint(cell.column == 0, {outer.left, outer.top, outer.left + left, outer.bottom}, format.leftBorder);
    if (cell.row == 0 || cell.row != region.cells.row)
      paint(cell.row == 0, {outer.left, outer.top, outer.right, outer.top + top}, format.topBorder);
    paint(cell.EndColumn() == table.Columns(), {outer.right - right, outer.top, outer.right, outer.bottom},
          format.rightBorder);
    paint(cell.EndRow() == table.Rows(), {outer.left, outer.bottom - bottom, outer.right, outer.bottom},
          format.bottomBorder);
    // Grid lines mark edges without a border while codes are shown. They belong to the first pass,
    // so that outer borders are painted over them. A cell draws its right and bottom lines, and
    // only cells at the start of the table also draw left and top ones.
    if (!options_.showsCodes || position == BorderPosition::kOuter) return;
    if (!left && cell.column == 0) PaintGridLine({box.left - 1, box.top, box.left, box.bottom});
    if (!top && cell.row == 0) PaintGridLine({box.left, box.top - 1, box.right, box.top});
    if (!right) PaintGridLine({box.right - 1, box.top, box.right, box.bottom});
    if (!bottom) PaintGridLine({box.left, box.bottom - 1, box.right, box.bottom});
  }

  void PaintGridLine(const Box& line) const {
    const ZRECT rect = line.ToRect().Intersected(options_.area);
    if (!rect.IsEmpty()) desk::Draw_Fill(options_.surface, rect, desk::Brush{kGridColor, desk::Hatch::kDots});
  }

  // `x` is the middle of the empty space to the left of the cell's text. The available height is 0
  // because a single marker needs no spacing.
  void PaintCellNotes(const std::vector<CellPassage>& passages, int64_t x, int64_t dy) const {
    for (const CellPassage& within : passages) {
      if (within.passage.Note())
        PaintMarkers({Marker::kNote}, x, dy + within.top + within.passage.lines[0].above, 0);
    }
  }

  void PaintMargin(const LayoutBlock& block) const {
    const Record& record = record_.Text();
    const int64_t top = placement_.top + block.top, bottom = placement_.top + block.bottom;
    const int64_t left = placement_.left + block.left, bar = left - kMarkerSize / 2;
    if (record.isTagged) FillBox(options_, {bar, top, bar + kTagBarWidth, bottom}, kTagBarColor);
    std::vector<Marker> markers;
    // Tags and reconciliation concern the whole record, so their symbols appear only at its first
    // block, while the red bar continues along every block.
    if (block.start == 0 && record.isTagged) markers.push_back(Marker::kTagged);
    if (block.start == 0 && record.isReconciled) markers.push_back(Marker::kReconciled);
    if (block.passage && block.passage->Note()) markers.push_back(Marker::kNote);
    // A block without a passage is a table, where the symbols start at the top edge of the first
    // row.
    const int64_t firstLine =
        top + (block.passage ? block.passage->lines[0].above : block.table->rowEdges[0]);
    PaintMarkers(markers, left - options_.margin / 2, firstLine, bottom - firstLine);
  }

  // Paints symbols one below the other. If there isn't enough space for all of them, they overlap.
  void PaintMarkers(const std::vector<Marker>& markers, int64_t x, int64_t top,
                    int64_t availableHeight) const {
    const int64_t gaps = std::max<int64_t>(std::ssize(markers) - 1, 1);
    // Three markers in 30 units get a step of (30 - 12) / 2 = 9 and overlap by 3. In 60 units, the
    // step is limited to 12, so they touch. `gaps` is at least 1, which avoids a division by zero
    // for a single marker.
    const int64_t step = std::clamp<int64_t>((availableHeight - kMarkerSize) / gaps, 0, kMarkerSize);
    for (const Marker marker : markers) {
      if (top < options_.area.bottom && top + kMarkerSize > options_.area.top)
        DrawMarker(options_.surface, marker,
                   {static_cast<double>(x), static_cast<double>(top + kMarkerSize / 2)});
      top += step;
    }
  }

  const PaintOptions& options_;
  RecordLayout& record_;
  const RecordPlacement& placement_;
  const SelectedPart& selected_;
  std::vector<TextLinePainter> lines_;
};

}  // namespace

void PaintRecord(const PaintOptions& options, RecordLayout& record, const RecordPlacement& placement,
                 const SelectedPart& selected) {
  // Converts the area to the coordinates of the record. The overhang is added so that blocks just
  // outside the area are included if their accents or underlines reach into it.
  const int64_t top = options.area.top - placement.top, bottom = options.area.bottom - placement.top;
  RecordPainter(options, record, placement, selected)
      .Paint(record.GetBlocksBetween(top - kOverhang, bottom + kOverhang));
}

void PaintBlock(const PaintOptions& options, RecordLayout& record, const LayoutBlock& block,
                const RecordPlacement& placement) {
  // The empty selection is a temporary object. It exists until the end of this statement, and the
  // painter must not be kept longer than that.
  RecordPainter(options, record, placement, {}).Paint({&block, 1});
}

}  // namespace document
