#include "controls/document/printing/pagination.h"

namespace document {

std::vector<Portion> SlotPaginator::Fill(int64_t room, int64_t height) {
  const bool isEmpty = room >= height;
  std::vector<Portion> portions;
  std::optional<Portion> portion;
  if (slot_.passage) {
    portion = FillWithLines(room, isEmpty);
  } else {
    const Box headers = slot_.table->Headers().Moved(0, slot_.top);
    const int64_t bodyTop = headers.Height() < height / 2 ? headers.bottom : headers.top;
    if (bodyTop > headers.top && top_ >= bodyTop) {
      portions.push_back({headers.top, headers.bottom, headers.top});
      room -= headers.Height();
    }
    portion = FillWithRows(room, isEmpty, bodyTop);
  }
  if (!portion) return {};
  portions.push_back(*portion);
  return portions;
}

Portion SlotPaginator::Take(int64_t bottom, int64_t nextTop) {
  const Portion portion{top_, bottom, printed_};
  top_ = nextTop;
  printed_ = std::max(printed_, bottom);
  return portion;
}

std::optional<Portion> SlotPaginator::FillWithLines(int64_t room, bool isEmpty) {
  if (slot_.bottom <= top_ + room) return Take(slot_.bottom, slot_.bottom);
  if (keepsTogether_ && !isEmpty) return std::nullopt;
  const Line& firstLeftOut = slot_.passage->LineAt(top_ + room - slot_.top);
  const int64_t cut = slot_.top + firstLeftOut.top;
  if (cut > top_) return Take(cut, cut);
  if (!isEmpty) return std::nullopt;
  // It is taken all the same, but its space before must not push it off the paper.
  top_ += std::min(firstLeftOut.above, firstLeftOut.height - room);
  return Take(cut + firstLeftOut.height, cut + firstLeftOut.height);
}

// Those that are still to be printed, of all cells that reach into the row.
std::vector<SlotPaginator::Extent> SlotPaginator::LinesOfRow(uint32_t row, bool* hasSeveral) const {
  const Table& table = *slot_.table->table;
  std::vector<Extent> lines;
  for (uint32_t column = 0; column < table.Columns(); column = table.CellAt(row, column).EndColumn()) {
    const std::vector<CellPassage>& passages = slot_.table->cells[table.IndexAt(row, column)];
    *hasSeveral |= passages.size() > 1 || passages[0].passage.lines.size() > 1;
    for (const CellPassage& within : passages) {
      for (const Line& line : within.passage.lines) {
        const int64_t top = slot_.top + within.top + line.top;
        if (top + line.height > printed_) lines.push_back({top, top + line.height});
      }
    }
  }
  return lines;
}

// A column never ends at `bodyTop` or above: headers alone are of no use.
std::optional<Portion> SlotPaginator::FillWithRows(int64_t room, bool isEmpty, int64_t bodyTop) {
  const std::vector<int64_t>& edges = slot_.table->rowEdges;
  const int64_t end = slot_.top + edges.back();
  if (isEmpty && end > top_ + room) top_ = std::max(top_, slot_.top + edges.front());
  const int64_t limit = top_ + room;
  if (end <= limit) return Take(std::min(slot_.bottom, limit), slot_.bottom);

  const uint32_t row = slot_.table->RowAt(limit - slot_.top);
  bool hasSeveral = false;
  const std::vector<Extent> lines = LinesOfRow(row, &hasSeveral);
  int64_t lastBottom = 0;
  for (const Extent& line : lines) lastBottom = std::max(lastBottom, line.bottom);
  // The rest of a split row keeps a line, so that no bare frame goes on.
  int64_t cut = slot_.top + edges[row];
  for (const Extent& line : lines) {
    if (hasSeveral && line.bottom <= limit && line.bottom < lastBottom) cut = std::max(cut, line.bottom);
  }

  // The next column begins where the highest line does that this one leaves out.
  const auto resumption = [&](int64_t bottom, int64_t sliced) {
    int64_t top = bottom;
    for (const Extent& line : lines) {
      if (line.bottom > bottom && line.top >= sliced) top = std::min(top, line.top);
    }
    return top;
  };
  const int64_t start = std::max(top_, bodyTop);
  if (const int64_t next = resumption(cut, Portion().sliced); next > start && cut > printed_)
    return Take(cut, next);
  if (!isEmpty) return std::nullopt;

  const int64_t middle = start + (limit - start + 1) / 2;
  Portion portion = Take(limit, resumption(limit, middle));
  portion.sliced = middle;
  return portion;
}

}  // namespace document
