// Definitions for reading and writing tokens, which represent the content of records (see common/txr.h).
#pragma once

#include <cstdint>

namespace document {

enum class TokenOrder {
  // The order in stored records: attributes apply until they are changed, and formats precede their text.
  kStored,
  // The order in which a range of text is passed to other components: each run starts with its character
  // format, which resets all attributes of the previous run. The formats of paragraphs, cells, tables and
  // records follow at their ends.
  kRange
};

// Tokens that occur only in ranges, in addition to those in common/txr.h.
enum : uint32_t {
  kTokenParagraphInCell = 252,  // end of a paragraph that isn't the last one in its cell
  kTokenLooseCell = 254,        // end of a cell if the range contains only a part of its table
  kTokenEnd = 255
};

// The value of the token TXR_CELL combines these flags with the numbers of additional rows and columns that
// the cell spans. These two numbers are shifted to the left by `kCellRowsShift` and `kCellColumnsShift` bits.
constexpr uint32_t kCellHeaderRow = 1;
constexpr uint32_t kCellHeaderColumn = 2;
constexpr int kCellRowsShift = 16;
constexpr int kCellColumnsShift = 24;

}  // namespace document
