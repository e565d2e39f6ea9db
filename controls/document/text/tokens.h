// What reading and writing tokens have in common.
#pragma once

#include <cstdint>

namespace document {

enum class TokenOrder {
  // As records are stored: attributes hold until they are changed, and formats stand before their text.
  kStored,
  // As a range is handed out: every run begins afresh with its character format, and the formats of
  // paragraphs, cells, tables and records stand at their ends.
  kRange
};

// Tokens of a range, beside those of common/txr.h.
enum : uint32_t {
  kTokenParagraphInCell = 252,  // ends a paragraph that is not its cell's last
  kTokenLooseCell = 254,        // ends a cell of a table that the range does not hold whole
  kTokenEnd = 255
};

// The word of TXR_CELL.
constexpr uint32_t kCellHeaderRow = 1;
constexpr uint32_t kCellHeaderColumn = 2;
constexpr int kCellRowsShift = 16;
constexpr int kCellColumnsShift = 24;

}  // namespace document
