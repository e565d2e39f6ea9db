/*
 * Walks the text once and holds back the table and cell formats it meets until the end of their
 * cell or table. Only then does it insert them at the remembered beginnings, so `ordered` grows in
 * the middle as well as at its end.
 */
#include "engine/reconcile/document_table_normalization.h"

#include <algorithm>
#include <array>
#include <utility>

#include "common/record_text_iterator.h"

namespace engine {

std::vector<uint8_t> NormalizeTables(common::Bytes text) {
  enum : uint8_t { kBegin, kTableFormat, kCell, kCellFormat };
  std::vector<uint8_t> ordered;
  std::array<common::Bytes, 4> formats;  // formats of the current table and cell, indexed by kind
  size_t table = 0, cell = 0;            // positions in `ordered` where the table and the cell begin
  const auto insertFormat = [&](size_t place, uint8_t kind) {
    const common::Bytes format = std::exchange(formats[kind], {});
    ordered.insert(ordered.begin() + static_cast<ptrdiff_t>(place), format.begin(), format.end());
  };
  const auto finish = [&](bool isTable) {
    // Both go to the same place, so the one inserted last stands first: kCell, then kCellFormat.
    // The table format comes after them because its place is never behind `cell`, which would
    // otherwise have to be shifted.
    insertFormat(cell, kCellFormat);
    insertFormat(cell, kCell);
    if (isTable) insertFormat(table, kTableFormat);
  };

  common::RecordTextIterator walk(text);
  for (common::SifItem item; walk.Next(item);) {
    if (item.code == common::kSifTable && item.kind >= kTableFormat && item.kind <= kCellFormat) {
      const bool isEmpty = std::ranges::all_of(item.content, [](uint8_t byte) { return byte == 0; });
      // An empty format also discards an earlier one of its kind in the same cell.
      formats[item.kind] = isEmpty ? common::Bytes() : item.stored;
      continue;
    }
    const bool endsCell = item.code <= common::kSifCellBreak;
    if (endsCell) finish(item.code == common::kSifEndTable);
    ordered.insert(ordered.end(), item.stored.begin(), item.stored.end());
    if (endsCell) cell = ordered.size();
    if (item.code == common::kSifTable && item.kind == kBegin) table = cell = ordered.size();
  }
  finish(true);
  const common::Bytes rest = walk.Remaining();
  ordered.insert(ordered.end(), rest.begin(), rest.end());
  return ordered;
}

}  // namespace engine
