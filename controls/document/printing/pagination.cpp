#include "controls/document/printing/pagination.h"

namespace document {

std::vector<Portion> BlockPaginator::FillColumn(int64_t availableHeight, int64_t columnHeight) {
  const bool isEmpty = availableHeight >= columnHeight;
  std::vector<Portion> portions;
  std::optional<Portion> portion;
  if (block_.passage) {
    portion = FillWithLines(availableHeight, isEmpty);
  } else {
    const Box headers = block_.table->HeaderBox().MovedBy(0, block_.top);
    const int64_t bodyTop = headers.Height() < columnHeight / 2 ? headers.bottom : headers.top;
    if (bodyTop > headers.top && top_ >= bodyTop) {
      portions.push_back({headers.top, headers.bottom, headers.top});
      availableHeight -= headers.Height();
    }
    portion = FillWithRows(availableHeight, isEmpty, bodyTop);
  }
  if (!portion) return {};
  portions.push_back(*portion);
  return portions;
}

Portion BlockPaginator::TakePortion(int64_t bottom, int64_t nextTop) {
  const Portion portion{top_, bottom, printed_};
  top_ = nextTop;
  printed_ = std::max(printed_, bottom);
  return portion;
}

std::optional<Portion> BlockPaginator::FillWithLines(int64_t availableHeight, bool isEmpty) {
  if (block_.bottom <= top_ + availableHeight) return TakePortion(block_.bottom, block_.bottom);
  if (!isEmpty && keepsTogether_(*block_.passage)) return std::nullopt;
  const Line& firstLeftOut = block_.passage->FindLineAt(top_ + availableHeight - block_.top);
  const int64_t cut = block_.top + firstLeftOut.top;
  if (cut > top_) return TakePortion(cut, cut);
  if (!isEmpty) return std::nullopt;
  // The line is taller than the column, but must be printed anyway. Leave out as much of the space above it
  // as necessary.
  top_ += std::min(firstLeftOut.above, firstLeftOut.height - availableHeight);
  return TakePortion(cut + firstLeftOut.height, cut + firstLeftOut.height);
}

// Returns the lines that haven't been printed yet, from all cells that cover this row. Sets `hasSeveral` to
// true if one of these cells has more than one line.
std::vector<BlockPaginator::LineExtent> BlockPaginator::GetLinesOfRow(uint32_t row, bool* hasSeveral) const {
  const Table& table = *block_.table->table;
  std::vector<LineExtent> lines;
  for (uint32_t column = 0; column < table.Columns(); column = table.CellAt(row, column).EndColumn()) {
    const std::vector<CellPassage>& passages = block_.table->cells[table.CellIndexAt(row, column)];
    *hasSeveral |= passages.size() > 1 || passages[0].passage.lines.size() > 1;
    for (const CellPassage& within : passages) {
      for (const Line& line : within.passage.lines) {
        const int64_t top = block_.top + within.top + line.top;
        if (top + line.height > printed_) lines.push_back({top, top + line.height});
      }
    }
  }
  return lines;
}

// Returns the top of the topmost cell that covers this row and must not be split, or no value if there is
// none.
std::optional<int64_t> BlockPaginator::GetTopOfKeptCells(uint32_t row) const {
  const Table& table = *block_.table->table;
  std::optional<uint32_t> topRow;
  for (uint32_t column = 0; column < table.Columns(); column = table.CellAt(row, column).EndColumn()) {
    const Cell& cell = table.CellAt(row, column);
    const auto keepsTogether = [&](const CellPassage& within) { return keepsTogether_(within.passage); };
    if (cell.local.flag1 ||
        std::ranges::any_of(block_.table->cells[table.CellIndexAt(row, column)], keepsTogether))
      topRow = std::min(topRow.value_or(row), cell.row);
  }
  if (!topRow) return std::nullopt;
  return block_.top + block_.table->rowEdges[*topRow];
}

// Fills a column of the page with table rows. The page column never ends at `bodyTop` or above, because it
// would then contain only the headers of the table.
std::optional<Portion> BlockPaginator::FillWithRows(int64_t availableHeight, bool isEmpty, int64_t bodyTop) {
  const std::vector<int64_t>& edges = block_.table->rowEdges;
  const int64_t end = block_.top + edges.back();
  if (isEmpty && end > top_ + availableHeight) top_ = std::max(top_, block_.top + edges.front());
  const int64_t limit = top_ + availableHeight;
  if (end <= limit) return TakePortion(std::min(block_.bottom, limit), block_.bottom);

  const uint32_t row = block_.table->RowAt(limit - block_.top);
  bool hasSeveral = false;
  const std::vector<LineExtent> lines = GetLinesOfRow(row, &hasSeveral);
  // Returns where the next column starts: at the top of the topmost line that isn't completely in this
  // column. Lines that start above `sliced` are ignored, because they are cut into slices.
  const auto getNextTop = [&](int64_t bottom, int64_t sliced) {
    int64_t top = bottom;
    for (const LineExtent& line : lines) {
      if (line.bottom > bottom && line.top >= sliced) top = std::min(top, line.top);
    }
    return top;
  };
  const int64_t start = std::max(top_, bodyTop);
  const auto takePortionUpTo = [&](int64_t cut) {
    const int64_t next = getNextTop(cut, Portion().slicedBottom);
    return next > start && cut > printed_ ? std::optional(TakePortion(cut, next)) : std::nullopt;
  };
  if (const std::optional<int64_t> top = GetTopOfKeptCells(row)) {
    if (const std::optional<Portion> portion = takePortionUpTo(*top)) return portion;
    if (!isEmpty) return std::nullopt;
  }

  int64_t lastBottom = 0;
  for (const LineExtent& line : lines) lastBottom = std::max(lastBottom, line.bottom);
  // If a row is split, keep at least one line for the next column, so that the rest of the row doesn't
  // consist only of empty cells.
  int64_t cut = block_.top + edges[row];
  for (const LineExtent& line : lines) {
    if (hasSeveral && line.bottom <= limit && line.bottom < lastBottom) cut = std::max(cut, line.bottom);
  }
  if (const std::optional<Portion> portion = takePortionUpTo(cut)) return portion;
  if (!isEmpty) return std::nullopt;

  const int64_t middle = start + (limit - start + 1) / 2;
  Portion portion = TakePortion(limit, getNextTop(limit, middle));
  portion.slicedBottom = middle;
  return portion;
}

}  // namespace document
