/*
 * Turns a table format into pixel boundaries, and a dragged boundary back into a format.
 * `MoveBoundary` expects the result of `LayOutColumns` for the same format and scale. It shifts
 * one boundary within the limits of `AllowedMove` and then lets `StoreWidths` update the format.
 * The rounding of stored values is chosen to undo the rounding of the layout.
 */
#include "controls/ruler/table_columns.h"

#include <numeric>

namespace controls::ruler {
namespace {

constexpr int64_t kFullShare = 10000;
// If the format has widths for only some columns, each of the remaining columns gets the available width
// divided by this number.
constexpr int32_t kUnknownWidthDivisor = 10;

int32_t FreeWidth(const TableFormat& format, const TableColumns& columns, const Scale& scale) {
  return std::max(columns.available - scale.ToPixels(format.left) - scale.ToPixels(format.right), 0);
}

// Returns how far a boundary can move toward `x` before a column becomes too narrow, or 0 if the column
// already is.
int32_t AllowedMove(const TableColumns& columns, int32_t index, int32_t x, bool isMirrored) {
  const int32_t last = columns.Count() - 1, from = columns.boundaries[index];
  // A column must stay at least one pixel wider than its two gaps. With a width of 50 and a gap of
  // 5, it can shrink by 39.
  const auto slack = [&](int32_t column) { return std::max(columns.Width(column) - 2 * columns.gap - 1, 0); };
  // Both edges of a centered table move by the same distance, so a single column loses twice the
  // move, while the first and last of several columns lose it once each.
  const int32_t inwards = last == 0 ? slack(0) / 2 : std::min(slack(0), slack(last));
  if (x < from) {
    // The left edge stops at pixel 0. If it is already at a negative position, the outer limit
    // keeps it from jumping to the right.
    if (index == 0) return std::min(std::max(x, 0) - from, 0);
    return -std::min(from - x, isMirrored ? inwards : slack(index - 1));
  }
  if (index > last) return x - from;
  return std::min(x - from, isMirrored ? inwards : slack(index));
}

// Stores the new widths in the format. Negative widths are shares of the space that isn't used by columns
// with fixed widths. This space changes with every width or indent, so all negative widths must be
// recalculated.
void StoreWidths(const TableColumns& before, const TableColumns& after, const Scale& scale,
                 TableFormat* format) {
  std::vector<int32_t>& widths = format->widths;
  const auto given = static_cast<int32_t>(widths.size());
  widths.resize(std::max(given, after.Count()));
  int32_t remainder = FreeWidth(*format, after, scale);
  for (int32_t i = 0; i < after.Count(); ++i) {
    if (widths[i] < 0) continue;
    // Unchanged columns keep their stored twips, so that repeated drags don't add rounding errors.
    if (i >= given || after.Width(i) != before.Width(i)) widths[i] = scale.ToMaxTwips(after.Width(i));
    remainder -= after.Width(i);
  }
  for (int32_t i = 0; i < after.Count(); ++i) {
    if (widths[i] >= 0) continue;
    // Rounds up because the layout rounds down: 100 of 300 pixels become 3334, which gives 100
    // again, whereas 3333 would give 99. The share is at least 1, since 0 would count as a fixed
    // width.
    widths[i] = remainder > 0
                    ? -std::max(ClampLength((after.Width(i) * kFullShare + remainder - 1) / remainder), 1)
                    : scale.ToMaxTwips(after.Width(i));
  }
}

}  // namespace

TableColumns LayOutColumns(const TableFormat& format, int32_t count, int32_t textWidth, const Scale& scale) {
  if (count <= 0) return {};
  TableColumns columns;
  columns.gap = std::max(scale.ToPixels(format.gap), 0);
  columns.available = std::max(textWidth + 2 * columns.gap, 0);
  const int32_t free = FreeWidth(format, columns, scale), minWidth = 2 * columns.gap;
  const int32_t given = std::min(static_cast<int32_t>(format.widths.size()), count);

  std::vector<int32_t> widths(count, given > 0 ? columns.available / kUnknownWidthDivisor : free / count);
  int32_t remainder = free;
  // Fixed widths come first, because shares refer to what they leave over. If 200 of 600 free
  // pixels are fixed, a width of -5000 becomes 200 pixels.
  for (int32_t i = 0; i < given; ++i) {
    if (format.widths[i] >= 0) remainder -= widths[i] = std::max(scale.ToPixels(format.widths[i]), minWidth);
  }
  for (int32_t i = 0; i < given; ++i) {
    if (format.widths[i] < 0)
      widths[i] = ClampLength(-int64_t{format.widths[i]} * std::max(remainder, 0) / kFullShare);
  }
  for (int32_t& width : widths) width = std::max(width, minWidth);

  const int32_t unused = std::max(free - std::reduce(widths.begin(), widths.end()), 0);
  const int32_t moved = format.alignment == kTableCentered ? unused / 2
                        : format.alignment == kTableRight  ? unused
                                                           : 0;
  // The edge is one gap to the left of the indent, so that the text in the first cell lines up
  // with the indent.
  columns.boundaries = {scale.ToPixels(format.left) + moved - columns.gap};
  for (const int32_t width : widths) columns.boundaries.push_back(columns.boundaries.back() + width);
  return columns;
}

void MoveBoundary(int32_t index, int32_t x, const Scale& scale, TableColumns* columns, TableFormat* format) {
  const TableColumns before = *columns;
  const bool isLeftEdge = index == 0, isRightEdge = index == columns->Count();
  const bool isMirrored = format->alignment == kTableCentered && (isLeftEdge || isRightEdge);
  const int32_t move = AllowedMove(before, index, x, isMirrored);
  const int32_t position = columns->boundaries[index] += move;

  if (isMirrored) {
    columns->boundaries[columns->Count() - index] -= move;
  } else if (isLeftEdge && format->alignment != kTableRight && move != 0) {
    format->left = scale.ToMaxTwips(position + columns->gap);
  } else if (isRightEdge && format->alignment == kTableRight && move != 0) {
    // Inverts the layout, where a right-aligned table that fits ends at `available` minus the
    // right indent and the gap.
    format->right = scale.ToMaxTwips(columns->available - columns->gap - position);
  }
  // This must follow the changes to the indents, which determine the space that shares refer to.
  StoreWidths(before, *columns, scale, format);
}

}  // namespace controls::ruler
